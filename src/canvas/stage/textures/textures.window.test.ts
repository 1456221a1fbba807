/*
 * Runs the texture code against a real Konva stage. A test puts photos on the main layer, has a
 * pass planned, waits until the queue is idle, and compares the log `came` with what should have
 * been shown, in order. A few tests skip the queue and call the planner or the showing functions
 * directly. Nodes, view, selection and `came` are shared by the whole module and reset before each
 * test, while the open project carries over.
 */
import Konva from 'konva';
import { beforeEach, expect, test, vi } from 'vitest';
import type { StoredThumb } from '../../../contract/canvas-state';
import type { CanvasNode } from '../canvas-node';
import { clearScene } from '../clearing';
import { isPicture, loadDataURLImage, placeholderPicture, type Size } from '../media/pictures';
import { registerThumbIndex } from '../media/runtimes';
import { registerNodeKind } from '../node-kinds';
import { nodes } from '../node-list';
import { changeProject } from '../project-scope';
import { changeSelection } from '../selection';
import { layers } from '../stage';
import { openTestCanvas } from '../test-canvas';
import { markViewportGesture } from '../view/activity';
import { setView } from '../view/view';
import { applyNodeQuality, showTexture } from './applying';
import { shrinkOffCanvas } from './off-canvas';
import { scheduleLodRefresh } from './planning';
import { longestSide } from './qualities';
import { isLodBusy } from './queue';
import { planTextures } from './texture-plan';

openTestCanvas();

/** The settled view plans textures of its own accord; these tests ask themselves. */
const NEVER = 1_000_000;

/**
 * `source` and `full` stay writable, so that a test can swap the picture or its original size on a
 * node that is already on the canvas.
 */
type Photo = Konva.Image & CanvasNode & { source: string; full: Size };

/** Which picture was shown, in the order in which they came. */
let came: string[] = [];

// There is no `read` here, so pictures come by way of `source`. The log takes the longer side of
// the picture itself, not the quality asked for: quality 2048 of a 2000 pixel original is logged
// as 2000.
registerNodeKind({
  type: 'photo',
  build: () => photo('unused'),
  write: ({ vdId, vdType }) => ({ id: vdId, type: vdType }),
  pictures: {
    picture: (node) => (node as Photo).source,
    fullSize: (node) => (node as Photo).full,
    element: (node) => {
      const shown = (node as Photo).image();
      return isPicture(shown) ? shown : undefined;
    },
    showElement(node, picture) {
      (node as Photo).image(picture);
      came.push(`${node.vdId} ${longestSide(picture)}`);
    },
  },
});

const original = drawn(2000, 1000);

/** The thumbnails that came along with each project; the smallest ones came whole. */
const index = { 32: stored(drawn(32, 16), true), 256: stored(drawn(256, 128), false) };
// Every project sees the same index. It has no tier but 32 and 256, so anything sharper has to be
// made or asked for.
registerThumbIndex(() => index);

beforeEach(() => {
  clearScene();
  changeSelection([]);
  setView({ x: 0, y: 0, scale: 1 }, NEVER);
  came = [];
});

/** A grey card that stands for a picture of 2000 × 1000. */
function photo(id: string, x = 0, y = 100, width = 200, source = original): Photo {
  const shape = new Konva.Image({ x, y, width, height: width / 2, image: placeholderPicture() });
  const node = Object.assign(shape, {
    vdId: id,
    vdType: 'photo',
    vdLodQuality: 'placeholder' as const,
    source,
    full: { width: 2000, height: 1000 },
  });
  // Both are needed: the planner walks `nodes`, and the queue drops a node that has no stage.
  layers().main.add(node);
  nodes.push({ id, type: 'photo', sceneNode: node });
  return node;
}

function drawn(width: number, height: number): string {
  return Object.assign(document.createElement('canvas'), { width, height }).toDataURL();
}

/**
 * The entries 0.jpg to 599.jpg share one thumbnail. Its width and height are those of the
 * original. With `dataURL` it weighs 1 in the queue, without it 4.
 */
function stored(url: string, isInline: boolean): Record<string, StoredThumb> {
  const thumb = { ok: true, url, ...(isInline && { dataURL: url }), width: 2000, height: 1000 } as const;
  return Object.fromEntries(Array.from({ length: 600 }, (_, place) => [`${place}.jpg`, thumb]));
}

function openProject(name: string): void {
  changeProject({ id: name, name, path: `/projects/${name}`, createdAt: 1, lastOpened: 1 });
}

/** Plans now and waits until nothing more comes; answers what came. */
async function textures(): Promise<string[]> {
  scheduleLodRefresh();
  // The pass must have filled the queue first, or the wait below would end at once with nothing
  // loaded.
  await Promise.resolve();
  await vi.waitFor(() => expect(isLodBusy()).toBe(false));
  // Emptying the log makes the next call answer only what is new.
  return came.splice(0);
}

