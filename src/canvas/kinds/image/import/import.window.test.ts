/*
 * Drives picture import from the outside: the tests send drop, paste and key events or call
 * importDataURLs, then check the cards, labels, toasts, view, history and unsaved work. The
 * replies to requests such as img:write come from the shared answers object, and a test swaps one
 * of them to make storing fail, to look at the scene midway, or to change project while pictures
 * are still coming. Events return before the import ends, so most checks wait through until,
 * usually for the closing toast.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { saveAllWork, unsavedProjects } from '../../../../shell/lasting-work';
import { part } from '../../../../shell/page-elements';
import { clearScene } from '../../../stage/clearing';
import { historyDepth, redo, undo } from '../../../stage/history/history';
import { canvasNodes, nodes } from '../../../stage/node-list';
import { changeProject, projectScope } from '../../../stage/project-scope';
import { selection } from '../../../stage/selection';
import { layers, mount } from '../../../stage/stage';
import { setCurrentRoom } from '../../../stage/state-sections';
import { type Box, fastVisualNodeRect, isWithin, sharedBox, stageBox, unionOf } from '../../../stage/view/boxes';
import { seenWorld } from '../../../stage/view/on-screen';
import { setView, shownView } from '../../../stage/view/view';
import { openFreshProject, openProject, openTestNodes, pictureURL, storePicture, toasts } from '../../../test-nodes';
import { importDataURLs } from './import';

/**
 * One object for the whole file, keyed by request name. A test that assigns to it changes what the
 * import gets back from then on.
 */
const answers = openTestNodes();

beforeEach(() => {
  openFreshProject();
  // Set again before each test, because many tests replace this reply and would otherwise leave
  // their failures to the next one.
  answers['img:write'] = storePicture;
  answers['clipboard:read'] = () => ({ formats: [], dataURL: '' });
});

/**
 * Runs the check again and again until it stops throwing, so an expect inside it serves as the
 * condition to wait for.
 */
const until = (isSo: () => void) => vi.waitFor(isSo);

async function picture(name: string, width: number, height: number): Promise<File> {
  const answer = await fetch(pictureURL(width, height));
  return new File([await answer.blob()], name, { type: 'image/png' });
}

/**
 * Names follow the position: the third size becomes 3.png, which is how failure toasts are matched
 * to files below.
 */
function pictures(...sizes: [width: number, height: number][]): Promise<File[]> {
  return Promise.all(sizes.map(([width, height], place) => picture(`${place + 1}.png`, width, height)));
}

function carrying(files: File[]): DataTransfer {
  const data = new DataTransfer();
  for (const file of files) data.items.add(file);
  return data;
}

/** Lets go of files over the canvas. */
function drop(files: File[], clientX = 100, clientY = 75): void {
  // The event goes to the canvas element and bubbles, because the listener sits on the document
  // and accepts only what was let go over the canvas or on a target.
  const dataTransfer = carrying(files);
  mount().dispatchEvent(new DragEvent('drop', { bubbles: true, cancelable: true, clientX, clientY, dataTransfer }));
}

/** Ctrl+V with this on the clipboard; answers whether the canvas has taken it. */
function paste(clipboardData: DataTransfer): boolean {
  // It must be cancelable: defaultPrevented is the only sign of whether the canvas took the paste.
  const event = new ClipboardEvent('paste', { bubbles: true, cancelable: true, clipboardData });
  document.body.dispatchEvent(event);
  return event.defaultPrevented;
}

/** Presses a key with Ctrl. */
function press(key: string): void {
  dispatchEvent(new KeyboardEvent('keydown', { key, ctrlKey: true, cancelable: true }));
}

/** The cards as they are seen, in whole world units. */
function boxes() {
  return nodes.map(({ sceneNode }) => {
    // Measured in the layer's own coordinates, so the zoom of the view does not matter, and
    // without shadow and stroke, which would widen the card. Rounding afterwards is why some
    // checks below allow a difference of 1.
    const box = sceneNode.getClientRect({ relativeTo: layers().main, skipShadow: true, skipStroke: true });
    return { x: Math.round(box.x), y: Math.round(box.y), width: Math.round(box.width), height: Math.round(box.height) };
  });
}

