import { randomBase36 } from '../../../contract/ids';
import { request } from '../../../desktop/seam';
import { logBoot } from '../../../shell/boot-log';
import { afterMutation } from '../../engine/after-mutation';
import { pictureAddress } from '../../engine/media/pictures';
import { projectScope } from '../../engine/project-scope';
import { say } from '../../engine/say';
import { currentRoom } from '../../engine/state-sections';
import { centerWorld, placeNode } from '../../engine/view/view';
import { type ImageNode, prepareImageNode } from './image-node';

/**
 * Stores a picture in the open project and puts it on the canvas, centred on a world point or in the
 * middle of the view. Null when it could not be stored, which the user is told, and when another
 * project has been opened meanwhile. No undo step: the caller makes one of all that it creates.
 */
export async function addImage(
  dataURL: string,
  at?: { x: number; y: number } | null,
  label?: string,
): Promise<ImageNode | null> {
  logBoot('addImage 调用');
  const build = await prepareNewImage(dataURL, label, (refusal) => say(refusal, true));
  const node = build?.();
  if (!node) return null;
  const [x, y] = at ? [at.x, at.y] : centerWorld();
  placeNode(node, x, y);
  afterMutation('图片已导入');
  return node;
}

/**
 * Stores and decodes a picture. The answer makes its node; the caller gives it a place and ends the change.
 * `refused` is told why a picture cannot be stored; one that cannot be decoded fails.
 */
export async function prepareNewImage(
  dataURL: string,
  label: string | undefined,
  refused: (reason: string) => void,
): Promise<(() => ImageNode | null) | null> {
  const scope = projectScope();
  if (!scope) {
    refused('请先打开项目');
    return null;
  }
  const stored = await request('img:write', { projectPath: scope.project.path, dataURL });
  logBoot(`img:write 返回: ${JSON.stringify(stored)}`);
  if (!scope.isOpen()) return null;
  if (!stored.ok) {
    refused(stored.msg);
    return null;
  }
  const record = {
    id: `n${Date.now()}${randomBase36(4)}`,
    type: 'image',
    src: stored.name,
    label: label || '参考图',
    room: currentRoom(),
  };
  // The stored file, unlike a data URL, is decoded without holding up the page.
  return prepareImageNode(record, pictureAddress(scope.project.path, stored.name));
}
