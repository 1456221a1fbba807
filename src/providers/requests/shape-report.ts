import type { ReceivedPicture } from '../../contract/services';
import { logBoot } from '../../shell/boot-log';
import { aspectValue } from '../pictures/closest';
import { seedreamResolutionGate } from '../registry/capabilities';
import { isDoubaoModel, type PreparedImageRequest } from './prepared-request';

/** A picture may be that much wider or narrower than it was asked for. */
const TOLERANCE = 0.06;

/**
 * Writes down whether a picture has the shape that was asked for. It is paid for: one of another shape is taken all the
 * same, and no second one is asked for.
 */
export function reportShape({ size }: ReceivedPicture, prepared: PreparedImageRequest): void {
  if (!size) return;
  const { model, imageDataURL, effectiveSize, effectiveAspect, resolvedSize } = prepared;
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
  if (!isDoubaoModel(model.toLowerCase()) || effectiveSize === 'auto') return;
  logBoot(
    seedreamResolutionGate(effectiveSize, size)
      ? `[image] 尺寸校验通过 ${measured} · 请求 ${effectiveSize}`
      : `[image] 输出尺寸 ${measured} 未达到请求的 ${effectiveSize}（目标 ${resolvedSize ?? effectiveSize}），接受服务商输出`,
  );
}
