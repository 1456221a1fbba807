/*
 * Puts loaded pictures and a generator on the canvas for tests. The generator's helper makes its
 * pictures through the other one, then builds the node, and joins them to its `structure` port in
 * the same order.
 */
import { connect } from '../canvas/graph/open-graph';
import { buildImageNode, type ImageNode } from '../canvas/kinds/image/image-node';
import { afterMutation } from '../canvas/stage/after-mutation';
import { loadImageElement } from '../canvas/stage/media/pictures';
import { pictureURL } from '../canvas/test-nodes';
import type { NodeRecord } from '../contract/canvas-state';
import { buildGeneratorGroup, type GeneratorNode } from './generator/generator-node';

/** For tests: a picture of one colour on the canvas, with what its record says besides. */
export async function putPhotograph(
  record: Partial<NodeRecord> & { id: string },
  color?: string,
  { width, height } = { width: 60, height: 40 },
): Promise<ImageNode> {
  const src = pictureURL(width, height, color);
  // `type` and `src` stand after the spread, so a record cannot replace them.
  const node = buildImageNode({ ...record, type: 'image', src }, await loadImageElement(src));
  afterMutation();
  return node;
}

/** For tests: the node `generator`, which works from `camera 0`, `camera 1` … */
export async function putGenerator(cameras: number, params: object = {}): Promise<GeneratorNode> {
  for (let place = 0; place < cameras; place += 1) {
    // The place becomes the first digit of the colour, #0a7c99 and then #1a7c99, which works for
    // places 0 to 9.
    await putPhotograph({ id: `camera ${place}`, y: place * 500, label: `照片 ${place}` }, `#${place}a7c99`);
  }
  // `params` comes last, so a test can replace each of these defaults.
  const stored = { engineId: 'custom', model: 'flux-pro', batch: 1, ...params };
  const generator = buildGeneratorGroup({ id: 'generator', type: 'generator', x: 900, params: stored });
  afterMutation();
  for (let place = 0; place < cameras; place += 1) {
    connect({ from: `camera ${place}`, to: 'generator', port: 'structure' });
  }
  return generator;
}
