import type { ImageSize } from '../../contract/image-header';
import type { ReceivedPicture } from '../../contract/services';
import { logBoot } from '../../shell/boot-log';
import { toast } from '../../shell/toast';
import { aspectValue, LONGER_SIDES } from '../pictures/closest';
import { isGeminiOrBanana, type PreparedImageRequest } from './prepared-request';

/** A picture may be that much wider or narrower than it was asked for. */
const TOLERANCE = 0.06;

/** With less of the longer side that was ordered, the user learns of it: a print would show it. */
const MUCH_SMALLER = 0.7;

const MESSAGE_LIFE = 9000;

/**
 * Tells whether a picture has the shape and the size that were asked for. It is paid for: another one is taken all the
 * same, and no second one is asked for.
 */
export function reportShape({ size }: ReceivedPicture, prepared: PreparedImageRequest): void {
  if (!size) return;
  const { imageDataURL, effectiveSize, effectiveAspect } = prepared;
  const measured = `${size.w}×${size.h}`;
  const ratio = aspectValue(effectiveAspect);
  if (imageDataURL && ratio) {
    const isClose = Math.abs(size.w / size.h - ratio) / ratio <= TOLERANCE;
    logBoot(
      isClose
        ? `[image] 比例校验通过 ${measured}`
        : `[image] 输出比例 ${measured}，与参考图 ${effectiveAspect} 不符，接受服务商输出`,
    );
  }
  const ordered = orderedSide(prepared);
  if (!ordered) return;
  if (longer(size) >= ordered * MUCH_SMALLER) {
    logBoot(`[image] 尺寸校验通过 ${measured} · 请求 ${effectiveSize}`);
    return;
  }
  logBoot(`[image] 输出尺寸 ${measured} 未达到请求的 ${effectiveSize}，接受服务商输出`);
  const order = effectiveSize === 'auto' ? `${ordered} 像素` : effectiveSize;
  toast(`服务商返回的图片只有 ${measured}，小于下单的 ${order}。图片已保留，没有重复下单`, true, MESSAGE_LIFE);
}

/** The longer side that was ordered, in pixels; 0 when that was left to the model. */
function orderedSide({ model, effectiveSize, resolvedSize }: PreparedImageRequest): number {
  const tier = LONGER_SIDES.get(effectiveSize.toUpperCase()) ?? 0;
  // These are told the size in words only.
  if (isGeminiOrBanana(model) || !resolvedSize) return tier;
  return Math.max(...resolvedSize.split('x').map(Number)) || tier;
}

function longer({ w, h }: ImageSize): number {
  return Math.max(w, h);
}
