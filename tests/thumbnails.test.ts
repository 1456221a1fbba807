/*
 * Shows that a project opened again draws its pictures from the thumbnails on disk. The first run
 * fills the cache and is closed, then the original is emptied of its picture, so a second run on
 * the same user data can only get the colour from the cache.
 */
import { readdirSync, statSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { openFirstProject, photograph, type Studio, startStudio } from './driver';

/** The colour in the middle of the canvas. */
async function colour({ page }: Studio): Promise<number[]> {
  const picture = sharp(await page.locator('#canvas-mount').screenshot());
  const { width, height } = await picture.metadata();
  // A patch of 40×40 around the middle is shrunk to one pixel, which evens out small differences.
  // For 1000×800 it starts at 480, 380.
  const middle = { left: Math.round(width / 2) - 20, top: Math.round(height / 2) - 20, width: 40, height: 40 };
  return [...(await picture.extract(middle).resize(1, 1).removeAlpha().raw().toBuffer())];
}

test('a project that comes back shows its pictures without reading them', async () => {
  const { studio, folder } = await openFirstProject();
  await studio.dropPictures([await photograph(folder, '客厅.jpg', { color: '#c03020' })]);
  await studio.page.getByText('1 个对象').waitFor();
  await studio.page.keyboard.press('Shift+F');
  await expect.poll(() => readdirSync(join(folder, '样板间', 'cache', 'thumbs')).length).toBe(6);
  // The photograph's red is 192, so 150 leaves room for compression and scaling.
  await expect.poll(async () => (await colour(studio))[0]).toBeGreaterThan(150);
  await studio.saved();
  await studio.close();

  const [name = ''] = readdirSync(join(folder, '样板间', 'Content'));
  const original = join(folder, '样板间', 'Content', name);
  const { size, mtime } = statSync(original);
  writeFileSync(original, Buffer.alloc(size));
  // Size and time stay as they were, so neither of them gives away that the contents have changed.
  utimesSync(original, mtime, mtime);
  const nextDay = await startStudio({ userData: studio.userData });
  await nextDay.projectOpen('样板间');
  await expect.poll(async () => (await colour(nextDay))[0]).toBeGreaterThan(150);
});
