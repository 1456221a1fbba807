/*
 * Checks what becomes of a node's picture when it is asked for as a data URL, a thumbnail, a chat
 * preview or only a size. The nodes are of a small kind registered here, their files come from a
 * map behind a mocked fetch, and each data URL is boiled down to one comparable line. The maps of
 * files and sizes outlive a test; the scene and the count of reads do not.
 */
import Konva from 'konva';
import { beforeEach, expect, test, vi } from 'vitest';
import type { CanvasNode } from '../canvas-node';
import { clearScene } from '../clearing';
import { registerNodeKind } from '../node-kinds';
import { changeProject } from '../project-scope';
import { layers } from '../stage';
import { openTestCanvas } from '../test-canvas';
import { clearMediaOutputCache } from './output-cache';
import { chatPreviewDataURL, mediaNodeSizeForOutput, mediaOutputCacheKey, mediaOutputDataURL } from './outputs';
import { loadDataURLImage, type Picture, placeholderPicture } from './pictures';
import {
  cardPreviewDataURL,
  displayThumbDataURL,
  resolveMediaThumbDataURL,
  thumbDataURLFromElement,
  turnedMediaThumbDataURL,
} from './previews';
import { colorAt, dataURLOf, photographFile } from './test-photographs';

openTestCanvas();

/** The stored pictures of the open project, by name. */
const files = new Map<string, Blob>();
/**
 * pictureAddress encodes the name as the last part of the address, so it is decoded before the
 * lookup. A name without a file answers 404.
 */
const readFile = vi.spyOn(window, 'fetch').mockImplementation(async (address) => {
  const file = files.get(decodeURIComponent(String(address).split('/').at(-1) ?? ''));
  return new Response(file, { status: file ? 200 : 404 });
});

type Photo = CanvasNode & { pictures: string[] };
const sizes = new Map<string, { width: number; height: number }>();

registerNodeKind({
  type: 'photo',
  build: () => photo('unused'),
  write: ({ vdId, vdType }) => ({ id: vdId, type: vdType }),
  pictures: {
    picture: (node, resultIndex = 0) => ('pictures' in node ? ((node as Photo).pictures[resultIndex] ?? '') : ''),
    fullSize: (node) => sizes.get(node.vdId),
    element: (node) => (node instanceof Konva.Image ? (node.image() as Picture) : undefined),
  },
});

/**
 * Unless a picture is passed, the node shows the placeholder, so the canvas has nothing to offer
 * when the file cannot be read. The id is the source, which is also the key into sizes.
 */
function photo(source: string | string[], look: Konva.NodeConfig = {}, shown: Picture = placeholderPicture()): Photo {
  const shape = new Konva.Image({ image: shown, ...look });
  layers().main.add(shape);
  return Object.assign(shape, { vdId: String(source), vdType: 'photo', pictures: [source].flat() });
}

beforeEach(() => {
  clearScene();
  readFile.mockClear();
  changeProject({ id: 'p', name: '别墅', path: '/projects/别墅', createdAt: 1, lastOpened: 1 });
});

/** The type of a data URL, its size, and the colours of its four corners and its middle. */
async function seen(dataURL: string): Promise<string> {
  const picture = await loadDataURLImage(dataURL);
  const places = [
    [0.05, 0.05],
    [0.95, 0.05],
    [0.05, 0.95],
    [0.95, 0.95],
  ] as const;
  const colors = places.map(([x, y]) => colorAt(picture, x, y)).join(' ');
  return `${/^data:image\/(\w+)/.exec(dataURL)?.[1]} ${picture.width}×${picture.height} ${colors}`;
}

test('a picture leaves the canvas turned and mirrored as it is shown there', async () => {
  files.set('large.jpg', await photographFile(2000, 1500));
  files.set('small.png', await photographFile(100, 100, { type: 'image/png' }));
  // Upright, the corners read g r b b. A quarter turn brings the lower left to the upper left,
  // hence b g b r, and 2000×1500 within 1000 becomes 750×1000. Mirroring comes before turning:
  // scaleY -1 gives b b g r, then 90 degrees make it g b r b. Only the sign of a scale counts, so
  // -0.5 keeps the full size.
  for (const [name, look, options, expected] of [
    ['large.jpg', { rotation: 90 }, 1000, 'jpeg 750×1000 b g b r'],
    ['large.jpg', { rotation: -90 }, { maxEdge: 1000 }, 'jpeg 750×1000 r b g b'],
    ['large.jpg', { scaleX: -0.5 }, {}, 'jpeg 2000×1500 r g b b'],
    ['large.jpg', { scaleY: -1, rotation: 90 }, 400, 'jpeg 300×400 g b r b'],
    ['large.jpg', {}, 400, 'jpeg 400×300 g r b b'],
    ['small.png', { rotation: 45 }, {}, 'png 141×141 none none none none'],
  ] as const) {
    expect([name, look, await seen(await mediaOutputDataURL(photo(name, look), options))]).toEqual([
      name,
      look,
      expected,
    ]);
  }
  // Without a turn, and with no limit or one above its size, the stored file comes out byte for
  // byte.
  const untouched = photo(['small.png', 'large.jpg']);
  expect(await mediaOutputDataURL(untouched)).toBe(await dataURLOf(files.get('small.png')));
  expect(await mediaOutputDataURL(untouched, { maxEdge: 5000, resultIndex: 1 })).toBe(
    await dataURLOf(files.get('large.jpg')),
  );
  expect(await mediaOutputDataURL(photo(''))).toBe('');
  expect(await mediaOutputDataURL(undefined)).toBe('');
});

