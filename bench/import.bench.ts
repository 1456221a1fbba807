/** Importing a visit's photographs until they are saved, against copying them and making the same thumbnails. */
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { copyFile } from 'node:fs/promises';
import { cpus, tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { removeUserData } from '../tests/driver/run-application';
import { openStudio } from '../tests/driver/studio';
import { printRatio } from './figures';
import { newUser } from './new-user';

/**
 * Makes 40 photographs once and imports them in five rounds, each into a project of its own, so
 * that the count on the screen starts from nothing and 40 means that all have come. In each round
 * copyBare does the plain work on the same files: it copies them, shrinks them and writes three
 * thumbnails of each. visit and folder hold all that is made here, and both are removed at the
 * end.
 */
const PHOTOGRAPHS = 40;
const SIZE = { width: 6000, height: 4000 };
const ROUNDS = 5;

const visit = mkdtempSync(join(tmpdir(), 'visit-'));
const photographs = await takePhotographs();
const projects = Array.from({ length: ROUNDS }, (_, round) => `round ${round}`);
const { userData, folder } = await newUser(...projects);
const studio = await openStudio({ userData });

const ours: number[] = [];
const bare: number[] = [];
for (const [round, project] of projects.entries()) {
  await studio.switchTo(project);
  // Each goes first as often as the other: the machine is not the same for both.
  if (round % 2) bare.push(await timed(copyBare));
  studio.answerDialogs(photographs);
  ours.push(
    await timed(async () => {
      await studio.importPictures();
      await studio.page.getByText(`${PHOTOGRAPHS} 个对象`).waitFor();
      // Asked for only after the count has reached 40, so that it covers the whole import.
      await studio.saved();
    }),
  );
  if (round % 2 === 0) bare.push(await timed(copyBare));
}
await studio.kill();
await removeUserData(userData);
for (const path of [visit, folder]) rmSync(path, { recursive: true });
printRatio(`an import of ${PHOTOGRAPHS} photographs of 24 megapixels until saved`, ours, bare, 'at most 2');

async function timed(run: () => Promise<void>): Promise<number> {
  const start = performance.now();
  await run();
  return performance.now() - start;
}

async function copyBare(): Promise<void> {
  const copies = mkdtempSync(join(folder, 'bare-'));
  await Promise.all(
    photographs.map(async (photograph, place) => {
      const copy = join(copies, `${place}.jpg`);
      await copyFile(photograph, copy);
      // The 24 megapixels are decoded only once: 6000 × 4000 becomes 1024 × 683, and all three
      // thumbnails are made from that.
      const largest = await sharp(copy).autoOrient().resize(1024, 1024, { fit: 'inside' }).toBuffer();
      for (const edge of [1024, 256, 32]) {
        const thumb = sharp(largest).resize(edge, edge, { fit: 'inside' });
        await thumb.webp({ quality: 82, effort: 2 }).toFile(join(copies, `${place}-${edge}.webp`));
      }
    }),
  );
  rmSync(copies, { recursive: true });
}

/** Photographs with some grain, each in a colour of its own. */
async function takePhotographs(): Promise<string[]> {
  mkdirSync(visit, { recursive: true });
  const noise = { type: 'gaussian', mean: 128, sigma: 14 } as const;
  // One block of 6000 × 4000 × 3 bytes, 72 MB, is made once and serves as the source of every
  // photograph.
  const grain = await sharp({ create: { ...SIZE, channels: 3, background: '#888', noise } })
    .raw()
    .toBuffer();
  const left = Array.from({ length: PHOTOGRAPHS }, (_, place) => place);
  const take = async () => {
    // The workers share the list without a lock, since nothing else runs between pop and the
    // check. Place 0 is a valid number, so only undefined tells that the list is empty.
    for (let place = left.pop(); place !== undefined; place = left.pop()) {
      await sharp(grain, { raw: { ...SIZE, channels: 3 } })
        .tint(`hsl(${place * 9}, 40%, 50%)`)
        .jpeg({ quality: 90 })
        .toFile(join(visit, `IMG_${place}.jpg`));
    }
  };
  await Promise.all(cpus().map(take));
  // Named anew in order, as the workers may finish in any order.
  return Array.from({ length: PHOTOGRAPHS }, (_, place) => join(visit, `IMG_${place}.jpg`));
}
