import { PORT_SCREEN_H, PORT_SCREEN_W } from '../../engine/constants';
import { type CanvasNode, nodeFromTarget } from '../../engine/node-kinds';
import { nodesInHand, seenRect } from '../../engine/scene/hand';
import { AS_PANEL, isHiddenFor, isSeen } from '../../engine/scene/hiding';
import { childrenInView } from '../../engine/scene/scene-runtime';
import { stage } from '../../engine/stage';
import { absRect, type Box, isWithin, rectIntersects } from '../../engine/view/boxes';
import { type Point, zoom } from '../../engine/view/view';
import { graphNodeEligible, graphNodeHasInput, graphNodeHasOutput } from '../node-ports';
import { graphStore } from '../open-graph';

export type PortSide = 'in' | 'out';

/** A port that the user sees on a card. */
export interface GraphPort extends Point {
  node: CanvasNode;
  side: PortSide;
  /** Its size, as a part of the usual one. */
  size: number;
}

interface Card {
  node: CanvasNode;
  box: Box;
}

/** How much of a card's height a port takes at most: from far away, they would hide the pictures. */
const MOST_OF_CARD = 0.3;

/** How far beside a port the pointer still means it, in pixels. */
const REACH = { x: Math.max(14, PORT_SCREEN_W / 2 + 8), y: Math.max(20, PORT_SCREEN_H / 2 + 4) };

/** Every port in view. One that a card in front covers is not to be seen. */
export function graphPorts(): GraphPort[] {
  return portsWithin(absRect({ x: 0, y: 0, ...stage().size() }));
}

/**
 * The port that the user means by a point of the world. Whoever brings an edge there names the side on which it can end:
 * such ports are as easy to hit on the smallest card.
 */
export function graphPortNearWorldPoint(x: number, y: number, wanted?: PortSide): GraphPort | undefined {
  const [across, down] = [REACH.x / zoom(), REACH.y / zoom()];
  const distance = (port: GraphPort) => Math.hypot(port.x - x, port.y - y);
  const isMeant = ({ size, side, ...port }: GraphPort) => {
    const reach = wanted ? 1 : size;
    const isNear = Math.abs(port.x - x) <= across * reach && Math.abs(port.y - y) <= down * reach;
    return isNear && (!wanted || side === wanted);
  };
  return portsWithin({ x: x - across, y: y - down, width: 2 * across, height: 2 * down })
    .filter(isMeant)
    .toSorted((one, other) => distance(one) - distance(other))[0];
}

/** Where a node's port is in the world, whether or not it is to be seen. */
export function graphPortPoint(node: CanvasNode, side: PortSide): Point {
  return pointOn(seenRect(node), side);
}

/** How large the ports of a card are that is so high in the world, as a part of their usual size. */
export function portSize(height: number): number {
  return Math.min(1, (MOST_OF_CARD * height * zoom()) / PORT_SCREEN_H);
}

/** Whether an edge ends, or begins, at the node. */
export function graphPortHasConnection(node: CanvasNode, side: PortSide): boolean {
  const edges = side === 'in' ? graphStore().incoming : graphStore().outgoing;
  return !!edges.get(node.vdId)?.size;
}

/** The ports whose middle lies in a part of the world. */
function portsWithin(part: Box): GraphPort[] {
  const cards = cardsFromFront();
  return cards.flatMap(({ node, box }, place) => {
    if (!rectIntersects(box, part) || !graphNodeEligible(node)) return [];
    const size = portSize(box.height);
    return sidesOf(node).flatMap((side) => {
      const { x, y } = pointOn(box, side);
      const point = { x, y, width: 0, height: 0 };
      const isSeen = isWithin(point, part) && !isCovered(point, cards, place);
      return isSeen ? [{ node, side, size, x, y }] : [];
    });
  });
}

/** The cards that the user sees. What is in the hand is before all others, and panels are before the stage. */
function cardsFromFront(): Card[] {
  const cards = childrenInView(false)
    .map(nodeFromTarget)
    .filter((node) => node !== null)
    .filter((node) => isSeen(node) || isPanel(node))
    .map((node) => ({ node, box: seenRect(node) }))
    .reverse();
  const held = nodesInHand();
  return cards.toSorted(
    (one, other) =>
      Number(isPanel(other.node)) - Number(isPanel(one.node)) ||
      Number(held.has(other.node)) - Number(held.has(one.node)),
  );
}

function isCovered(point: Box, cards: readonly Card[], cardsBefore: number): boolean {
  for (let place = 0; place < cardsBefore; place += 1) {
    const card = cards[place];
    if (card && isWithin(point, card.box)) return true;
  }
  return false;
}

/** Whether the node's ports stand on the page, at its panel. */
export function isPanel(node: CanvasNode): boolean {
  return isHiddenFor(node, AS_PANEL);
}

export function sidesOf(node: CanvasNode): PortSide[] {
  return [...(graphNodeHasInput(node) ? ['in' as const] : []), ...(graphNodeHasOutput(node) ? ['out' as const] : [])];
}

function pointOn({ x, y, width, height }: Box, side: PortSide): Point {
  return { x: side === 'in' ? x : x + width, y: y + height / 2 };
}
