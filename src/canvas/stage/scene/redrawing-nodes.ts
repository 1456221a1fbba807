import type { CanvasNode } from '../canvas-node';
import { NODE_SHELL_SHADOW_BLUR } from '../constants';
import { transformer } from '../stage';
import { absRect, type Box, fastVisualNodeRect, grownBox } from '../view/boxes';
import { redrawParts } from './redrawing';
import { withoutDrawing } from './without-drawing';

/** How far beyond its card a node is drawn, with border and shadow, in its own units. */
const AROUND_CARD = 2 * NODE_SHELL_SHADOW_BLUR;

/** How wide the canvas is on which the frame around several selected nodes is drawn, in pixels. */
const FRAME = 6;

/** The parts of the world on which something is drawn now that these nodes settle. */
type BoxesOf = (nodes: ReadonlySet<CanvasNode>) => readonly Box[];

const drawnAlong: BoxesOf[] = [];

/**
 * Whoever draws something on the nodes' layer whose place or look nodes settle, such as a line between two, tells where it
 * is: it is drawn anew together with them.
 */
export function registerDrawnAlong(boxesOf: BoxesOf): void {
  drawnAlong.push(boxesOf);
}

/** Draws these nodes anew where they are, and nothing else, however many pictures there are. */
export function redrawNodes(nodes: Iterable<CanvasNode>): void {
  redrawParts([...nodes].map(drawnBox));
}

/**
 * Makes a change that is seen only where these nodes, what is drawn along with them and the selection's handles are, or
 * come to be. `draw` is `refreshParts` where the nodes stay in their places.
 */
export function redrawAround(nodes: Iterable<CanvasNode>, change: () => void, draw = redrawParts): void {
  const changed = new Set(nodes);
  const before = drawnParts(changed);
  withoutDrawing(change);
  draw([...before, ...drawnParts(changed)]);
}

/** The part of the world that a node is drawn on, with its border and its shadow. */
export function drawnBox(node: CanvasNode): Box {
  const around = AROUND_CARD * Math.max(Math.abs(node.scaleX()), Math.abs(node.scaleY()));
  return grownBox(fastVisualNodeRect(node), around);
}

/**
 * The parts of the world on which some nodes are drawn with everything that is drawn along with them, and the selection's
 * handles.
 */
export function drawnParts(nodes: ReadonlySet<CanvasNode>): Box[] {
  const cards = [...nodes];
  return [...cards.map(drawnBox), ...drawnAlong.flatMap((boxesOf) => boxesOf(nodes)), ...handleBoxes()];
}

function handleBoxes(): Box[] {
  const handles = transformer();
  if (!handles.nodes().length || !handles.visible()) return [];
  const anchors = handles.children.filter((handle) => handle.hasName('_anchor') && handle.visible());
  const frame = handles.borderEnabled() && handles.findOne('.back');
  return [...anchors.map((handle) => handle.getClientRect()), ...(frame ? sidesOf(frame.getClientRect()) : [])].map(
    absRect,
  );
}

/** The four sides of a frame, in pixels. */
function sidesOf({ x, y, width, height }: Box): Box[] {
  const [left, top, around] = [x - FRAME / 2, y - FRAME / 2, FRAME];
  return [
    { x: left, y: top, width: width + around, height: around },
    { x: left, y: top + height, width: width + around, height: around },
    { x: left, y: top, width: around, height: height + around },
    { x: left + width, y: top, width: around, height: height + around },
  ];
}
