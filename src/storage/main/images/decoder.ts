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

/** Loaded when first needed: starting the application must not pay for it. */
async function decoder() {
  return (await import('sharp')).default;
}
