/*
 * Checks what cards show when they draw the pictures of other nodes, both on the stage and in
 * exported PNGs. Two node kinds registered here supply the cases: one places pictures in a grid of
 * four, the other hands on a plain coloured picture instead of its photograph. The tests put nodes
 * on a fresh canvas, export or wait for drawing, and compare sampled colours. The list of exports
 * and the current mark colour live outside the tests and carry over from one to the next.
 */
import { beforeEach, expect, test } from 'vitest';
import { buildCard, cardRecord } from '../../canvas/cards/card';
import { discardNodes } from '../../canvas/editing/history/detached';
import { afterMutation } from '../../canvas/stage/after-mutation';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { mediaOutputDataURL } from '../../canvas/stage/media/outputs';
import { loadDataURLImage } from '../../canvas/stage/media/pictures';
import { colorAt, dataURLOf, photographFile } from '../../canvas/stage/media/test-photographs';
import { registerNodeKind } from '../../canvas/stage/node-kinds';
import { layers } from '../../canvas/stage/stage';
import { cardPictures, type PictureOnCard, putPicture } from '../../canvas/stage/textures/card-pictures';
import { planTextures } from '../../canvas/stage/textures/texture-plan';
import { setView } from '../../canvas/stage/view/view';
import { openFreshProject, openTestNodes, pictureURL, putNode } from '../../canvas/test-nodes';
import { USUAL_EXPORT } from './choices';
import { runExport } from './run-export';

const exported: string[] = [];
// The export's data URL is caught here instead of reaching a disk, so the tests read the newest
// one with `at(-1)`.
openTestNodes({
  'export:png': (dataURL: string) => {
    exported.push(dataURL);
    return '/desk/export.png';
  },
});

const photograph = await dataURLOf(await photographFile(400, 300, { type: 'image/png' }));
const upright = await dataURLOf(await photographFile(300, 400, { type: 'image/png' }));

/** How the photograph of each camera is drawn on. */
let marks = '#ffffff';

registerNodeKind({
  type: 'cameras',
  build(record) {
    const shown = record.shown as PictureOnCard[];
    const card = buildCard(record, { width: 400, height: 300, fields: {}, face: () => [] });
    for (const [place, picture] of shown.entries()) {
      // Two columns and two rows: place 3 lies at x 200, y 150.
      putPicture(card, {
        ...{ x: (place % 2) * 200, y: Math.floor(place / 2) * 150, width: 200, height: 150, fit: 'cover' },
        shows: () => picture,
        // What was seen of a node is written into the card's own record, so the card still has it
        // once that node is gone.
        keep: (seen) => Object.assign(picture, seen),
      });
    }
    return card;
  },
  write: (card) => cardRecord(card as Parameters<typeof cardRecord>[0]),
});
registerNodeKind({
  type: 'marked',
  build: (record) => buildCard(record, { width: 400, height: 300, fields: {}, face: () => [] }),
  write: ({ vdId: id, vdType: type }) => ({ id, type }),
  pictures: {
    picture: () => photograph,
    // The colour is the version, too: a new value of `marks` calls for a new picture, while an
    // unchanged one lets the earlier be used again.
    handedOn: () => ({ version: marks, make: async () => pictureURL(400, 300, marks) }),
  },
});

beforeEach(() => {
  openFreshProject();
  // `corners` counts on this view: at scale 1 without an offset, world and stage coordinates are
  // the same.
  setView({ x: 0, y: 0, scale: 1 });
});

/** The colours in the corners of each of the four places, from what shows the stage. */
function corners(picture: CanvasImageSource & { width: number; height: number }): string[] {
  // Corners go top left, top right, bottom left, bottom right, a little inside the edges. Place 3,
  // corner 3 is x 480, y 385, looked up as the fractions 0.6 and about 0.64, so the bitmap may
  // have any pixel ratio.
  return [0, 1, 2, 3].map((place) =>
    [0, 1, 2, 3]
      .map((corner) => {
        const x = 100 + (place % 2) * 200 + (corner % 2 ? 180 : 20);
        const y = 100 + Math.floor(place / 2) * 150 + (corner > 1 ? 135 : 15);
        return colorAt(picture, x / 800, y / 600);
      })
      .join(' '),
  );
}

