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
  const boxes = changed.flatMap(({ curve }) => boxesAlong(curve));
  if (boxes.length) redrawParts(boxes.map((box) => grownBox(box, aroundEdge())));
}

/** Where the lines from and to these nodes are drawn. */
export function boxesOfLines(nodes: ReadonlySet<CanvasNode>): Box[] {
  const links = linksOnCanvas().filter(({ from, to }) => nodes.has(from) || nodes.has(to));
  return [...edgesOfNodes(nodes), ...links].map(({ box }) => grownBox(box, aroundEdge()));
}