/**
 * Compares by identity and not by value, so two cards in exactly the same place still count as
 * covering each other.
 */
const covered = (all: Box[]) => all.filter((box) => all.some((other) => other !== box && sharedBox(box, other)));

const labels = () => nodes.map(({ sceneNode }) => sceneNode.vdLabel);

test('dropped photographs lie side by side where they were dropped, have no room, and are one undo step', async () => {
  // A room is chosen on purpose: dropped pictures must not take it over, so vdRoom stays empty.
  setCurrentRoom('客厅');
  drop(await pictures([300, 200], [200, 200], [100, 200]));
  await until(() => expect(toasts()).toEqual(['已导入 3 张并排开展开']));
  expect(nodes.map(({ sceneNode }) => sceneNode.vdRoom)).toEqual(['', '', '']);
  const [first, second, third] = boxes();
  expect(boxes().map(({ width, height }) => [width, height])).toEqual([
    [612, 408],
    [408, 408],
    [204, 408],
  ]);
  // 306 is half of the first card's 612, so the middle of that card, not its corner, lies at world
  // x 400, where client x 100 falls. The next cards follow 40 apart: 612 + 40 = 652, then 408 + 40
  // = 448.
  expect(Math.abs((first?.x ?? 0) + 306 - 400)).toBeLessThan(3);
  expect(second).toMatchObject({ x: (first?.x ?? 0) + 652, y: first?.y });
  expect(third).toMatchObject({ x: (first?.x ?? 0) + 652 + 448, y: first?.y });

  await undo();
  expect(nodes).toEqual([]);
  await redo();
  expect(nodes).toHaveLength(3);
});

// Shows that large files are sent one after another and not together, although they were dropped
// at once.
test('of several huge files, each goes by itself', async () => {
  const files = await pictures([30, 20], [30, 20], [30, 20]);
  // Only the reported size is faked, at 256 MB each. That is below the limit of 512 MB for one
  // file, so none is refused beforehand.
  for (const file of files) Object.defineProperty(file, 'size', { value: 2 ** 28 });
  const onTheWay: string[] = [];
  let most = 0;
  // Replaced only after the files are made, since picture itself uses fetch. push returns the new
  // length, so most ends up as the highest number of requests under way together; the 10 ms leave
  // time for an overlap to show.
  const answer = vi.spyOn(window, 'fetch').mockImplementation(async (address) => {
    most = Math.max(most, onTheWay.push(String(address)));
    await new Promise((resolve) => setTimeout(resolve, 10));
    onTheWay.pop();
    return Response.json({ ok: false, msg: '磁盘空间不足' });
  });
  drop(files);
  await until(() => expect(toasts()).toHaveLength(3));
  expect([answer.mock.calls.length, most]).toEqual([3, 1]);
  answer.mockRestore();
});

// The expected width is that of the narrowest picture at a height of 408: 200 by 300 gives 272,
// and 300 by 400 gives 306. The long 100 by 400 screenshot would give 102, but it sets the width
// only where there is nothing but long ones.
test.each([
  [
    'wide and tall photographs',
    [
      [300, 200],
      [200, 300],
      [400, 300],
      [300, 400],
      [300, 200],
    ],
    272,
  ],
  [
    'photographs with a long screenshot among them',
    [
      [300, 200],
      [100, 400],
      [400, 300],
      [300, 400],
    ],
    306,
  ],
  [
    'nothing but long screenshots',
    [
      [100, 400],
      [100, 300],
      [100, 400],
      [100, 400],
    ],
    102,
  ],
] as const)('%s come in two columns of one width without holes', async (_, sizes, width) => {
  drop(await pictures(...sizes.map(([w, h]): [number, number] => [w, h])));
  await until(() => expect(toasts()).toEqual([`已导入 ${sizes.length} 张并排开展开`]));
  const cards = boxes();
  expect(new Set(cards.map((card) => card.width))).toEqual(new Set([width]));
  // The first two pictures head the two columns, so their x values tell the columns apart.
  const [left = 0, right = 0] = cards.map(({ x }) => x);
  expect(right - left).toBe(width + 40);
  const columns = [left, right].map((x) => cards.filter((card) => card.x === x));
  expect(columns.flat()).toHaveLength(cards.length);
  for (const column of columns) {
    for (const [place, { y, height }] of column.entries()) {
      // The last card of a column has no follower; the default then makes the gap exactly 40, so
      // it passes. Otherwise rounded edges may be off by 1.
      const gap = (column[place + 1]?.y ?? y + height + 40) - y - height;
      expect(Math.abs(gap - 40)).toBeLessThanOrEqual(1);
    }
  }
});

