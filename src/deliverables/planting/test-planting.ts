/*
 * Sets up a canvas, a drawing engine and a planting card for tests, and measures what a placement
 * changed. A test file calls openTestPlanting first, which registers the kinds and a reset before
 * each test; putCard then lays down a room and a card connected with it. The remaining helpers
 * read the card's states and compare pictures pixel by pixel.
 */
import { beforeEach, expect } from 'vitest';
import { connect } from '../../canvas/graph/open-graph';
import { loadImageElement } from '../../canvas/stage/media/pictures';
import { mediaNodeSource } from '../../canvas/stage/media/sources';
import { nodeById } from '../../canvas/stage/node-list';
import { openFreshProject, openTestNodes, pictureURL, putNode, storePicture } from '../../canvas/test-nodes';
import { openTestEngine } from '../../orders/test-engine';
import { saveConfig } from '../../providers/engine-configs';
import { emptyCanvas } from '../../shell/workers/off-screen';
import { startMaskedEdits } from '../../tools/masked-edit/prepare-masked-edit';
import { chart } from '../../tools/masked-edit/test-pictures';
import type { SoftBox } from '../furnishing/items';
import type { SoftPlantItem } from './planting';
import { isSoftPlantNode, plantingOf, type SoftPlantNode } from './soft-plant-node';
import { startPlanting } from './start-planting';

/** For tests: a canvas on which products can be planted, and the engine that draws them. */
export function openTestPlanting(own: Parameters<typeof openTestNodes>[0] = {}) {
  const answers = openTestNodes(own);
  const engine = openTestEngine(answers);
  startMaskedEdits();
  startPlanting();
  // Registers a hook, so openTestPlanting belongs at the top of a test file or in a describe
  // block, not inside a test. Costs, the answer for writing pictures and the engine's settings are
  // set anew each time, whatever the test before did to them.
  beforeEach(() => {
    openFreshProject();
    localStorage.removeItem('vd_costs');
    answers['img:write'] = storePicture;
    saveConfig('custom', { apiKey: 'any', baseURL: 'https://own.example', model: 'flux-pro' });
  });
  return { answers, engine };
}

export const SOFA = pictureURL(40, 30, '#a0522d');
/**
 * Left, top, right and bottom as parts of the picture's size. In a room of 600 × 400 this one
 * spans 60 to 240 across and 160 to 360 down, and the two boxes do not overlap.
 */
export const LEFT: SoftBox = [0.1, 0.4, 0.4, 0.9];
export const RIGHT: SoftBox = [0.6, 0.3, 1, 0.7];

/** A card beside a room in which each place has a colour of its own. */
export async function putCard(
  items: Partial<SoftPlantItem>[],
  { w, h, ...turned }: { w: number; h: number; rotation?: number; sx?: number } = { w: 600, h: 400 },
): Promise<SoftPlantNode> {
  await putNode({ id: 'room', type: 'image', x: 0, y: 0, ow: w, oh: h, src: await chart(w, h), ...turned });
  // The thumbnail makes each product ready to be placed. It comes before the spread, so a test can
  // pass an empty productThumb to get a product without a picture. The engine is the one whose
  // settings are saved before each test.
  const softPlant = { engine: 'custom', items: items.map((item) => ({ productThumb: SOFA, ...item })) };
  await putNode({ id: 'card', type: 'softplant', x: 900, y: 0, softPlant });
  // Both nodes must be on the canvas before they are connected by their ids.
  connect({ from: 'room', to: 'card', port: 'source' });
  return card();
}

export function card(id = 'card'): SoftPlantNode {
  const found = nodeById(id);
  if (!isSoftPlantNode(found)) throw new Error('no card');
  return found;
}

/**
 * The default is evaluated at each call, so it finds the card that is on the canvas at that
 * moment.
 */
export const states = (of = card()) => plantingOf(of).items.map(({ status }) => status);
export const sourceOf = (id = '') => mediaNodeSource(nodeById(id));

async function allPixels(address: string): Promise<{ data: Uint8ClampedArray; width: number; height: number }> {
  const picture = await loadImageElement(address);
  const { context } = emptyCanvas(picture);
  context.drawImage(picture, 0, 0);
  return context.getImageData(0, 0, picture.width, picture.height);
}

/** The pixels outside of all boxes that are not as they were. */
export async function changedAround(boxes: SoftBox[], before: string, after: string): Promise<number> {
  const [was, is] = [await allPixels(before), await allPixels(after)];
  // The loop below compares bytes at the same offset, which means the same place only if both
  // pictures have the same size.
  expect([is.width, is.height]).toEqual([was.width, was.height]);
  let changed = 0;
  for (let at = 0; at < was.data.length; at += 4) {
    // Each pixel takes four bytes. At a width of 600, offset 2408 is pixel 602, which is x 2 and y
    // 1.
    const [x, y] = [(at / 4) % was.width, Math.floor(at / 4 / was.width)];
    // The left and top edges belong to a box, the right and bottom ones do not: LEFT covers
    // columns 60 to 239 of 600.
    const isWithin = boxes.some(
      ([x1, y1, x2, y2]) => x >= x1 * was.width && x < x2 * was.width && y >= y1 * was.height && y < y2 * was.height,
    );
    // One differing channel is enough, alpha included, and there is no tolerance. A pixel counts
    // once, however many of its channels differ.
    if (!isWithin && [0, 1, 2, 3].some((part) => was.data[at + part] !== is.data[at + part])) changed += 1;
  }
  return changed;
}
