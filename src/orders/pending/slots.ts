import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { canvasNodes, nodes } from '../../canvas/stage/node-list';
import { type Box, fastVisualNodeRect, sharedBox } from '../../canvas/stage/view/boxes';
import type { Point } from '../../canvas/stage/view/view';

const GAP = 40;
/** Between the source and the first of its results. */
const GAP_TO_SOURCE = 60;
/** How many places are looked at after the first one. */
const MOST = 300;

/** What comes from a node one by one, and lies beside it. */
const RESULTS = ['variant', 'error'];

/**
 * Beside a node, in two columns on its right, the next place that is free for a result: `index` others are to come before
 * it, and `coming` are on their way. Where all is taken, it lies on something.
 */
export function resultSlot(
  source: CanvasNode,
  { width, height }: Pick<Box, 'width' | 'height'>,
  index: number,
  coming: readonly Box[],
): Point {
  const from = fastVisualNodeRect(source);
  const taken = [...canvasNodes().map(fastVisualNodeRect), ...coming];
  const results = nodes.filter(({ type, sceneNode }) => RESULTS.includes(type) && sceneNode.vdSourceId === source.vdId);
  const first = results.length + index;
  const slotAt = (slot: number): Point => ({
    x: from.x + from.width + GAP_TO_SOURCE + (slot % 2) * (width + GAP),
    y: from.y + Math.floor(slot / 2) * (height + GAP),
  });
  let slot = first;
  const isTaken = () => taken.some((box) => sharedBox(box, { ...slotAt(slot), width, height }));
  while (slot < first + MOST && isTaken()) slot += 1;
  return slotAt(slot);
}