const onCanvas = () => corners(layers().main.getNativeCanvasElement());

function put(id: string, src: string, more: object = {}): Promise<CanvasNode> {
  // At x 5000 the nodes lie outside the 800 pixels sampled, and cannot cover the card.
  return putNode({ id, type: 'image', src, x: 5000, ow: 400, oh: 300, ...more });
}

test('a card shows four photographs as their nodes do, in exports, too, and follows them', async () => {
  const [plain] = [await put('plain', photograph), await put('mirrored', photograph, { sx: -1 })];
  await put('turned', upright, { ow: 300, oh: 400, rotation: 90 });
  await putNode({ id: 'marked', type: 'marked', x: 5000 });
  // Each place names the same `src`, so differing colours can only come from the nodes themselves.
  const shown = ['plain', 'mirrored', 'turned', 'marked'].map((nodeId) => ({ nodeId, src: photograph }));
  await putNode({ id: 'card', type: 'cameras', x: 100, y: 100, shown });
  await runExport({ ...USUAL_EXPORT, size: 1 });
  // Turned by 90 degrees, the upright photograph's bottom left comes to the top left: `g r b b`
  // becomes `b g b r`.
  const expected = ['g r b b', 'r g b b', 'b g b r', 'white white white white'];
  expect(corners(await loadDataURLImage(exported.at(-1) ?? ''))).toEqual(expected);
  await expect.poll(onCanvas).toEqual(expected);

  plain.rotation(180);
  marks = '#ff0000';
  afterMutation();
  // Half a turn reverses the first place, from `g r b b` to `b b r g`.
  await expect.poll(onCanvas).toEqual(['b b r g', 'r g b b', 'b g b r', 'r r r r']);
  discardNodes(new Set(['plain', 'turned']));
  afterMutation();
  await expect.poll(onCanvas).toEqual(['b b r g', 'r g b b', 'b g b r', 'r r r r']);
});

test('what a node hands on leaves the canvas in place of its picture, and is made once', async () => {
  const node = await putNode({ id: 'marked', type: 'marked' });
  marks = '#0000ff';
  const output = await mediaOutputDataURL(node, 200);
  const picture = await loadDataURLImage(output);
  // The limit of 200 applies to the longer side, so 400 by 300 becomes 200 by 150.
  expect([picture.width, picture.height, colorAt(picture, 0.5, 0.5)]).toEqual([200, 150, 'b']);
  expect(await mediaOutputDataURL(node, 200)).toBe(output);
  marks = '#ff0000';
  expect(colorAt(await loadDataURLImage(await mediaOutputDataURL(node, 200)), 0.5, 0.5)).toBe('r');
});

test('a panorama is as sharp as the part of it that is seen, also in exports', async () => {
  const card = await putNode({ id: 'card', type: 'cameras', x: 100, y: 100, shown: [] });
  const sphere = await dataURLOf(await photographFile(4000, 3000, { type: 'image/png' }));
  const widths: number[] = [];
  putPicture(card as Parameters<typeof putPicture>[0], {
    ...{ x: 0, y: 0, width: 400, height: 300, fit: 'cover' },
    shows: () => ({ src: sphere }),
    inside: {
      times: () => 4,
      paint(pen, picture) {
        widths.push(picture.width);
        pen.drawImage(picture, 0, 0, picture.width / 4, picture.height / 4, 0, 0, 400, 300);
      },
    },
  });
  await runExport({ ...USUAL_EXPORT, size: 1 });
  // A card 400 wide, times 4, at export size 1 needs 1600 pixels, not the 4000 of the file.
  expect(widths).toEqual([1600]);
  // `paint` shows just the top left quarter of the width and height, which is green throughout.
  expect(corners(await loadDataURLImage(exported.at(-1) ?? ''))).toEqual(Array(4).fill('g g g g'));
});

test('out of sight, nothing is read for a card', async () => {
  const shown = [{ src: photograph }];
  const cards = [
    await putNode({ id: 'far', type: 'cameras', x: 90_000, shown }),
    await putNode({ id: 'near', type: 'cameras', x: 100, shown }),
  ];
  const planned = new Set(planTextures().map(({ node }) => node));
  expect(cards.map((card) => cardPictures(card).some((picture) => planned.has(picture)))).toEqual([false, true]);
});
