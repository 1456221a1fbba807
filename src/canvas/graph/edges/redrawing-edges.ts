import type { CanvasNode } from '../../stage/node-kinds';
import { redrawParts } from '../../stage/scene/redrawing';
import { type Box, grownBox } from '../../stage/view/boxes';
import { zoom } from '../../stage/view/view';
import { graphStore } from '../open-graph';
import { boxesAlong } from './curves';
import { edgesOfNodes, edgesOnCanvas } from './edges-on-canvas';
import { growthOf } from './line-drawing';
import { linksOnCanvas } from './links-on-canvas';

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
  const all = linksOnCanvas();
  const sources = new Set(nodes);
  for (const { from, to } of [...edgesOfNodes(nodes), ...all]) if (nodes.has(to)) sources.add(from);
  const links = all.filter(({ from, to }) => sources.has(from) || nodes.has(to));
  const edges = edgesOfNodes(sources).filter(({ from, to }) => sources.has(from) || nodes.has(to));
  return [...edges, ...links].map(({ box }) => grownBox(box, aroundEdge()));
}
