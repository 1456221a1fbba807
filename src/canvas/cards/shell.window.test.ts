/*
 * Compares pixels of the drawn main layer to prove how cards look: their shadow, border and
 * corners, their look at small scale, and that drawing after many small changes matches a complete
 * drawing. Cards are put on an emptied canvas, changed through their attributes or the view, and
 * read back as flat arrays of bytes. The readers take the canvas to be 800 × 600, so pixel
 * positions in the tests are worked out from that width. With the view at scale 1 and no offset,
 * positions on the canvas and pixels are the same numbers.
 */
import * as fc from 'fast-check';
import type Konva from 'konva';
import { beforeEach, expect, test } from 'vitest';
import { select, setSelection } from '../editing/selection/selection';
import { createImageNode } from '../kinds/image/image-node';
import { clearScene } from '../stage/clearing';
import { canvasNodes, nodes } from '../stage/node-list';
import { redrawAround } from '../stage/scene/redrawing-nodes';
import { layers, transformer } from '../stage/stage';
import { setView, view } from '../stage/view/view';
import { openTestNodes } from '../test-nodes';

/** The settled view asks for textures; here, each card keeps its picture. */
const NEVER = 1_000_000;

openTestNodes();

beforeEach(() => {
  clearScene();
  setView({ x: 0, y: 0, scale: 1 }, NEVER);
});

/** A card of 408 × 408. */
function putCard(x: number, y: number, color = '#c04020'): Konva.Shape {
  const picture = document.createElement('canvas');
  picture.width = picture.height = 51;
  const pen = picture.getContext('2d');
  if (pen) {
    pen.fillStyle = color;
    pen.fillRect(0, 0, 51, 51);
  }
  // The id is made from the number of nodes already there, so that cards put one after another get
  // different ids.
  return createImageNode({ id: `card ${nodes.length}`, type: 'image', x, y }, picture);
}

/** All pixels of the canvas, as four bytes each. */
function drawn(): Uint8ClampedArray {
  const { main } = layers();
  // Drawn at once and not in the next frame, so the pixels read below include all changes made
  // before the call.
  main.draw();
  return pixelsOf(main.getNativeCanvasElement());
}

/** The same as the user sees it, on the light theme's ground. */
function seen(): Uint8ClampedArray {
  // Called for its drawing alone; the bytes it returns are not needed here.
  drawn();
  const canvas = document.createElement('canvas');
  Object.assign(canvas, { width: 800, height: 600 });
  const pen = canvas.getContext('2d');
  if (pen) {
    // An opaque ground goes in first. Without it, a faint pixel could differ widely in its colour
    // bytes where the eye sees no difference.
    pen.fillStyle = '#f6f4f0';
    pen.fillRect(0, 0, 800, 600);
    pen.drawImage(layers().main.getNativeCanvasElement(), 0, 0);
  }
  return pixelsOf(canvas);
}

/**
 * Without a drawing context the array is empty, and a place looked up in it counts as 0.
 */
function pixelsOf(canvas: HTMLCanvasElement): Uint8ClampedArray {
  return canvas.getContext('2d')?.getImageData(0, 0, canvas.width, canvas.height).data ?? new Uint8ClampedArray();
}

/**
 * Four bytes to a pixel, the fourth being alpha: (400, 517) is byte 4 × (517 × 800 + 400) + 3 =
 * 1656003. It holds for drawings 800 pixels wide.
 */
const alphaAt = (pixels: Uint8ClampedArray, x: number, y: number) => pixels[4 * (y * 800 + x) + 3] ?? 0;

/** In how many bytes two drawings differ by so much that it can be seen. */
function difference(one: Uint8ClampedArray, other: Uint8ClampedArray): number {
  // Bytes are counted, not pixels, so one changed pixel can add up to four. 200 against 212 does
  // not count, 200 against 213 does.
  return one.reduce((count, byte, place) => count + Number(Math.abs(byte - (other[place] ?? 0)) > 12), 0);
}

test('a card casts a soft shadow around itself and none under a transparent picture, turned or not', () => {
  const card = putCard(200, 100, 'transparent');
  // Each row puts the card on the same square, x from 200 to 608 and y from 100 to 508. Turned by
  // 90 degrees about its upper left corner, the card reaches to the left, so it starts at 608;
  // mirrored as well, it reaches to the right and starts at 200.
  for (const [rotation, x, y, scaleY] of [
    [0, 200, 100, 1],
    [90, 608, 100, 1],
    [90, 200, 100, -1],
  ] as const) {
    card.setAttrs({ rotation, x, y, scaleY });
    const pixels = drawn();
    const below = [3, 9, 15, 40].map((distance) => alphaAt(pixels, 400, 508 + distance));
    const above = alphaAt(pixels, 400, 100 - 9);
    // The shadow may not grow darker with distance from the lower edge: the values must already
    // stand in falling order. Equal neighbours pass.
    expect(below, `turned by ${rotation}`).toEqual(below.toSorted((one, other) => other - one));
    // Both places are 9 pixels from the card, so the difference comes from the shadow's offset
    // downwards.
    expect(below[1]).toBeGreaterThan(above);
    // There is some shadow above, none 40 pixels below, and none in the middle, where a
    // transparent picture would let it show.
    expect([above > 0, below[3], alphaAt(pixels, 400, 300)]).toEqual([true, 0, 0]);
  }
  // Proves that what was measured at 508 + 9 = 517 was the shadow and nothing else.
  card.shadowEnabled(false);
  expect(alphaAt(drawn(), 400, 517)).toBe(0);
});