test('many photographs come as a block of the shape of the view, which shows them all, while the status bar counts', async () => {
  document.body.insertAdjacentHTML('beforeend', '<span id="st-sel"></span>');
  const said = new Set<string | null>();
  answers['img:write'] = (picture) => {
    // Each write samples the status bar, as the count is gone by the time the import has ended.
    said.add(part('st-sel', HTMLElement).textContent);
    return storePicture(picture);
  };
  drop(await pictures(...Array.from({ length: 30 }, (): [number, number] => [300, 200])));
  await until(() => expect(toasts()).toEqual(['已导入 30 张并排开展开']));
  // Without any cards the width of 0 gives a ratio of 0, which fails the next check instead of
  // dividing by zero.
  const bounds = unionOf(boxes()) ?? { x: 0, y: 0, width: 0, height: 1 };
  const { width, height } = stageBox();
  expect(bounds.width / bounds.height / (width / height)).toBeGreaterThan(0.66);
  expect(bounds.width / bounds.height / (width / height)).toBeLessThan(1.5);
  expect(isWithin(bounds, seenWorld())).toBe(true);
  expect([...said]).toContainEqual(expect.stringMatching(/^正在导入 \d+ \/ 30$/));
  await until(() => expect(part('st-sel', HTMLElement).textContent).toBe('就绪'));
  part('st-sel', HTMLElement).remove();
});

// Before each write the cards present so far are recorded. Every record must equal the start of
// the final list, so later pictures, even a failing one, may not shift or resize earlier ones.
test('whatever comes after it, a photograph keeps the place and the size in which it appears', async () => {
  const seen: ReturnType<typeof boxes>[] = [];
  const third = pictureURL(600, 400);
  answers['img:write'] = (picture: { dataURL: string }) => {
    seen.push(boxes());
    return picture.dataURL === third ? { ok: false, msg: '保存失败：磁盘已满' } : storePicture(picture);
  };
  drop(await pictures([300, 200], [300, 200], [600, 400], [400, 300], [300, 200], [200, 300]));
  await until(() => expect(toasts()).toEqual(['3.png：保存失败：磁盘已满', '已导入 5 张并排开展开']));
  const cards = boxes();
  expect(cards.map(({ width }) => width)).toEqual([272, 272, 272, 272, 272]);
  // The third left no gap.
  expect(cards[2]?.x).toBe(cards[0]?.x);
  for (const some of seen) expect(some).toEqual(cards.slice(0, some.length));
});

// The user's changes are imitated in the middle of the import, once, as soon as three cards exist.
// Later pictures must not lay these out again.
test('a photograph that is moved, resized or deleted while others are still coming stays so', async () => {
  let isTouched = false;
  answers['img:write'] = (picture) => {
    const [first, second, third] = canvasNodes();
    if (third && !isTouched) {
      isTouched = true;
      first?.position({ x: -5000, y: -5000 });
      second?.scale({ x: 3, y: 3 });
      third.remove();
    }
    return storePicture(picture);
  };
  const further = Array.from({ length: 10 }, (): [number, number] => [300, 200]);
  drop(await pictures([300, 200], [300, 200], [300, 200], [200, 300], ...further));
  await until(() => expect(toasts()).toEqual(['已导入 14 张并排开展开']));
  const [first, second, third, ...others] = canvasNodes();
  expect(first?.position()).toEqual({ x: -5000, y: -5000 });
  expect(second?.scaleX()).toBe(3);
  // remove only takes the card off the stage. It is still listed here, so null, and not undefined,
  // shows that the import did not put it back.
  expect(third?.getStage()).toBeNull();
  // 272 comes from the 200 by 300 picture, 408 × 200 / 300, and holds for the other eleven
  // although the second card is now scaled by 3.
  expect(new Set(others.map((node) => Math.round(node.width() * node.scaleX())))).toEqual(new Set([272]));
});

