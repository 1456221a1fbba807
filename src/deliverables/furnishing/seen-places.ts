import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { turnedSize } from '../../canvas/stage/media/decoding/baking';
import type { MediaTransform, Size } from '../../canvas/stage/media/pictures';
import { mediaNodeSource, mediaNodeTransform } from '../../canvas/stage/media/sources';
import { picturesOf } from '../../canvas/stage/node-kinds';
import { laidDown } from '../../canvas/stage/textures/laid-down';
import { clamp } from '../../contract/numbers';
import { type SoftBox, type SoftItem, type SoftPlacement, softItemPlacements } from './items';

/** Two boxes of one thing are at least so alike in size: the smaller as a share of the larger. */
const ALIKE = 0.4;

/** Where a piece is seen on a node's picture, as the user sees that now. */
export function placesOn(node: CanvasNode, item: SoftItem): SoftBox[] {
  return softItemPlacements(item).flatMap((place) => (isSeenOn(node, place) ? [boxNow(node, place)] : []));
}

/** A node can have another result on view by now, or another picture altogether. */
export function isSeenOn(node: CanvasNode, { sourceNodeId, picture }: SoftPlacement): boolean {
  return sourceNodeId === node.vdId && (!picture || picture === mediaNodeSource(node));
}

/** The picture may have been turned since the piece was found. */
export function boxNow(node: CanvasNode, { box, turned }: SoftPlacement): SoftBox {
  const now = mediaNodeTransform(node);
  if (!turned || JSON.stringify(turned) === JSON.stringify(now)) return box;
  const full = picturesOf(node)?.fullSize?.(node);
  const size = full?.width && full.height ? full : node.size();
  const [before, after] = [seenAs(turned, size), seenAs(now, size)];
  const [x1, y1, x2, y2] = box;
  const corners = [
    { x: x1 * before.width, y: y1 * before.height },
    { x: x2 * before.width, y: y2 * before.height },
  ].map((corner) => after.onto.point(before.onto.copy().invert().point(corner)));
  const across = corners.map(({ x }) => clamp(x / after.width, 0, 1));
  const down = corners.map(({ y }) => clamp(y / after.height, 0, 1));
  return [Math.min(...across), Math.min(...down), Math.max(...across), Math.max(...down)];
}

/** How large a picture is when it is turned, and what leads there from its own parts. */
function seenAs(turned: MediaTransform, size: Size) {
  const { width, height } = turnedSize(size, turned.rotation);
  return { width, height, onto: laidDown({ x: 0, y: 0, width, height }, size, turned, 1) };
}

/** Whether two places are where one thing is seen: models do not draw a box twice alike. */
export function isSamePlace(one: SoftPlacement, other: SoftPlacement): boolean {
  if (one.sourceNodeId !== other.sourceNodeId) return false;
  if (one.picture && other.picture && one.picture !== other.picture) return false;
  const [small, large] = [area(one.box), area(other.box)].sort((a, b) => a - b);
  return holdsCentre(one.box, other.box) && holdsCentre(other.box, one.box) && (small ?? 0) >= ALIKE * (large ?? 0);
}

function area([x1, y1, x2, y2]: SoftBox): number {
  return (x2 - x1) * (y2 - y1);
}

function holdsCentre([x1, y1, x2, y2]: SoftBox, [left, top, right, bottom]: SoftBox): boolean {
  const [x, y] = [(left + right) / 2, (top + bottom) / 2];
  return x >= x1 && x <= x2 && y >= y1 && y <= y2;
}