test('every picture in view becomes as sharp as it is seen, the nearest to the middle first', async () => {
  photo('edge', 610);
  photo('middle', 300);
  photo('far away', 9000);
  expect(await textures()).toEqual(['middle 256', 'edge 256']);
  for (const [scale, shown] of [
    [1.5, []],
    [2, ['middle 512']],
    [2.8, []],
    [3, ['middle 768']],
  ] as const) {
    // Canvas x 400, the centre of the middle photo, stays at 400 on the stage. That photo grows to
    // 300, 400, 560 and 600 pixels, while the one at 610 starts at 820 from scale 2 on and gets no
    // more than 256.
    setView({ x: 400 - 400 * scale, y: 0, scale }, NEVER);
    expect(await textures()).toEqual(shown);
  }
});

test('zooming out a little keeps what is sharp; far out, and out of sight, pictures give their memory back', async () => {
  const node = photo('one', 0, 0, 800);
  expect(await textures()).toEqual(['one 768']);
  // 480 pixels would need less, but 768 is at least 512 and the zoom is not below 0.55, so it is
  // kept.
  setView({ x: 0, y: 0, scale: 0.6 }, NEVER);
  expect(await textures()).toEqual([]);
  // Nothing is read again for what is less sharp: the file could have gone.
  node.source = 'gone.png';
  setView({ x: 0, y: 0, scale: 0.3 }, NEVER);
  expect(await textures()).toEqual(['one 256']);
  node.x(9000);
  expect(await textures()).toEqual(['one 32']);
});

test.each([
  ['another one that was asked for later', (node: Photo) => applyNodeQuality(node, 256)],
  ['one that was at hand', async (node: Photo) => showTexture(node, await loadDataURLImage(drawn(256, 128)), 256)],
])('a picture that comes late does not take the place of %s', async (name, showNewer) => {
  // Nothing of it is in memory.
  openProject(name);
  const node = photo('one', 300, 100, 200, '0.jpg');
  let answer = (_thumb: unknown) => {};
  const asked = new Promise((resolve) => {
    answer = resolve;
  });
  vi.spyOn(window.desktop, 'request').mockImplementation(async () => ({ answer: await asked }));
  // Asked for first but answered last: the request hangs until `answer` is called, after the newer
  // picture is shown.
  const late = applyNodeQuality(node, 1024);
  await showNewer(node);
  answer({ ok: true, url: drawn(1024, 512), width: 2000, height: 1000 });
  await late;
  expect([came, node.vdLodQuality]).toEqual([['one 256'], 256]);
  vi.restoreAllMocks();
});

test('a picture that fills the view becomes as sharp as its original, once all others in view are there', async () => {
  photo('plan', 0, 0, 800);
  photo('before it', 100, 10);
  setView({ x: 0, y: 0, scale: 2 }, NEVER);
  expect(await textures()).toEqual(['before it 512', 'plan 1024', 'plan 2000']);
  // A little further out it stays so, and far out it gives its memory back.
  setView({ x: 0, y: 0, scale: 1.2 }, NEVER);
  // The plan now takes 960 pixels, for which 1024 would do. The 2048 it shows is exactly twice
  // that, so it stays.
  expect(await textures()).toEqual([]);
  setView({ x: 0, y: 0, scale: 0.3 }, NEVER);
  expect(await textures()).toContain('plan 256');
});

test.each([
  ['a long screenshot, whose width fills the view', 1080, 20_000, 16_384],
  ['a plan that would take all memory', 14_000, 9000, 8192],
  ['a scan that cannot be held at once', 16_000, 10_000, 1024],
  ['a small picture that is enlarged', 900, 600, 1024],
])('%s: %i × %i pixels are shown with up to %i', (_, width, height, quality) => {
  // At scale 3 each picture is wider than its original, so the original sets the limit. For 20,000
  // pixels, 16,384 × 1.25 = 20,480 is enough. The 14,000 × 9000 plan wants 16,384, which would
  // cost about 501 MB, so it gets 8192 for about 170 MB. 160 million pixels are over the 2 ** 27
  // allowed, and 900 pixels need no more than 1024.
  const node = photo('one', 0, 0, 6000);
  // The planner takes the proportions from the box on the stage, so it must match the original.
  node.height((6000 * height) / width);
  node.full = { width, height };
  setView({ x: 0, y: 0, scale: 3 }, NEVER);
  expect(planTextures()).toMatchObject([{ quality }]);
});

test('a picture that was closed while it waited to be shown leaves what is there', async () => {
  const node = photo('one', 0, 0, 800);
  const [shown, closed] = [
    await createImageBitmap(new ImageData(256, 128)),
    await createImageBitmap(new ImageData(2, 1)),
  ];
  showTexture(node, shown, 256);
  // A closed bitmap has no pixels and reports a size of 0 × 0.
  closed.close();
  showTexture(node, closed, 1024);
  expect([node.image(), node.vdLodQuality]).toEqual([shown, 256]);
});