test('an enlarged picture has the border and the corners of all others', () => {
  const look = (size: number, scale: number) => {
    clearScene();
    // Both looks cover 400 × 400 pixels, once as 100 enlarged four times. The shadow is off, so
    // that only border and corner count.
    putCard(100, 100).setAttrs({ width: size, height: size, scaleX: scale, scaleY: scale, shadowEnabled: false });
    const pixels = drawn();
    // A square of 20 × 20 pixels that begins 5 pixels outside the card's upper left corner, read
    // row by row.
    return Array.from({ length: 20 * 20 }, (_, place) =>
      alphaAt(pixels, 95 + (place % 20), 95 + Math.floor(place / 20)),
    );
  };
  expect(look(100, 4)).toEqual(look(400, 1));
});

test('cards that are far away look as they do near, but for a shade in their corners', () => {
  // 49 pixels wide, with round corners of less than two.
  setView({ x: 30, y: 30, scale: 49 / 408 }, NEVER);
  // At this scale 816 is 98 pixels, so the cards begin at pixels 30, 128 and 226.
  const cards = [0, 816, 1632].map((x) => putCard(x, 0));
  cards[1]?.setAttrs({ stroke: '#83A0B2', strokeWidth: 4 });
  const far = seen();
  // What shines through is drawn the usual way.
  for (const card of cards) card.opacity(0.9999);
  // An edge lies at every place where place + 19 is a multiple of 49: 30 is 0 from an edge, 33 is
  // 3 away, and 78 is 1 away from the next one at 79.
  const near = seen();
  // Cards and the gaps between them are equally wide.
  const fromEdge = (place: number) => Math.min((place + 19) % 49, 49 - ((place + 19) % 49));
  const isInCorner = (x: number, y: number) => fromEdge(x) <= 3 && fromEdge(y) <= 3;
  const differences = near.map((byte, place) => Math.abs(byte - (far[place] ?? 0)));
  const elsewhere = differences.filter((_, place) => {
    const pixel = Math.floor(place / 4);
    return !isInCorner(pixel % 800, Math.floor(pixel / 800));
  });
  // The set reduces almost two million bytes to at most 256 different values; so many arguments at
  // once would overflow the call stack. The 0 stands for an empty list.
  expect(Math.max(0, ...new Set(elsewhere))).toBeLessThanOrEqual(3);
  expect(Math.max(0, ...new Set(differences))).toBeLessThan(128);
});

test('after any pans and changes, the canvas shows what a complete drawing does', () => {
  // The view is read when the step runs, not when the table is built, so pans add up in whatever
  // order they come.
  const pan = (x: number, y: number) => () => setView({ ...view(), x: view().x + x, y: view().y + y }, NEVER);
  const first = () => nodes[0]?.sceneNode;
  const steps: Record<string, () => unknown> = {
    'a pan': pan(-40, 25),
    'a pan by parts of a pixel': pan(0.4, -30.7),
    'a pan out of sight': pan(2000, 0),
    'a pan back': pan(-1960, -20),
    'a zoom': () => setView({ ...view(), scale: view().scale === 1 ? 0.1 : 1 }, NEVER),
    'a move': () => first()?.move({ x: 30, y: 10 }),
    'a new card': () => putCard(300, 200, '#2040c0'),
    'a card raised': () => first()?.moveToTop(),
    'a card gone': () => first()?.hide(),
    handles: () => transformer().nodes(nodes.slice(0, 1).map(({ sceneNode }) => sceneNode)),
    'a card selected': () => select(first()),
    'all selected': () => setSelection(canvasNodes()),
    'nothing selected': () => select(),
    'a move that only its own place shows': () => {
      // The second card is changed inside the callback, so that the redraw covers its surroundings
      // and not the whole layer.
      const moved = nodes.slice(1, 2).map(({ sceneNode }) => sceneNode);
      redrawAround(moved, () => moved[0]?.move({ x: -45.5, y: 20 }));
    },
  };
  // Names are drawn instead of functions, so that a failing run reports a readable list of steps.
  fc.assert(
    fc.property(fc.array(fc.constantFrom(...Object.keys(steps)), { maxLength: 12 }), (names) => {
      clearScene();
      setView({ x: 0, y: 0, scale: 1 }, NEVER);
      // At first the second card is cut by the left edge and the third is in full view, while the
      // others wait out of sight on either side for a pan.
      for (const x of [-700, -100, 350, 900]) putCard(x, 80);
      for (const name of names) {
        steps[name]?.();
        // Checked after each step, since a later one could paint over a wrong part.
        const shown = drawn();
        layers().main.batchDraw();
        // Where the edge of a part that was drawn anew cuts a round corner, a few pixels differ.
        if (difference(shown, drawn()) > 100) return false;
      }
      return true;
    }),
    { numRuns: 30 },
  );
});
