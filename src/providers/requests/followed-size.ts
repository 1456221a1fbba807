import { closestSizeTier } from '../pictures/closest';
import { getCapabilities } from '../registry/capabilities';
import type { SizeTier } from '../registry/model-entry';
import { REF_UPLOAD_MAX_SIDE } from './small-pictures';

/**
 * The size that a model is asked for where it is to follow a picture, of which at most `sent` pixels are sent on the longer
 * side. What is not sent cannot be in the answer, and larger ones take long and cost more.
 */
export function followedSize(
  engine: string,
  model: string | undefined,
  { w, h }: { w: number; h: number },
  sent = REF_UPLOAD_MAX_SIDE,
): SizeTier {
  const most = Math.min(REF_UPLOAD_MAX_SIDE, sent);
  return closestSizeTier(Math.min(w, most), Math.min(h, most), getCapabilities(engine, model).sizes);
}
