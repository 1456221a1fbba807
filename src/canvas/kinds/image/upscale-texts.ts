import { joined } from '../../../shell/texts';
import type { UpscaleMetadata } from './upscale-metadata';

/** What has enlarged a picture, and how far, in a few words. Empty for a picture as it is. */
function upscaleBadgeText(upscale: UpscaleMetadata | null): string {
  if (!upscale) return '';
  const { resolution, outputWidth: width, outputHeight: height, sharpened } = upscale;
  const size = width && height ? `${width}×${height}` : '';
  return [enlargedBy(upscale), resolution.toUpperCase(), size, sharpened ? '锐' : ''].filter(Boolean).join(' | ');
}

/** What has enlarged a picture, and how far, in a few words; with `full`, all that is known of it. */
export function upscaleSummary(upscale: UpscaleMetadata | null, full = false): string {
  if (!upscale || !full) return upscaleBadgeText(upscale);
  const { inputWidth: width, inputHeight: height, actualScale, channel, chain } = upscale;
  return joined(
    upscaleBadgeText(upscale),
    width && height ? `输入 ${width}×${height}` : '',
    actualScale ? `实际 ${rounded(actualScale, 2)}×` : '',
    channel,
    chain.length > 1 ? `连续处理 ${chain.length} 次` : '',
  );
}

/** How much larger the picture has become, as its badge says it. */
export function upscaleFactor({ requestedScale, actualScale, resolution }: UpscaleMetadata): string {
  return requestedScale || (actualScale ? `${rounded(actualScale, 1)}×` : '') || resolution.toUpperCase() || '放大';
}

export function enlargedBy({ provider }: UpscaleMetadata): string {
  return provider === 'local' ? '本地放大' : 'AI放大';
}

function rounded(value: number, digits: number): number {
  return Number(value.toFixed(digits));
}
