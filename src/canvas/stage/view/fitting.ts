import { clamp } from '../../../contract/numbers';
import type { CanvasNode } from '../canvas-node';
import { canvasNodes, type NodeEntry, nodeIndex } from '../node-list';
import { mount } from '../stage';
import {
  absRect,
  type Box,
  boundsOf,
  fastVisualNodeRect,
  grownBox,
  isWithin,
  stageBox,
  unionOf,
  visualNodeRect,
} from './boxes';
import { freeArea, isBelowEdges } from './free-area';
import { comingBoxes } from './free-place';
import { besidePanel, cornerWithin, roomForNodes, seenWorld } from './on-screen';
import { setView, shownView, withinZoom } from './view';

/** The view is so many times as large as the node that it is brought to. */
const ROOM_AROUND_NODE = 1.6;

/** What is shown in the middle of the view keeps at least so far from all that floats over it, in pixels. */
const AIR = 16;

/** Shows every node, also those still being made, centred; an empty canvas goes back to its origin at zoom 1. */
export function fitView(): void {
  const present = boundsOf(canvasNodes().filter((node) => node.getStage()));
  const bounds = unionOf([...(present ? [present] : []), ...comingBoxes()]);
  if (bounds) showBox(bounds, (area) => Math.min(zoomFor(bounds, 60, area), 1.2));
  else if (hasRoom()) setView({ x: 0, y: 0, scale: 1 }, 0);
}

/**
 * Shows these nodes, centred; false when none of them is on the canvas. `besides` is what something else needs on their
 * right, in pixels.
 */
export function fitToNodes(wanted: readonly CanvasNode[], besides = 0): boolean {
  const bounds = unionOf(wanted.filter((node) => node.getStage()).map(fastVisualNodeRect));
  if (!bounds || !Object.values(bounds).every(Number.isFinite)) return false;
  fitTo(bounds, besides);
  return true;
}

/** Shows these nodes, unless all of them are seen already. */
export function bringIntoView(wanted: readonly CanvasNode[]): void {
  const bounds = unionOf(wanted.filter((node) => node.getStage()).map(fastVisualNodeRect));
  if (bounds) bringPlaceIntoView(bounds);
}

/** Shows a part of the world where there may be nothing yet, unless all of it is seen already. */
export function bringPlaceIntoView(place: Box): void {
  if (!isWithin(place, besidePanel(seenWorld()))) fitTo(place);
}

/** Shows a part of the world, centred and as large as the view allows. */
export function fitTo(box: Box, besides = 0): void {
  showBox(box, (area) => clamp(zoomFor(box, 80, area), 0.08, 1), besides);
}

/** Moves the view just so far that a node that is cut off or covered there is seen as a whole, beside all that floats over the canvas. */
export function moveIntoView(node: CanvasNode): void {
  const box = fastVisualNodeRect(node);
  if (isWithin(box, seenWorld()) && !isBelowEdges(box)) return;
  const seen = cornerWithin(absRect(grownBox(freeArea(), -AIR)), box);
  const { x, y, scale } = shownView();
  setView({ x: x + (seen.x - box.x) * scale, y: y + (seen.y - box.y) * scale, scale }, 0);
}

/**
 * Moves the view just so far that nodes which are seen as a whole do not lie below a panel on the right. Where it leaves too
 * little room, they get smaller.
 */
export function bringBesidePanel(wanted: readonly CanvasNode[]): void {
  const bounds = unionOf(wanted.map(fastVisualNodeRect));
  const room = roomForNodes();
  if (!bounds || !isWithin(bounds, seenWorld())) return;
  const right = bounds.x + bounds.width;
  const end = room.x + room.width;
  if (right <= end) return;
  const { x, y, scale } = shownView();
  const smaller = scale * Math.min(1, room.width / bounds.width);
  const middle = bounds.y + bounds.height / 2;
  setView({ x: x + end * scale - right * smaller, y: y + middle * (scale - smaller), scale: smaller }, 0);
}

/**
 * Brings a node to the middle of the view and comes as near as shows it well. What is seen gets no smaller by it,
 * unless it was larger than life.
 */
export function focusNode({ sceneNode }: NodeEntry): void {
  const box = visualNodeRect(sceneNode);
  const least = Math.min(1, shownView().scale);
  showBox(box, ({ width, height }) =>
    Math.max(least, Math.min(width / (ROOM_AROUND_NODE * box.width), height / (ROOM_AROUND_NODE * box.height))),
  );
}

/**
 * Brings a node to the middle of the view by its scene object, as `focusNode` does; nothing when it is none of the canvas's
 * nodes.
 */
export function focusCanvasNode(node: CanvasNode): void {
  const entry = nodeIndex.get(node.vdId);
  if (entry?.sceneNode === node) focusNode(entry);
}

/** The zoom at which a box fills an area, but for a margin on each side, in world units. */
function zoomFor(box: Box, margin: number, { width, height }: Box): number {
  return Math.min(width / (box.width + 2 * margin), height / (box.height + 2 * margin));
}

/**
 * Centres a box in the view, or beside the tool rail and what else floats there if that keeps it from being covered. A
 * canvas that is hidden keeps its view.
 */
function showBox(box: Box, zoomIn: (area: Box) => number, besides = 0): void {
  if (!hasRoom()) return;
  const all = freeArea();
  const free = { ...all, width: Math.max(all.width / 2, all.width - besides) };
  const centred = centredIn(stageBox(), box, zoomIn);
  const beside = centredIn(free, box, zoomIn);
  const isClear = ({ x, y, scale }: typeof centred, air = 0) =>
    isWithin(
      { x: x + box.x * scale, y: y + box.y * scale, width: box.width * scale, height: box.height * scale },
      grownBox(free, -air),
    );
  setView(!isClear(centred, AIR) && isClear(beside) ? beside : centred, 0);
}

function centredIn(area: Box, box: Box, zoomIn: (area: Box) => number) {
  const scale = withinZoom(zoomIn(area));
  const x = area.x + area.width / 2 - (box.x + box.width / 2) * scale;
  const y = area.y + area.height / 2 - (box.y + box.height / 2) * scale;
  return { x, y, scale };
}

function hasRoom(): boolean {
  return mount().clientWidth >= 10 && mount().clientHeight >= 10;
}
