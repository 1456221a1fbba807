import { createHash } from 'node:crypto';
import { mkdirSync, writeFileSync } from 'node:fs';
import { cpus } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { thumbCacheInfo } from '../src/storage/main/thumbnails/thumbnail-files';
import { storeThumbnail } from '../src/storage/main/thumbnails/write-thumbnail';
import { pictures } from './pictures';

const SIZE = { width: 1536, height: 1024 };

/** Puts a canvas into a project, each of its pictures a file of its own with its thumbnails, as after a day's work. */
export async function storePictures(project: string, count: number, scale: number): Promise<void> {
  const nameOf = (place: number) => `content-${place}.jpg`;
  const canvas = pictures(count, nameOf);
  writeFileSync(join(project, 'Config', 'canvas.json'), JSON.stringify({ ...canvas, stage: { x: 20, y: 20, scale } }));
  mkdirSync(join(project, 'Content'), { recursive: true });
  const places = Array.from({ length: count }, (_, place) => place);
  const storeSome = async () => {
    for (let place = places.pop(); place !== undefined; place = places.pop()) {
      await storePicture(project, nameOf(place));
    }
  };
  await Promise.all(cpus().map(storeSome));
}

async function storePicture(project: string, name: string): Promise<void> {
  // A few blurred spots of colour: no two pictures are alike, and each is as easy to decode as a photograph.
  const spots = createHash('sha512').update(name).digest();
  const picture = await sharp(spots.subarray(0, 48), { raw: { width: 4, height: 4, channels: 3 } })
    .resize({ ...SIZE, kernel: 'cubic', fit: 'fill' })
    .jpeg({ quality: 85 })
    .toBuffer();
  writeFileSync(join(project, 'Content', name), picture);
  for (const tier of [32, 256, 1024] as const) {
    const place = await thumbCacheInfo(project, name, tier);
    if (!place) throw new Error(`no place for the thumbnail of ${name}`);
    const bytes = await sharp(picture).resize(tier).jpeg().toBuffer();
    await storeThumbnail(place.base, tier, { bytes, format: 'jpg' }, { source: name, ...SIZE });
  }
}
