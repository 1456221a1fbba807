import type { CanvasNode } from '../canvas-node';
import { isPictureMissing, isTooLarge } from '../media/decoding/decode-aside';
import { missingPicture } from '../media/missing-pictures';
import { isOnTheWeb } from '../media/pictures';
import { mediaNodeSource } from '../media/sources';
import { picturesOf } from '../node-kinds';
import { fastVisualNodeRect } from '../view/boxes';
import { showTexture } from './applying';

/** A card that shows nothing yet says why. Its picture is asked for again whenever the view comes to rest. */
export function showFailure(node: CanvasNode, failure: unknown): void {
  if (node.vdLodQuality !== 'placeholder' || !node.getStage()) return;
  const reason = isOnTheWeb(mediaNodeSource(node)) ? '图片还在网上，尚未下载到项目中' : reasonOf(failure);
  const sign = missingPicture(reason, fastVisualNodeRect(node));
  if (picturesOf(node)?.element?.(node) !== sign) showTexture(node, sign, 'placeholder');
}

/** Why a picture cannot be shown, in a few words for its card. */
function reasonOf(failure: unknown): string {
  if (isPictureMissing(failure)) return '找不到图片文件，可能已被移动或删除';
  return isTooLarge(failure) ? '图片过大，无法显示' : '图片无法解码，可能已损坏';
}
