import { isComparableNode } from '../../canvas/editing/selection/selection';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { canvasNodes } from '../../canvas/stage/node-list';
import { say } from '../../canvas/stage/say';
import { selection } from '../../canvas/stage/selection';
import { type Box, boundsOf, grownBox, sharedBox } from '../../canvas/stage/view/boxes';
import { seenWorld } from '../../canvas/stage/view/on-screen';
import { zoom } from '../../canvas/stage/view/view';
import type { ExportRange } from './choices';

/** Around all content, in world units. */
const MARGIN = 60;
/** Around the selected pictures, in pixels of the screen; from far away, where these are many, in world units. */
const SELECTION_MARGIN = 30;

/** The part of the world to export. Null, and a word to the user, when there is nothing in it. */
export function exportRegion(range: ExportRange): Box | null {
  if (range === 'view') return seenWorld();
  const region = range === 'all' ? contentBounds() : boxAround(selection(), SELECTION_MARGIN / Math.max(1, zoom()));
  if (!region) say(range === 'all' ? '画布还没有内容' : '请先选中图片', true);
  return region;
}

/** The part of the world with all that lies on the canvas and a margin around it: no card is cut off. Null without pictures. */
export function contentBounds(): Box | null {
  const pictures = boxAround(canvasNodes(), MARGIN);
  const all = boundsOf(canvasNodes().filter((node) => node.getStage()));
  return pictures && all ? grownBox(all, MARGIN) : null;
}

/** How many times as large as now a part of the world would fill the view; 1 when it does already. Seen from afar, it is a stamp. */
export function timesToFill({ width, height }: Box): number {
  const view = seenWorld();
  return Math.max(1, Math.min(view.width / width, view.height / height));
}

/** Whether anything of a node can be seen in a part of the world. */
export function isSeenIn(node: CanvasNode, region: Box): boolean {
  const box = boundsOf([node]);
  return !!box && !!sharedBox(box, region);
}

function boxAround(nodes: CanvasNode[], margin: number): Box | null {
  const box = boundsOf(nodes.filter((node) => isComparableNode(node) && node.getStage()));
  return box ? grownBox(box, margin) : null;
}
