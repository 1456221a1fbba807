/*
 * Follows one large photograph from the file system to the canvas and out again. The canvas must
 * get by with small stored versions, while the export gives back the file that was dropped.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { openFirstProject, photograph } from './driver';

test('a photograph of 24 megapixels, held upright, is small on the canvas and whole when it leaves', async () => {
  const { studio, page, folder } = await openFirstProject();
  // Orientation 6 means a quarter turn: the pixels are stored as 6000 by 4000, and the picture is
  // seen as 4000 by 6000.
  const upright = await photograph(folder, '客厅.jpg', { width: 6000, height: 4000, orientation: 6 });
  await studio.dropPictures([upright]);
  await page.getByText('1 个对象').waitFor();

  const thumbs = join(folder, '样板间', 'cache', 'thumbs');
  const stored = () => readdirSync(thumbs).filter((name) => name.endsWith('.webp'));
  await expect.poll(stored).toHaveLength(3);
  const sizes = await Promise.all(stored().map((name) => sharp(readFileSync(join(thumbs, name))).metadata()));
  // The longer side is 1024, 256 or 32, and the other is two thirds of it, rounded: 682.67 becomes
  // 683. Sizes lying on their side would mean that the turn was lost.
  expect(sizes.map(({ width, height }) => `${width}×${height}`).sort()).toEqual(['171×256', '21×32', '683×1024']);
  const canvas = await page.evaluateHandle(() => window.VDCanvas);
  expect(await canvas.evaluate((object) => object.getRuntimeStats()?.images)).toMatchObject({
    fullCount: 0,
    worker: true,
  });

  await page.keyboard.press('Control+k');
  await page.locator('#node-list .list-node').click();
  const taken = await canvas.evaluate((object) => object.getMediaOutputDataURL(object.selectedMediaId() ?? '', 300));
  expect(await sharp(Buffer.from(taken.split(',')[1] ?? '', 'base64')).metadata()).toMatchObject({
    width: 200,
    height: 300,
  });

  const saved = join(folder, '给客户.jpg');
  studio.answerDialogs(saved);
  await page.locator('#node-list [title="下载图片"]').click();
  await studio.told(`图片已导出：${saved}`);
  // Equal bytes prove that nothing was encoded anew on the way.
  expect(readFileSync(saved).equals(readFileSync(upright))).toBe(true);
});