test('each file that is no picture, or a broken one, is named once, and the rest comes', async () => {
  answers['img:write'] = (picture: { dataURL: string }) => {
    // The data URL ends with the file's content in base64, which identifies the file here. The
    // length check below it catches the three bytes of 断.png, whose URL has 26 characters.
    if (picture.dataURL.endsWith(btoa('growing'))) throw new TypeError('Failed to fetch');
    return picture.dataURL.length < 60 ? { ok: false, msg: '图片无法解码，可能没有保存完整' } : storePicture(picture);
  };
  const [unreadable, living] = [await picture('没有权限.png', 3, 2), await picture('客厅.png', 300, 200)];
  // Rejects one read only, and so hits the first file of the drop. The order of the files matters.
  vi.spyOn(Blob.prototype, 'arrayBuffer').mockRejectedValueOnce(new DOMException('no permission'));
  // The last file repeats one blob of 1 MB 513 times, just above the limit, without building that
  // much data by hand.
  drop([
    unreadable,
    new File(['growing'], '还在复制.png', { type: 'image/png' }),
    new File(['%PDF'], '报价.pdf', { type: 'application/pdf' }),
    living,
    new File(['heic'], '手机.heic', { type: 'image/heic' }),
    new File(['cut'], '断.png', { type: 'image/png' }),
    new File(Array(513).fill(new Blob([new Uint8Array(2 ** 20)])), '巨幅.png', { type: 'image/png' }),
  ]);
  await until(() => expect(toasts()).toHaveLength(7));
  // Failures are told in the order of the files, and the success comes last although its file was
  // the fourth.
  expect(toasts()).toEqual([
    '没有权限.png：文件无法读取',
    '还在复制.png：文件还在变化，可能没有复制完，请稍后再导入',
    '报价.pdf：不是图片文件',
    '手机.heic：图片格式不支持，请先转换为 JPG 或 PNG',
    '断.png：图片无法解码，可能没有保存完整',
    '巨幅.png：文件过大，不能超过 512 MB',
    '图片已导入',
  ]);
  expect(nodes).toHaveLength(1);
});

test('of many files that fail alike, the first is named', async () => {
  const before = shownView();
  // Windows does not say what they are.
  drop(Array.from({ length: 40 }, (_, place) => new File(['heic'], `IMG_${place + 1}.heic`)));
  // This message, and not 未识别到图片文件, also means that files without a type are still counted as
  // pictures when dropped.
  await until(() => expect(toasts()).toEqual(['IMG_1.heic 等 40 个文件：图片格式不支持，请先转换为 JPG 或 PNG']));
  // Nothing has come to be looked at.
  expect(shownView()).toEqual(before);
});

test('a drop that brings nothing says why', async () => {
  drop([new File(['%PDF'], '报价.pdf', { type: 'application/pdf' })]);
  // With no project open, dropFiles skips its own check for pictures and leaves the refusal to
  // bringPictures.
  changeProject(null);
  drop([await picture('客厅.png', 3, 2)]);
  expect(toasts()).toEqual(['未识别到图片文件', '请先打开项目']);
});

