import { fileTitle } from '../../../../contract/file-names';
import { connectMade } from '../../../editing/connecting/add-node-menus';
import { canEnd, connectAll } from '../../../editing/connecting/pairs';
import { roomWorkedIn } from '../../../graph/connected';
import { freePicturePort } from '../../../graph/connection-rules';
import type { CanvasNode } from '../../../stage/canvas-node';
import type { GivenPictures } from '../../../stage/node-creation';
import type { NodeKind } from '../../../stage/node-kinds';
import { nodeById } from '../../../stage/node-list';
import { fastVisualNodeRect } from '../../../stage/view/boxes';
import { findFreeNodePlacement } from '../../../stage/view/free-place';
import type { ImageNode } from '../image-node';
import { bringPictures } from './batch';

/** From the left edge of a node to the middle of the picture that feeds it, in world units. */
const AWAY = 340;

/** For a kind that works on the pictures connected with it: those that it is given are connected, as far as it has room. */
export const FED_WITH_PICTURES = {
  takePictures: feedPictures,
  hasRoomForPictures: (target, _zone, nodes) =>
    nodes.length > 0 ? nodes.some((node) => canEnd(node, target, 'out')) : !!freePicturePort(target),
} satisfies Partial<NodeKind>;

/** Connects pictures with a node. Those from outside come to its left first. */
export async function feedPictures(target: CanvasNode, { nodes, incoming }: GivenPictures): Promise<void> {
  if (nodes.length > 0) connectAll({ nodes, side: 'out' }, target);
  if (!incoming.length) return;
  const done = `图片已拖入「${target.vdLabel || '节点'}」`;
  await bringPictures(
    incoming.map((picture) => ({ ...picture, label: () => fileTitle(picture.fileName) || '节点输入图' })),
    {
      step: '拖图到节点',
      done: () => done,
      doneOne: done,
      failed: '拖入图片失败：',
      made(picture) {
        const live = nodeById(target.vdId);
        if (!live) return;
        placeBefore(live, picture);
        const port = freePicturePort(live);
        connectMade('图片已导入', picture, live, port === 'style' ? 'style' : 'flow', port);
      },
    },
  );
}

/** Puts a new picture where it can be seen to feed a node: to its left, as near as there is room. */
export function placeBefore(target: CanvasNode, picture: ImageNode): void {
  const { x, y, height } = fastVisualNodeRect(target);
  const beside = { x: x - AWAY - picture.width() / 2, y: y + height / 2 - picture.height() / 2 };
  const place = findFreeNodePlacement(beside, picture.width(), picture.height(), { moving: picture, feeds: true });
  picture.position({ x: Math.round(place.x), y: Math.round(place.y) });
  picture.vdRoom = roomWorkedIn(target) || picture.vdRoom;
}
