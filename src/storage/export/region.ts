import type { CanvasNode } from '../../canvas/engine/node-kinds';
import { canvasNodes } from '../../canvas/engine/node-list';
import { say } from '../../canvas/engine/say';
import { selection } from '../../canvas/engine/selection';
import { type Box, boundsOf, grownBox, sharedBox } from '../../canvas/engine/view/boxes';
import { seenWorld } from '../../canvas/engine/view/on-screen';
import { zoom } from '../../canvas/engine/view/view';
import { isComparableNode } from '../../canvas/nodes/selection/selection';
import type { ExportRange } from './choices';

/** Around all pictures, in world units. */
const MARGIN = 60;
/** Around the selected pictures, in pixels of the screen. */
const SELECTION_MARGIN = 30;

/** The part of the world to export. Null, and a word to the user, when there is nothing in it. */
export function exportRegion(range: ExportRange): Box | null {
  if (range === 'view') return seenWorld();
  const region = range === 'all' ? contentBounds() : boxAround(selection(), SELECTION_MARGIN / zoom());
  if (!region) say(range === 'all' ? '画布还没有内容' : '请先选中图片', true);
  return region;
}

/** The part of the world with all pictures and a margin around them; null without any. */
export function contentBounds(): Box | null {
  return boxAround(canvasNodes(), MARGIN);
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
