import type { CanvasNode } from '../node-kinds';
import { type NodeEntry, nodeIndex, nodes } from '../node-list';
import { mount, stage } from '../stage';
import { type Box, boundsOf, unionOf, visualNodeRect } from './boxes';
import { setView, shownView, withinZoom } from './view';

/** The view is so many times as large as the node that it is brought to. */
const ROOM_AROUND_NODE = 1.6;

/** Shows every node, centred; an empty canvas goes back to its origin at zoom 1. */
export function fitView(): void {
  const bounds = boundsOf(nodes.map(({ sceneNode }) => sceneNode).filter((node) => node.getStage()));
  if (bounds) showBox(bounds, Math.min(zoomFor(bounds, 60), 1.2));
  else if (hasRoom()) setView({ x: 0, y: 0, scale: 1 }, 0);
}

/** Shows these nodes, centred; false when none of them is on the canvas. */
export function fitToNodes(wanted: readonly CanvasNode[]): boolean {
  const bounds = unionOf(wanted.filter((node) => node.getStage()).map(visualNodeRect));
  if (!bounds || !Object.values(bounds).every(Number.isFinite)) return false;
  showBox(bounds, Math.max(0.08, Math.min(zoomFor(bounds, 80), 1)));
  return true;
}

/**
 * Brings a node to the middle of the view and comes as near as shows it well. What is seen gets no smaller by it,
 * unless it was larger than life.
 */
export function focusNode({ sceneNode }: NodeEntry): void {
  const box = visualNodeRect(sceneNode);
  const { width, height } = stage().size();
  const filling = Math.min(width / (ROOM_AROUND_NODE * box.width), height / (ROOM_AROUND_NODE * box.height));
  showBox(box, Math.max(Math.min(1, shownView().scale), filling));
}

/** The same for a node's scene object; nothing when it is none of the canvas's nodes. */
export function focusCanvasNode(node: CanvasNode): void {
  const entry = nodeIndex.get(node.vdId);
  if (entry?.sceneNode === node) focusNode(entry);
}

/** The zoom at which a box fills the view, but for a margin on each side, in world units. */
function zoomFor(box: Box, margin: number): number {
  const { width, height } = stage().size();
  return Math.min(width / (box.width + 2 * margin), height / (box.height + 2 * margin));
}

/** Centres a box; a canvas that is hidden keeps its view. */
function showBox(box: Box, wanted: number): void {
  if (!hasRoom()) return;
  const { width, height } = stage().size();
  const scale = withinZoom(wanted);
  const x = width / 2 - (box.x + box.width / 2) * scale;
  const y = height / 2 - (box.y + box.height / 2) * scale;
  setView({ x, y, scale }, 0);
}

function hasRoom(): boolean {
  return mount().clientWidth >= 10 && mount().clientHeight >= 10;
}
