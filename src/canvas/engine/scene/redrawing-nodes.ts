import { NODE_SHELL_SHADOW_BLUR } from '../constants';
import type { CanvasNode } from '../node-kinds';
import { transformer } from '../stage';
import { absRect, type Box, fastVisualNodeRect } from '../view/boxes';
import { redrawParts } from './redrawing';
import { withoutDrawing } from './without-drawing';

/** How far beyond its card a node is drawn, with border and shadow, in its own units. */
const AROUND_CARD = 2 * NODE_SHELL_SHADOW_BLUR;

/** Draws these nodes anew where they are, and nothing else, however many pictures there are. */
export function redrawNodes(nodes: Iterable<CanvasNode>): void {
  redrawParts([...nodes].map(drawnBox));
}

/** Makes a change that is seen only where these nodes and the selection's handles are, or come to be. */
export function redrawAround(nodes: Iterable<CanvasNode>, change: () => void): void {
  const changed = [...nodes];
  const before = [...changed.map(drawnBox), ...handleBoxes()];
  withoutDrawing(change);
  redrawParts([...before, ...changed.map(drawnBox), ...handleBoxes()]);
}

/** The part of the world that a node is drawn on, with its border and its shadow. */
export function drawnBox(node: CanvasNode): Box {
  const { x, y, width, height } = fastVisualNodeRect(node);
  const around = AROUND_CARD * Math.max(Math.abs(node.scaleX()), Math.abs(node.scaleY()));
  return { x: x - around, y: y - around, width: width + 2 * around, height: height + 2 * around };
}

function handleBoxes(): Box[] {
  const handles = transformer();
  if (!handles.nodes().length || !handles.visible()) return [];
  return handles.children
    .filter((handle) => handle.hasName('_anchor') && handle.visible())
    .map((handle) => absRect(handle.getClientRect()));
}
