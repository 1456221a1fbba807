import type { ImageServiceRequests } from '../../../contract/image-services';

type Size = { width: number; height: number };

const SHORT_EDGES: Record<string, number> = { '1k': 1024, '2k': 2048, '4k': 4096 };

/** How large the enlarged picture is to be. Fails for a picture that cannot be measured. */
export async function outputSize({
  imageDataURL,
  resolution = '',
  targetShortEdge,
}: ImageServiceRequests['topaz302:upscale']['payload']): Promise<Size> {
  const { width, height } = await measure(imageDataURL);
  const scale = (targetShortEdge || (SHORT_EDGES[resolution] ?? 2048)) / Math.min(width, height);
  return { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) };
}

/** As the picture is shown: cameras note in a photograph how they were held. */
async function measure(dataURL: string): Promise<Size> {
  // Loaded when first needed: starting the application must not pay for it.
  const { default: sharp } = await import('sharp');
  try {
    const { autoOrient } = await sharp(Buffer.from(dataURL.slice(dataURL.indexOf(',') + 1), 'base64')).metadata();
    return autoOrient;
  } catch {
    throw new Error('无法读取图片尺寸，图片可能已损坏，没有提交放大');
  }
}