test('what is brought to a project that is still loading waits for it, and comes where it was dropped', async () => {
  let end = () => {};
  const loaded = new Promise<void>((resolve) => {
    end = resolve;
  });
  // Replaces the promise on the open project's scope, so the import waits until end is called.
  Object.assign(projectScope() ?? {}, { loaded });
  drop([await picture('客厅.png', 300, 200)]);
  // The project's own view.
  setView({ x: -5000, y: 0, scale: 0.25 });
  end();
  await until(() => expect(toasts()).toEqual(['图片已导入']));
  // The drop position is worked out from the view after loading, not from that at the drop: (100 +
  // 5000) / 0.25 = 20400 is the middle, less half the width of 612.
  expect(boxes()[0]?.x).toBe((5000 + 100) / 0.25 - 306);
});

test('an import that outlives its project puts nothing into the next one, and ends', async () => {
  const stored = vi.fn((picture) => {
    // Changes project as soon as the first card is there, so the rest of the twenty are still to
    // come.
    if (nodes.length > 0 && projectScope()?.project.name === '别墅') {
      clearScene();
      openProject('公寓');
    }
    return storePicture(picture);
  });
  answers['img:write'] = stored;
  drop(await Promise.all(Array.from({ length: 20 }, (_, place) => picture(`${place}.png`, 3, 2))));
  await until(() => expect(projectScope()?.project.name).toBe('公寓'));
  // An empty list shows that the abandoned import has ended and no longer counts as unsaved work.
  expect(unsavedProjects()).toEqual([]);
  drop([await picture('新.png', 3, 2)]);
  await until(() => expect(toasts()).toEqual(['图片已导入']));
  expect(nodes).toHaveLength(1);
  // The new picture is among these calls too, so the old import stopped before storing all of its
  // twenty.
  expect(stored.mock.calls.length).toBeLessThan(20);
});

test('an import whose project is opened anew meanwhile puts nothing there, and leaves nothing to undo', async () => {
  const { showing } = projectScope() ?? {};
  answers['img:write'] = (picture) => {
    // The project opened anew has the same name, so only the aborted signal of the first showing
    // can tell the two apart. The check also keeps it from being opened again at the second write.
    if (!showing?.aborted) openProject('别墅');
    return storePicture(picture);
  };
  drop(await pictures([3, 2], [3, 2]));
  await until(() => expect(showing?.aborted).toBe(true));
  await until(() => expect(unsavedProjects()).toEqual([]));
  expect([nodes, historyDepth().undo]).toEqual([[], 0]);
});

test.each([
  ['a drop', drop],
  ['a paste', (files: File[]) => paste(carrying(files))],
])('whoever saves and leaves right after %s takes every photograph along', async (_, bring) => {
  bring(await pictures([3, 2], [3, 2], [3, 2]));
  // Checked without waiting: the import has to count as unsaved work from the event on, or leaving
  // at once would lose the pictures.
  expect(unsavedProjects()).toEqual(['别墅']);
  expect(await saveAllWork()).toBe(true);
  expect(nodes).toHaveLength(3);
  expect(unsavedProjects()).toEqual([]);
});

test('pasted files keep their names; the one that cannot be used is named', async () => {
  const files = [await picture('立面.v2.png', 3, 2), await picture('平面.png', 3, 2)];
  expect(paste(carrying([...files, new File(['x'], '旧图.tif', { type: 'image/tiff' })]))).toBe(true);
  await until(() => expect(toasts()).toHaveLength(2));
  expect(toasts()).toEqual(['粘贴失败：旧图.tif：图片格式不支持，请先转换为 JPG 或 PNG', '已粘贴 2 张']);
  // Only the last extension is cut off, so 立面.v2.png keeps its .v2.
  expect(labels()).toEqual(['立面.v2', '平面']);
  expect(selection()).toEqual(canvasNodes());
});

