/** Longer data URLs are no small thumbnails. */
const LONGEST = 20_000;

/**
 * Thousands of thumbnails of a few hundred bytes come along with a project as data URLs. The browser decodes them beside
 * the page's own work without a worker, which would take ten times as long to hand each of them over. Null for what is
 * no such thumbnail.
 */
export async function decodeInlineThumb(address: string): Promise<ImageBitmap | null> {
  if (address.length > LONGEST || !('ImageDecoder' in window)) return null;
  const [, type = '', text = ''] = /^data:(image\/[a-z]+);base64,(.+)$/.exec(address) ?? [];
  if (!text) return null;
  const decoder = new ImageDecoder({ type, data: Uint8Array.from(atob(text), (sign) => sign.charCodeAt(0)) });
  try {
    const { image } = await decoder.decode();
    return await createImageBitmap(image).finally(() => image.close());
  } catch {
    return null;
  } finally {
    decoder.close();
  }
}
