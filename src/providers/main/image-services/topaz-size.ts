import { imageSizeFromStart, MAX_SIDE } from '../../../contract/image-header';
import { type ImageServiceRequests, SHORT_EDGES } from '../../../contract/image-services';
import { bytesOf } from './service-pictures';

/** How large the enlarged picture is to be. Fails for a picture that cannot be measured. */
export function topazOutputSize({
  imageDataURL,
  resolution = '',
  targetShortEdge,
}: ImageServiceRequests['topaz302:upscale']['payload']): { width: number; height: number } {
  const size = imageSizeFromStart(bytesOf(imageDataURL));
  if (!size || size.w === 0 || size.h === 0) throw new Error('无法读取图片尺寸，图片可能已损坏，没有提交放大');
  const { w, h } = size;
  const shortEdge = targetShortEdge || (SHORT_EDGES.get(resolution) ?? 2048);
  // No project takes a longer side.
  const scale = Math.min(shortEdge / Math.min(w, h), MAX_SIDE / Math.max(w, h));
  return { width: Math.max(1, Math.round(w * scale)), height: Math.max(1, Math.round(h * scale)) };
}
