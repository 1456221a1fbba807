import type { EdgeRecord } from '../../../contract/canvas-state';
import type { CanvasNode } from '../../stage/node-kinds';
import { nodeById } from '../../stage/node-list';
import { seenRect } from '../../stage/scene/hand';
import { type Box, contains, grownBox, isWithin } from '../../stage/view/boxes';
import { type Point, zoom } from '../../stage/view/view';
import { graphStore } from '../open-graph';
import {
  type Curve,
  cubicPoint,
  curveBetween,
  directionAt,
  edgeCurveBounds,
  edgeCurveCrosses,
  edgeCurveIntersectsWorldBox,
  hullOf,
  nearestTo,
} from './curves';
import { linesGloballyHidden } from './line-visibility';

/** A line between two nodes where the user sees it now. */
export interface LineOnCanvas {
  /** Undefined for a line that only says what a node was made from. */
  edge?: Readonly<EdgeRecord>;
  from: CanvasNode;
  to: CanvasNode;
  curve: Curve;
  /** Holds the whole curve. */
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

/** How far an edge may stick out of a box that is to enclose it, in world units. */
const TOLERANCE = 0.75;

/** Every edge of the canvas, in the order in which they are drawn, also while the user drags a node at its end. */
export function edgesOnCanvas(edges: Iterable<Readonly<EdgeRecord>> = graphStore().edges.values()): EdgeOnCanvas[] {
  const between = linesBetween();
  const lines: EdgeOnCanvas[] = [];
  for (const edge of edges) {
    const line = between(edge.from, edge.to);
    if (line) lines.push({ edge, ...line });
  }
  return lines;
}

/** Answers the lines between nodes, given by their ids: undefined while one of them is not on the canvas. */
export function linesBetween(): (from: string, to: string) => LineOnCanvas | undefined {
  const boxes = new Map<CanvasNode, Box>();
  const boxOf = (node: CanvasNode) => {
    const box = boxes.get(node) ?? seenRect(node);
    boxes.set(node, box);
    return box;
  };
  return (fromId, toId) => {
    const [from, to] = [nodeById(fromId), nodeById(toId)];
    if (!from || !to) return undefined;
    const curve = curveBetween(boxOf(from), boxOf(to));
    return { from, to, curve, box: hullOf(curve) };
  };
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
  for (const { edge, curve, box } of seenEdges()) {
    if (!contains(box, { x, y }, reach)) continue;
    const along = nearestTo(curve, { x, y });
    const at = cubicPoint(curve, along);
    const distance = Math.hypot(at.x - x, at.y - y);
    const isNearest = distance < (nearest?.distance ?? reach);
    if (isNearest) nearest = { id: edge.id, ...at, distance, direction: directionAt(curve, along) };
  }
  return nearest;
}

/** The ids of the edges that lie wholly in a box of the world or, without `isWhole`, of all that meet it. */
export function edgesInWorldBox(box: Box, isWhole: boolean): string[] {
  const around = grownBox(box, TOLERANCE);
  return seenEdges()
    .filter(({ curve }) =>
      isWhole ? isWithin(edgeCurveBounds(curve), around) : edgeCurveIntersectsWorldBox(curve, box),
    )
    .map(({ edge }) => edge.id);
}

/** The ids of the edges that a straight line across the world crosses. */
export function edgesAcross(from: Point, to: Point): string[] {
  return seenEdges()
    .filter(({ curve }) => edgeCurveCrosses(curve, from, to))
    .map(({ edge }) => edge.id);
}

function seenEdges(): EdgeOnCanvas[] {
  return linesGloballyHidden() ? [] : edgesOnCanvas();
}