test('what has left the canvas gives its memory back once nobody is likely to undo that', async () => {
  const [gone, back, closed] = [photo('gone', 0, 0, 800), photo('back', 0, 0, 800), photo('closed', 0, 0, 800)];
  await textures();
  const picture = await createImageBitmap(new ImageData(1024, 512));
  showTexture(closed, picture, 1024);
  picture.close();
  came = [];
  // Must come before `shrinkOffCanvas`, whose timer would otherwise run in real time.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  for (const node of [gone, back, closed]) node.remove();
  shrinkOffCanvas([back, closed, gone]);
  layers().main.add(back);
  vi.advanceTimersByTime(19_000);
  expect(came).toEqual([]);
  vi.advanceTimersByTime(1000);
  vi.useRealTimers();
  // `back` is on the stage again, and `closed` has no pixels left to make a smaller picture from.
  expect(came).toEqual(['gone 256']);
});

test('nothing is loaded or shown while the user pans, and everything afterwards', async () => {
  photo('under way', 300);
  scheduleLodRefresh();
  await Promise.resolve();
  // Until it goes on, the gesture lasts: a busy machine can take long for what follows.
  const clock = vi.spyOn(performance, 'now').mockReturnValue(performance.now());
  markViewportGesture();
  photo('later', 500);
  scheduleLodRefresh();
  // With the clock held still, the gesture cannot run out, however long this takes.
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(came).toEqual([]);
  clock.mockRestore();
  await vi.waitFor(() => expect(came.toSorted()).toEqual(['later 256', 'under way 256']));
});

test('what came along with a project is seen first, all of it, and then what is sharp', async () => {
  openProject('别墅');
  for (const [place, name] of ['0.jpg', '1.jpg'].entries()) photo(name, 300 + place, 100, 200, name);
  expect((await textures()).map((shown) => shown.split(' ')[1])).toEqual(['32', '32', '256', '256']);
});

test('what is out of sight gets what came along, and holds up nothing that is in view', async () => {
  openProject('别墅');
  for (let place = 100; place < 600; place += 1) photo(`far ${place}`, 9000, 100, 200, `${place}.jpg`);
  photo('near', 300, 100, 200, '99.jpg');
  const shown = await textures();
  // 500 far ones at 32, and the near one twice, at 32 and at 256.
  expect(shown).toHaveLength(502);
  expect(shown.indexOf('near 256')).toBeLessThan(400);
});

test('a project that comes back shows its pictures before the page is drawn again', async () => {
  openProject('别墅');
  photo('villa', 300, 100, 200, '0.jpg');
  await textures();
  clearScene();
  openProject('公寓');
  photo('flat', 300, 100, 200, '1.jpg');
  await textures();
  clearScene();
  openProject('别墅');
  photo('villa', 300, 100, 200, '0.jpg');
  scheduleLodRefresh();
  // A microtask leaves no time for loading, so the picture must come from memory.
  await Promise.resolve();
  expect(came).toEqual(['villa 256']);
});

test('pictures of a project that has been left are not loaded any more', async () => {
  const left = Array.from({ length: 30 }, (_, place) => photo(`p${place}`, place * 20));
  scheduleLodRefresh();
  // Each original weighs 16 of 64, so at most four are under way and many still wait when the
  // scene is cleared.
  await vi.waitFor(() => expect(came.length).toBeGreaterThan(0));
  clearScene();
  came = [];
  photo('next', 300);
  expect(await textures()).toEqual(['next 256']);
  expect(left.some(({ vdLodQuality }) => vdLodQuality === 'placeholder')).toBe(true);
});

test('a card says that its picture cannot be loaded, which keeps no other from coming, and tries again later', async () => {
  const failures = vi.spyOn(console, 'error').mockImplementation(() => {});
  const broken = photo('broken', 300);
  broken.source = 'data:image/png;base64,AAAA';
  photo('sound', 310);
  expect(await textures()).toContain('sound 256');
  expect(broken.image()).toMatchObject({ _vdCanvasPlaceholder: true, src: expect.stringContaining('图片无法解码') });
  expect(failures).toHaveBeenCalledWith('[lod]', expect.objectContaining({ message: '图片加载失败' }));
  // The failure did not count as the wanted quality, so the next pass asks again.
  broken.source = original;
  expect(await textures()).toEqual(['broken 256']);
});

test('in a pile of hundreds, those on top are sharp, and all together keep within their memory', () => {
  for (let place = 0; place < 1000; place += 1) photo(`p${place}`, 0, 0, 800);
  const plans = planTextures();
  // 4 bytes a pixel at half the height make 2 × quality². At 768 the thousand would take 1180 MB;
  // lowering the undermost 869 to 256 brings them to the budget of 268 MB.
  const bytes = plans.reduce((sum, { quality }) => sum + 2 * quality ** 2, 0);
  expect(bytes).toBeLessThan(300e6);
  expect(plans.find(({ node }) => node.vdId === 'p999')?.quality).toBe(768);
  expect(plans.find(({ node }) => node.vdId === 'p0')?.quality).toBe(256);
});