test('what was made is kept for the next who asks, until another project comes', async () => {
  files.set('a.png', await photographFile(40, 30, { type: 'image/png' }));
  const node = photo(['a.png', 'b.png'], { scaleX: -1, rotation: 450 });
  // 450 degrees count as 90, 1600.2 pixels as 1600, and a quality of 0.5 is raised to 0.8.
  expect(mediaOutputCacheKey(node, { maxEdge: 1600.2, quality: 0.5 })).toBe('|a.png|90.000|x|1600|0.8');
  expect(mediaOutputCacheKey(node, { resultIndex: 1 })).toBe('1|b.png|90.000|x|0|0.95');
  // Asked for at the same time, both share one read, and a limit of 0 is the same as none.
  const [one, other] = await Promise.all([mediaOutputDataURL(node), mediaOutputDataURL(node, 0)]);
  expect(one).toBe(other);
  expect(readFile).toHaveBeenCalledTimes(1);
  // Twelve more sizes make twelve more reads, 13 in all, and push out the first output. It is read
  // again below, and once more after clearScene: 15.
  for (let edge = 1; edge <= 12; edge += 1) await mediaOutputDataURL(node, edge);
  await mediaOutputDataURL(node, 12);
  expect(readFile).toHaveBeenCalledTimes(13);
  await mediaOutputDataURL(node);
  clearScene();
  await mediaOutputDataURL(node);
  expect(readFile).toHaveBeenCalledTimes(15);
});

test('a placeholder never stands for a picture that cannot be read', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  files.set('broken.jpg', new Blob(['no picture'], { type: 'image/jpeg' }));
  await expect(mediaOutputDataURL(photo('broken.jpg'))).rejects.toThrow('图片加载失败');

  const gone = photo('gone.png');
  expect(await mediaOutputDataURL(gone)).toBe('');
  expect(await resolveMediaThumbDataURL(gone)).toBe('');
  expect(displayThumbDataURL(gone)).toBe('');
  await expect(chatPreviewDataURL(gone)).rejects.toThrow('无法读取图片 gone.png');

  // What the canvas still has of it is better than nothing.
  const shown = photo('gone.png', {}, await createImageBitmap(await photographFile(512, 384)));
  clearMediaOutputCache();
  expect(await seen(await mediaOutputDataURL(shown))).toBe('png 512×384 g r b b');
  // The empty thumbnail of the other node was not kept under this key, so it is tried again and
  // drawn from the element: 512×384 within 96 gives 96×72.
  expect(await seen(await resolveMediaThumbDataURL(shown))).toBe('jpeg 96×72 g r b b');
  shown.rotation(90);
  expect(await seen(await turnedMediaThumbDataURL(shown))).toBe('jpeg 72×96 b g b r');
  expect(await seen(displayThumbDataURL(shown))).toBe('jpeg 512×384 g r b b');

  // But no small copy goes for the original.
  sizes.set('gone.png', { width: 4000, height: 3000 });
  clearMediaOutputCache();
  expect(await mediaOutputDataURL(shown)).toBe('');
  expect(await seen(await mediaOutputDataURL(shown, 400))).toMatch(/^png 300×400/);
  sizes.clear();
});

test('small copies of a picture', async () => {
  const dataURL = await dataURLOf(await photographFile(1600, 1200, { type: 'image/png' }));
  const node = photo(dataURL, { rotation: 45 });
  // A picture of 256×192 turned by 45 degrees takes up (256 + 192) / √2, about 317 pixels each
  // way. The corners it leaves free are white, as a JPEG has no transparency.
  expect(await seen(await chatPreviewDataURL(node, 0, 100, 1))).toBe('jpeg 317×317 white white white white');
  expect(await seen(await chatPreviewDataURL(photo(dataURL)))).toBe('jpeg 640×480 g r b b');
  const picture = await loadDataURLImage(dataURL);
  expect(await seen(thumbDataURLFromElement(picture))).toBe('jpeg 96×72 g r b b');

  const main = new Konva.Image({ image: picture, crop: { x: 0, y: 0, width: 900, height: 1200 } });
  const card = Object.assign(new Konva.Group().add(main), { vdId: 'card', vdType: 'card' });
  // The edge limits the width alone: 1200 × 96 / 900 gives a height of 128.
  expect(await seen(cardPreviewDataURL(card))).toBe('jpeg 96×128 g r b b');
});

test('the size of a picture that leaves the canvas is known before', () => {
  sizes.set('a.jpg', { width: 4000, height: 3000 });
  // Three quarter turns swap the sides, as one does.
  expect(mediaNodeSizeForOutput(photo('a.jpg', { rotation: 270 }))).toEqual({ w: 3000, h: 4000 });
  expect(mediaNodeSizeForOutput(photo('unknown.jpg'))).toEqual({ w: 0, h: 0 });
});
