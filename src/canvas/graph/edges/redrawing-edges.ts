import type { CanvasNode } from '../../stage/canvas-node';
import { nodeById } from '../../stage/node-list';
import { seenRect } from '../../stage/scene/hand';
import { redrawParts } from '../../stage/scene/redrawing';
import { type Box, grownBox, rectIntersects, unionOf } from '../../stage/view/boxes';
import { zoom } from '../../stage/view/view';
import { graphStore } from '../open-graph';
import { boxesAlong } from './curves';
import { edgesOfNodes, edgesOnCanvas, givesWayToAll, type LineOnCanvas } from './edges-on-canvas';
import { growthOf } from './line-drawing';
import { linksOnCanvas, shownLinks } from './links-on-canvas';

/** How far beside its curve an edge is drawn, with its glow, in world units. */
const AROUND = 24;

export function aroundEdge(): number {
  return AROUND * growthOf(zoom());
}

/** Draws these edges anew, and what lies over them. */
export function redrawEdges(ids: readonly string[]): void {
  const { edges } = graphStore();
  const changed = edgesOnCanvas(ids.flatMap((id) => edges.get(id) ?? []));
  const boxes = changed.flatMap(({ route }) => route.flatMap(boxesAlong));
  if (boxes.length) redrawParts(boxes.map((box) => grownBox(box, aroundEdge())));
}

/** Where the lines from and to these nodes are drawn, and those that give way to them. */
export function boxesOfLines(nodes: ReadonlySet<CanvasNode>): Box[] {
  if (nodes.size === 0) return [];
  if (givesWayToAll()) return linesPast(nodes, [...edgesOnCanvas(), ...linksOnCanvas()]);
  const ids = new Set([...nodes].map(({ vdId }) => vdId));
  const ends = [...shownLinks(), ...edgesOfNodes(nodes).map(({ edge }) => edge)];
  const sources = new Set([...ids, ...ends.filter(({ to }) => ids.has(to)).map(({ from }) => from)]);
  const isTouched = ({ from, to }: { from: string; to: string }) => sources.has(from) || ids.has(to);
  const edges = edgesOfNodes([...sources].flatMap((id) => nodeById(id) ?? [])).filter(({ edge }) => isTouched(edge));
  return [...edges, ...linksOnCanvas(isTouched)].map(({ box }) => grownBox(box, aroundEdge()));
}

function linesPast(nodes: ReadonlySet<CanvasNode>, lines: readonly LineOnCanvas[]): Box[] {
  const boxes = [...nodes].map((node) => grownBox(seenRect(node), aroundEdge()));
  // One that runs around a node would lead straight behind it.
  const areaOf = ({ from, to, box }: LineOnCanvas) => unionOf([box, seenRect(from), seenRect(to)]) ?? box;
  return lines.flatMap((line) =>
    boxes.some((box) => rectIntersects(box, areaOf(line))) ? grownBox(line.box, aroundEdge()) : [],
  );
}
