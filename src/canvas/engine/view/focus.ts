import type { NodeEntry } from '../node-list';
import { layers, stage } from '../stage';
import { setView, setZoom, zoom } from './view';

/** The view is so many times as large as the node in the middle of it. */
const ROOM_AROUND = 1.6;

/** Brings a node to the middle of the view and comes as near as shows it well; the view never moves away from the canvas beyond 1:1. */
export function focusNode({ sceneNode }: NodeEntry): void {
  const node = sceneNode.getClientRect({ relativeTo: layers().main, skipShadow: true, skipStroke: true });
  const { width, height } = stage().size();
  const filling = Math.min(width / (ROOM_AROUND * node.width), height / (ROOM_AROUND * node.height));
  setZoom(Math.max(Math.min(1, zoom()), filling));
  const scale = zoom();
  const x = width / 2 - (node.x + node.width / 2) * scale;
  const y = height / 2 - (node.y + node.height / 2) * scale;
  setView({ x, y, scale }, 0);
}
