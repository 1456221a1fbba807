import type { CanvasNode } from '../canvas-node';
import { NODE_SHELL_RADIUS } from '../constants';
import { nodeKind } from '../node-kinds';
import type { Badge } from '../node-looks';
import { stage } from '../stage';
import { type Box, fastVisualNodeRect } from '../view/boxes';

/** Between two badges that stand in the same corner, in pixels. */
const GAP = 4;

/** How far in a round corner has its edge, for a radius of one. */
const ROUND = 1 - Math.SQRT1_2;

/** A node whose shorter side is seen with fewer pixels has no badges: they would cover it. */
const SMALLEST = 42;

type Badges = (node: CanvasNode) => readonly Badge[];

/** Those that every kind of node can have, before its own. */
const common: Badges[] = [];

export function registerBadges(badges: Badges): void {
  common.push(badges);
}

/** Draws a node's badges over it. They belong to its picture: what covers the one covers the others. */
export function drawBadges(pen: CanvasRenderingContext2D, node: CanvasNode): void {
  for (const { badge, box, unit } of placedBadges(node)) {
    pen.save();
    pen.translate(box.x, box.y);
    pen.scale(unit, unit);
    badge.draw(pen);
    pen.restore();
  }
}

/** Where a node's badges are on the stage, in pixels; `unit` is how large each of their own units is there. */
export function placedBadges(node: CanvasNode): { badge: Badge; box: Box; unit: number }[] {
  const kind = nodeKind(node.vdType);
  const badges = [...common.flatMap((each) => each(node)), ...(kind?.badges?.(node) ?? [])];
  if (!badges.length) return [];
  const zoom = stage().scaleX();
  const card = fastVisualNodeRect(node);
  if (Math.min(card.width, card.height) * zoom < SMALLEST) return [];
  const area = kind?.badgeArea ?? { ...card, x: 0, y: 0 };
  const left = stage().x() + (card.x + area.x) * zoom;
  const top = stage().y() + (card.y + area.y) * zoom;
  const unitOf = ({ growsWithCard }: Badge) => (growsWithCard ? zoom : 1);
  // Seen from near by, a round corner would leave a small badge beside the card.
  const insetOf = (badge: Badge) => Math.max(badge.inset * unitOf(badge), ROUND * NODE_SHELL_RADIUS * zoom);
  const used = { left: 0, right: 0 };
  return badges.map((badge) => {
    const { side, width, height } = badge;
    const unit = unitOf(badge);
    const from = Math.max(insetOf(badge), used[side] && used[side] + GAP);
    used[side] = from + width * unit;
    const x = side === 'left' ? left + from : left + area.width * zoom - used[side];
    // All in one corner stand on one line.
    const beside = badges.filter((other) => other.side === side);
    const middle = Math.max(...beside.map((other) => insetOf(other) + (other.height / 2) * unitOf(other)));
    const y = top + middle - (height / 2) * unit;
    return { badge, unit, box: { x, y, width: width * unit, height: height * unit } };
  });
}
