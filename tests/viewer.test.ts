/*
 * Opens two large photographs in the viewer, moves from one to the other and compares them. The
 * natural size of the images shown tells which photograph it is and that it appears in full
 * resolution.
 */
import { expect, test } from 'vitest';
import { openFirstProject, photograph } from './driver';

test('photographs of 24 megapixels are seen whole, upright and one after the other, and two of them are compared', async () => {
  const { studio, page, folder } = await openFirstProject();
  const photographs = [
    await photograph(folder, '客厅.jpg', { width: 6000, height: 4000, orientation: 6 }),
    await photograph(folder, '主卧.jpg', { width: 6000, height: 4000, color: '#8a6f5a' }),
  ];
  for (const [place, path] of photographs.entries()) {
    await studio.dropPictures([path]);
    // Waiting after each drop keeps the order of the two fixed.
    await page.getByText(`${place + 1} 个对象`).waitFor();
  }

  const originals = () =>
    page
      .locator('.lightbox-frame img')
      .evaluateAll((images: HTMLImageElement[]) =>
        images.map((image) => `${image.naturalWidth}×${image.naturalHeight}`),
      );
  await page.locator('#canvas-mount').dblclick();
  await expect.poll(originals).toEqual(['6000×4000']);
  await page.keyboard.press('ArrowRight');
  await expect.poll(originals).toEqual(['4000×6000']);

  await page.locator('.lightbox-thumb:not(.current)').click({ modifiers: ['Control'] });
  await page.getByText('在画面中对比').click();
  await page.getByText('退出对比').waitFor();
  expect(await originals()).toEqual(['4000×6000', '6000×4000']);

  await page.keyboard.press('Escape');
  await page.keyboard.press('Escape');
  // After both presses the viewer must have left the page, not merely be hidden.
  await page.locator('#lightbox').waitFor({ state: 'detached' });
});
