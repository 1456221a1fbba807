import type { EdgeRecord } from '../../../contract/canvas-state';
import type { CanvasNode } from '../../stage/canvas-node';
import { canvasNodes, nodeById, nodes } from '../../stage/node-list';
import { seenRect } from '../../stage/scene/hand';
import { AS_PANEL, isHiddenFor, isSeen } from '../../stage/scene/hiding';
import { type Box, contains, grownBox, isWithin } from '../../stage/view/boxes';
import { type Point, zoom } from '../../stage/view/view';
import { graphStore } from '../open-graph';
import {
  cubicPoint,
  directionAt,
  edgeCurveBounds,
  edgeCurveCrosses,
  edgeCurveIntersectsWorldBox,
  nearestTo,
} from './curves';
import { linesGloballyHidden } from './line-visibility';
import { hullOfRoute, type Route, routeBetween } from './routes';

/** A line between two nodes where the user sees it now. */
export interface LineOnCanvas {
  /** Undefined for a line that only says what a node was made from. */
  edge?: Readonly<EdgeRecord>;
  from: CanvasNode;
  to: CanvasNode;
  route: Route;
  /** Holds the whole route. */
  box: Box;
}

interface EdgeOnCanvas extends LineOnCanvas {
  edge: Readonly<EdgeRecord>;
}

/** The point of an edge that lies nearest to the one asked about. */
export interface EdgeHit extends Point {
  id: string;
  distance: number;
  /** Where the edge leads there. */
  direction: Point;
}

/** How near to an edge the pointer has to be, in pixels; from further away than `LEAST_ZOOM`, in fixed world units. */
const REACH = 10;
const LEAST_ZOOM = 0.2;

/** On a canvas with more nodes, lines give way only to others to which their own node leads: nobody follows all of them. */
const MOST_NODES = 150;
/** And to none of more than these. */
const MOST_TARGETS = 60;

/** How far an edge may stick out of a box that is to enclose it, in world units. */
const TOLERANCE = 0.75;

/** The nodes to which edges lead from one. */
export function edgeTargets(from: string): string[] {
  const { edges, outgoing } = graphStore();
  return [...(outgoing.get(from) ?? [])].flatMap((id) => edges.get(id)?.to ?? []);
}

/** Every edge of the canvas, in the order in which they are drawn, also while the user drags a node at its end. */
export function edgesOnCanvas(edges: Iterable<Readonly<EdgeRecord>> = graphStore().edges.values()): EdgeOnCanvas[] {
  const between = linesBetween(edgeTargets);
  const lines: EdgeOnCanvas[] = [];
  for (const edge of edges) {
    const line = between(edge.from, edge.to);
    if (line) lines.push({ edge, ...line });
  }
  return lines;
}

/**
 * Answers the lines between nodes, given by their ids: undefined while one of them is not on the canvas. `targetsOf` names all
 * nodes to which such lines lead from one.
 */
export function linesBetween(
  targetsOf: (from: string) => readonly string[],
): (from: string, to: string) => LineOnCanvas | undefined {
  const boxes = new Map<CanvasNode, Box>();
  const boxOf = (node: CanvasNode) => {
    const box = boxes.get(node) ?? seenRect(node);
    boxes.set(node, box);
    return box;
  };
  const all = givesWayToAll() ? canvasNodes().filter(isOnCanvas).map(boxOf) : undefined;
  const targets = new Map<string, readonly Box[]>();
  const targetBoxes = (fromId: string) => {
    const ids = targets.has(fromId) ? [] : targetsOf(fromId);
    const known =
      targets.get(fromId) ?? (ids.length > MOST_TARGETS ? [] : ids.flatMap((id) => nodeById(id) ?? []).map(boxOf));
    targets.set(fromId, known);
    return known;
  };
  return (fromId, toId) => {
    const [from, to] = [nodeById(fromId), nodeById(toId)];
    if (!from || !to) return undefined;
    const route = routeBetween(boxOf(from), boxOf(to), all ?? targetBoxes(fromId));
    return { from, to, route, box: hullOfRoute(route) };
  };
}

/** Whether each line gives way to all nodes behind which it would lead. */
export function givesWayToAll(): boolean {
  return nodes.length <= MOST_NODES;
}

function isOnCanvas(node: CanvasNode): boolean {
  return isSeen(node) || isHiddenFor(node, AS_PANEL);
}

/** The edges that begin or end at these nodes. */
export function edgesOfNodes(ends: Iterable<CanvasNode>): EdgeOnCanvas[] {
  const { edges, incoming, outgoing } = graphStore();
  const ids = [...ends].flatMap(({ vdId }) => [...(incoming.get(vdId) ?? []), ...(outgoing.get(vdId) ?? [])]);
  return edgesOnCanvas([...new Set(ids)].flatMap((id) => edges.get(id) ?? []));
}

/** The edge that the user means by a point of the world; null when none is near, or when no lines are shown. */
export function edgeHitAtWorldPoint(x: number, y: number): EdgeHit | null {
  const reach = REACH / Math.max(LEAST_ZOOM, zoom());
  let nearest: EdgeHit | null = null;
  for (const { edge, route, box } of seenEdges()) {
    if (!contains(box, { x, y }, reach)) continue;
    for (const curve of route) {
      const along = nearestTo(curve, { x, y });
      const at = cubicPoint(curve, along);
      const distance = Math.hypot(at.x - x, at.y - y);
      const isNearest = distance < (nearest?.distance ?? reach);
      if (isNearest) nearest = { id: edge.id, ...at, distance, direction: directionAt(curve, along) };
    }
  }
  return nearest;
}

/** The ids of the edges that lie wholly in a box of the world or, without `isWhole`, of all that meet it. */
export function edgesInWorldBox(box: Box, isWhole: boolean): string[] {
  const around = grownBox(box, TOLERANCE);
  return seenEdges()
    .filter(({ route }) =>
      isWhole
        ? route.every((curve) => isWithin(edgeCurveBounds(curve), around))
        : route.some((curve) => edgeCurveIntersectsWorldBox(curve, box)),
    )
    .map(({ edge }) => edge.id);
}

/** The ids of the edges that a straight line across the world crosses. */
export function edgesAcross(from: Point, to: Point): string[] {
  return seenEdges()
    .filter(({ route }) => route.some((curve) => edgeCurveCrosses(curve, from, to)))
    .map(({ edge }) => edge.id);
}

function seenEdges(): EdgeOnCanvas[] {
  return linesGloballyHidden() ? [] : edgesOnCanvas();
}
