import { join } from 'node:path';
import sharp from 'sharp';

const PATCH = 400;

/** Writes a picture file that looks like no other of another colour, and answers its path. */
export async function photograph(
  folder: string,
  name: string,
  { width = 1200, height = 800, color = '#7a8f6a', orientation = 1 } = {},
): Promise<string> {
  const path = join(folder, name);
  // Noise takes long to make: one patch of it covers the whole picture.
  const noise = { type: 'gaussian', mean: 128, sigma: 12 } as const;
  const grain = await sharp({ create: { width: PATCH, height: PATCH, channels: 3, background: color, noise } })
    .png()
    .toBuffer();
  await sharp({ create: { width, height, channels: 3, background: color } })
    .composite([{ input: grain, tile: true, blend: 'soft-light' }])
    // The camera's note of how it was held.
    .withMetadata({ orientation })
    .toFile(path);
  return path;
}