test.each([
  ['a text', { formats: ['text/plain'], dataURL: '' }, [], []],
  ['a screenshot', { formats: ['image/png'], dataURL: pictureURL(3, 2) }, ['粘贴图片'], ['图片已导入']],
  [
    'only the path of a picture',
    { formats: ['text/uri-list'], dataURL: '' },
    [],
    [/^剪贴板里只有文件路径，读不到图像内容/],
  ],
])('%s that only the system can read from the clipboard', async (_, content, pasted, told) => {
  const read = vi.fn(() => content);
  answers['clipboard:read'] = read;
  const text = new DataTransfer();
  text.setData('text/plain', '你好');
  // The page's event carries only text, so it is left to the browser; any picture has to come from
  // clipboard:read.
  expect(paste(text)).toBe(false);
  await until(() => expect(read).toHaveBeenCalledTimes(1));
  await until(() => expect(toasts()).toEqual(told.map((message) => expect.stringMatching(message))));
  expect(labels()).toEqual(pasted);
});

test('one press of Ctrl+V pastes once, whether or not the page hears of it', async () => {
  const read = vi.fn(() => ({ formats: ['image/png'], dataURL: pictureURL(3, 2) }));
  answers['clipboard:read'] = read;
  const copied = carrying([await picture('立面.png', 3, 2)]);
  press('v');
  paste(copied);
  await until(() => expect(labels()).toEqual(['立面']));
  // No paste event follows this press, so the picture comes from the system clipboard. That
  // accounts for the single read; the first press was served by the event.
  press('v');
  await until(() => expect(labels()).toEqual(['立面', '粘贴图片']));
  expect(read).toHaveBeenCalledTimes(1);
  // While the keys are held, the browser would go on pasting.
  const held = new KeyboardEvent('keydown', { key: 'v', ctrlKey: true, cancelable: true, repeat: true });
  dispatchEvent(held);
  expect(held.defaultPrevented).toBe(true);
});

test('Ctrl+O brings chosen pictures, numbered on from those that are there; pressed twice it asks once', async () => {
  answers['dialog:chooseImages'] = () =>
    [1, 2, 3].map((place) => ({ name: `${place}.png`, place, size: { width: 3, height: 2 } }));
  // The reply fails for the second file alone. The labels then run on without a gap, because they
  // count the image nodes present and not the files chosen.
  answers['img:writeChosen'] = ({ place }: { place: number }) =>
    place === 2 ? { ok: false, msg: '文件无法读取' } : storePicture({ dataURL: pictureURL(3, 2) });
  press('o');
  // The second press falls while the dialog is still open, and choosePictures answers it with
  // nothing.
  press('o');
  await until(() => expect(toasts()).toEqual(['2.png：文件无法读取', '已导入 2 张并排开展开']));
  press('o');
  await until(() => expect(toasts()).toHaveLength(4));
  expect(labels()).toEqual(['参考图 1', '参考图 2', '参考图 3', '参考图 4']);
  // The second ones are seen beside the first.
  const present = canvasNodes().map(fastVisualNodeRect);
  expect(covered(present)).toEqual([]);
  for (const box of present.slice(2)) expect(isWithin(box, seenWorld())).toBe(true);

  // Also while those are still coming.
  await Promise.all([importDataURLs([pictureURL(3, 2), pictureURL(2, 3)]), importDataURLs([pictureURL(3, 2)])]);
  // Four from the dialog, then two and one from calls that ran together. The later call has to
  // keep clear of pictures that are not on the canvas yet.
  expect(canvasNodes()).toHaveLength(7);
  expect(covered(canvasNodes().map(fastVisualNodeRect))).toEqual([]);
});

test('on a canvas that is empty again, the view of the whole board gives way to that of the new pictures', async () => {
  setView({ x: 0, y: 0, scale: 0.05 });
  await importDataURLs([pictureURL(3, 2)]);
  const [box] = canvasNodes().map(fastVisualNodeRect);
  expect(box && isWithin(box, seenWorld())).toBe(true);
  expect(box && box.height / seenWorld().height).toBeGreaterThan(0.3);

  openFreshProject();
  setView({ x: 0, y: 0, scale: 0.05 });
  drop(await pictures([300, 200], [300, 200]));
  await until(() => expect(canvasNodes()).toHaveLength(2));
  // At a scale of 0.05, a height of 2000 units would be only 100 pixels, so this passes once the
  // view has moved closer for the dropped pictures too.
  await until(() => expect(seenWorld().height).toBeLessThan(2000));
});
