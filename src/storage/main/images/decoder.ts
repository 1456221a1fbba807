import type { ImageSize } from '../../../contract/image-header';

export interface Miniature extends ImageSize {
  png: Buffer;
}

/** The size of a picture that decodes to its end; null for one that does not. */
export async function decodedSize(bytes: Buffer): Promise<ImageSize | null> {
  try {
    const picture = (await decoder())(bytes, { failOn: 'truncated' });
    const { width, height } = await picture.metadata();
    // Reading the header alone would not notice a missing end.
    await picture.resize(16).raw().toBuffer();
    return { w: width, h: height };
  } catch {
    return null;
  }
}

/** The size of a picture's file, upright, from its header alone; null for a file that is none. */
export async function headerSize(path: string): Promise<{ width: number; height: number } | null> {
  try {
    return (await (await decoder())(path).metadata()).autoOrient;
  } catch {
    return null;
  }
}

/** The picture upright at a given width, with the full size; null when it cannot be decoded. */
export async function miniature(bytes: Buffer, width: number): Promise<Miniature | null> {
  try {
    const picture = (await decoder())(bytes).autoOrient();
    const { autoOrient } = await picture.metadata();
    return { png: await picture.resize({ width }).png().toBuffer(), w: autoOrient.width, h: autoOrient.height };
  } catch {
    return null;
  }
}

/** The picture upright as PNG; null when it cannot be decoded. */
export async function uprightPNG(bytes: Buffer): Promise<Buffer | null> {
  try {
    return await (await decoder())(bytes).autoOrient().png().toBuffer();
  } catch {
    return null;
  }
}

/** Loaded when first needed: starting the application must not pay for it. */
async function decoder() {
  const { default: sharp } = await import('sharp');
  // It would keep the latest files open, and Windows would not let their owner move them.
  sharp.cache(false);
  return sharp;
}
