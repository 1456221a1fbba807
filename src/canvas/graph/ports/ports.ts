import { clamp } from '../../../contract/numbers';
import type { CanvasNode } from '../../stage/canvas-node';
import { PORT_SCREEN_H, PORT_SCREEN_W } from '../../stage/constants';
import type { Size } from '../../stage/media/pictures';
import { nodeFromTarget } from '../../stage/node-kinds';
import { nodesInHand, seenRect } from '../../stage/scene/hand';
import { AS_PANEL, isHiddenFor, isSeen } from '../../stage/scene/hiding';
import { childrenInView } from '../../stage/scene/scene-runtime';
import { absRect, type Box, contains, lyingHeight, rectIntersects, stageBox } from '../../stage/view/boxes';
import { type Point, zoom } from '../../stage/view/view';
import { graphNodeEligible, graphNodeHasInput, graphNodeHasOutput } from '../node-ports';
import { graphStore } from '../open-graph';

const SIDES = ['in', 'out'] as const;
export type PortSide = (typeof SIDES)[number];

/** A port that the user sees on a card. */
export interface GraphPort extends Point {
  node: CanvasNode;
  side: PortSide;
  /** Its size, as a part of the usual one. */
  size: number;
}

interface SeenCard {
  node: CanvasNode;
  box: Box;
}

/** How much of a card's height a port takes at most: from far away, they would be all that is seen of the pictures. */
const MOST_OF_CARD = 0.18;

/**
 * Small ports are taken hold of from further away, for their size. More of a card's width would not do: a long screenshot
 * could not be taken hold of between them.
 */
const EASE = 3.2;

/** Into so many fields each way a part is divided to find what covers a port. */
const FIELDS = 32;

/** How far beside a port the pointer still means it, in pixels. */
const REACH = { x: Math.max(14, PORT_SCREEN_W / 2 + 8), y: Math.max(20, PORT_SCREEN_H / 2 + 4) };

/**
 * The port that the user means by a point of the world. Whoever brings an edge there names the side on which it can end:
 * such ports are as easy to hit on the smallest card.
 */
export function graphPortNearWorldPoint(x: number, y: number, wanted?: PortSide): GraphPort | undefined {
  const [across, down] = [REACH.x / zoom(), REACH.y / zoom()];
  const distance = (port: GraphPort) => Math.hypot(port.x - x, port.y - y);
  const isMeant = ({ size, side, ...port }: GraphPort) => {
    const reach = wanted ? 1 : Math.min(1, EASE * size);
    const isNear = Math.abs(port.x - x) <= across * reach && Math.abs(port.y - y) <= down * reach;
    return isNear && (!wanted || side === wanted);
  };
  return graphPorts({ x: x - across, y: y - down, width: 2 * across, height: 2 * down })
    .filter(isMeant)
    .toSorted((one, other) => distance(one) - distance(other))[0];
}

/** Where a node's port is in the world, whether or not it is to be seen. */
export function graphPortPoint(node: CanvasNode, side: PortSide): Point {
  return pointOn(seenRect(node), side);
}

/** How large the ports of a card of this size in the world are, as a part of their usual size. */
export function portSize(card: Size): number {
  return Math.min(1, (MOST_OF_CARD * zoom() * lyingHeight(card)) / PORT_SCREEN_H);
}

/** Whether an edge ends, or begins, at the node. */
export function graphPortHasConnection(node: CanvasNode, side: PortSide): boolean {
  const edges = side === 'in' ? graphStore().incoming : graphStore().outgoing;
  return !!edges.get(node.vdId)?.size;
}

/** Every port whose middle lies in a part of the world, in view without one. One that a card in front covers is not to be seen. */
export function graphPorts(part = absRect(stageBox())): GraphPort[] {
  const cards = cardsFromFront();
  const isCovered = coverOf(cards, part);
  return cards.flatMap(({ node, box }, place) => {
    if (!rectIntersects(box, part) || !graphNodeEligible(node)) return [];
    const size = portSize(box);
    return sidesOf(node).flatMap((side) => {
      const point = pointOn(box, side);
      const isSeen = contains(part, point) && !isCovered(point, place);
      return isSeen ? [{ node, side, size, ...point }] : [];
    });
  });
}

/** The cards that the user sees. What is in the hand is before all others, and panels are before the stage. */
function cardsFromFront(): SeenCard[] {
  const held = nodesInHand();
  const [panels, inHand, others]: [SeenCard[], SeenCard[], SeenCard[]] = [[], [], []];
  for (const child of childrenInView(false).toReversed()) {
    const node = nodeFromTarget(child);
    if (!node || !(isSeen(node) || isPanel(node))) continue;
    const group = isPanel(node) ? panels : held.has(node) ? inHand : others;
    group.push({ node, box: seenRect(node) });
  }
  return [...panels, ...inHand, ...others];
}

/**
 * Answers whether a point of the part is covered by a card before that of this place. Each point is compared only with
 * the cards in its own field of the part: with thousands in view, all others would take longer than to draw the pictures.
 */
function coverOf(cards: readonly SeenCard[], part: Box): (point: Point, place: number) => boolean {
  const fields = new Map<number, number[]>();
  const fieldAt = (distance: number, length: number) => clamp(Math.floor((distance / length) * FIELDS), 0, FIELDS - 1);
  const columnOf = (x: number) => fieldAt(x - part.x, part.width);
  const rowOf = (y: number) => fieldAt(y - part.y, part.height);
  for (const [place, { box }] of cards.entries()) {
    if (!rectIntersects(box, part)) continue;
    const [right, bottom] = [columnOf(box.x + box.width), rowOf(box.y + box.height)];
    for (let row = rowOf(box.y); row <= bottom; row += 1) {
      for (let column = columnOf(box.x); column <= right; column += 1) {
        const field = row * FIELDS + column;
        const places = fields.get(field);
        if (places) places.push(place);
        else fields.set(field, [place]);
      }
    }
  }
  return (point, place) => {
    for (const other of fields.get(rowOf(point.y) * FIELDS + columnOf(point.x)) ?? []) {
      if (other >= place) return false;
      const card = cards[other];
      if (card && contains(card.box, point)) return true;
    }
    return false;
  };
}

/** Whether the node's ports stand on the page, at its panel. */
export function isPanel(node: CanvasNode): boolean {
  return isHiddenFor(node, AS_PANEL);
}

export function sidesOf(node: CanvasNode): PortSide[] {
  return SIDES.filter((side) => (side === 'in' ? graphNodeHasInput : graphNodeHasOutput)(node));
}

function pointOn({ x, y, width, height }: Box, side: PortSide): Point {
  return { x: side === 'in' ? x : x + width, y: y + height / 2 };
}
