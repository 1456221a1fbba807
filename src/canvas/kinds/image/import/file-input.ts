import { connectMade } from '../../../editing/connecting/add-node-menus';
import { panelNodeAt } from '../../../editing/connecting/panel-inputs';
import { freePicturePort } from '../../../graph/connection-rules';
import { type CanvasNode, nodeKind } from '../../../stage/node-kinds';
import { say } from '../../../stage/say';
import { nodeAtClientPoint } from '../../../stage/scene/hit-testing';
import { currentRoom } from '../../../stage/state-sections';
import { fastVisualNodeRect } from '../../../stage/view/boxes';
import { findFreeNodePlacement } from '../../../stage/view/free-place';
import type { ImageNode } from '../image-node';
import type { NewPicture } from '../store-image';
import { bringPictures } from './batch';

/** From the left edge of a node to the middle of the picture that feeds it, in world units. */
const AWAY = 340;

/** The node at a point of the page that a dropped picture file is meant for. */
export function fileTargetAt(x: number, y: number): CanvasNode | undefined {
  const node = panelNodeAt(x, y) ?? nodeAtClientPoint(x, y)?.sceneNode;
  return node && nodeKind(node.vdType)?.takesFiles ? node : undefined;
}

/**
 * Puts a picture that is not on the canvas yet left of a node, and connects the two. False when the node has all the
 * pictures that it takes.
 */
export async function feedFromOutside(target: CanvasNode, picture: NewPicture, name: string): Promise<boolean> {
  if (!freePicturePort(target)) {
    say('这个节点当前不需要再添加图片', true);
    return false;
  }
  await bringPictures([{ fileName: name, picture, label: () => name || '节点输入图' }], {
    step: '拖图到节点',
    doneOne: `图片已拖入「${target.vdLabel || '节点'}」`,
    failed: '拖入图片失败：',
    made(node) {
      placeBefore(target, node);
      const port = freePicturePort(target);
      connectMade('图片已导入', node, target, port === 'style' ? 'style' : 'flow', port);
    },
  });
  return true;
}

/** Puts a new picture where it can be seen to feed a node: to its left, as near as there is room. */
export function placeBefore(target: CanvasNode, picture: ImageNode): void {
  const { x, y, height } = fastVisualNodeRect(target);
  const beside = { x: x - AWAY - picture.width() / 2, y: y + height / 2 - picture.height() / 2 };
  const place = findFreeNodePlacement(beside, picture.width(), picture.height(), { moving: picture });
  picture.position({ x: Math.round(place.x), y: Math.round(place.y) });
  picture.vdRoom = target.vdRoom || currentRoom();
}
