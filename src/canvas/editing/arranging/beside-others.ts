import { type Box, rectIntersects, unionOf } from '../../stage/view/boxes';
import type { Point } from '../../stage/view/view';

/** Between what is arranged and the others, in world units. */
const GAP = 160;

/**
 * How far boxes have to move so that they cover none of the others: not at all, or right of or below all of these, where
 * both together are seen larger. `viewShape` is the view's width for its height.
 */
export function besideOthers(boxes: readonly Box[], others: readonly Box[], viewShape: number): Point {
  const [block, rest] = isCovering(boxes, others) ? [unionOf(boxes), unionOf(others)] : [];
  if (!block || !rest) return { x: 0, y: 0 };
  const [across, down] = [rest.width + GAP, rest.height + GAP];
  const sizeOf = (width: number, height: number) => Math.max(width / viewShape, height);
  const isRight =
    sizeOf(across + block.width, Math.max(rest.height, block.height)) <=
    sizeOf(Math.max(rest.width, block.width), down + block.height);
  return { x: rest.x - block.x + (isRight ? across : 0), y: rest.y - block.y + (isRight ? 0 : down) };
}

/** How far to the left boxes have to move so that they cover none of the others, which then stand on their right. */
export function beforeOthers(boxes: readonly Box[], others: readonly Box[]): number {
  const [block, rest] = isCovering(boxes, others) ? [unionOf(boxes), unionOf(others)] : [];
  return block && rest ? Math.ceil(block.x + block.width + GAP - rest.x) : 0;
}

function isCovering(boxes: readonly Box[], others: readonly Box[]): boolean {
  return boxes.some((box) => others.some((other) => rectIntersects(box, other)));
}
