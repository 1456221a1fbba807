/*
 * Finds two pictures through the search of the node list and takes them out in three ways: one as
 * a chosen file, both into a folder of the project, and one through the clipboard back onto the
 * canvas. The files dropped at the start serve as the measure for the first export.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { openFirstProject, photograph } from './driver';

test('the pictures of a project are found in the list, and leave it as files and through the clipboard', async () => {
  const { studio, page, folder } = await openFirstProject();
  const [living, bedroom] = [await photograph(folder, '客厅.jpg'), await photograph(folder, '卧室.webp')];
  await studio.dropPictures([living, bedroom]);
  await page.getByText('2 个对象').waitFor();

  await page.keyboard.press('Control+k');
  await page.keyboard.type('图片');
  await page.getByText('2/2').waitFor();
  // The rows may stand before their pictures do, so the count is polled.
  await expect.poll(() => page.locator('#node-list img').count()).toBe(2);
  await page.locator('#node-list .list-node').first().click();
  await page.locator('#node-list .selected').waitFor();

  const saved = join(folder, '给客户.jpg');
  studio.answerDialogs(saved);
  await page.locator('#node-list [title="下载图片"]').first().click();
  await studio.told(`图片已导出：${saved}`);
  expect(readFileSync(saved).equals(readFileSync(living))).toBe(true);

  await page.click('text=导出图片');
  await studio.told('已导出 2 张到「导出图片」');
  // Sorting goes by character code, which puts 卧 before 客 whatever order the folder gives.
  expect(readdirSync(join(folder, '样板间', '导出图片')).sort()).toEqual(['卧室.webp', '客厅.jpg']);

  const dataURL = `data:image/webp;base64,${readFileSync(bedroom).toString('base64')}`;
  const answers = await page.evaluate(async (picture) => {
    const written = await window.desktop.request('clipboard:writeImage', picture);
    // With the focus still in a text field, the paste could go there instead of adding a third
    // object to the canvas.
    (document.activeElement as HTMLElement).blur();
    return [written, await window.desktop.request('clipboard:paste')];
  }, dataURL);
  expect(answers).toMatchObject([{ answer: { ok: true } }, { answer: true }]);
  await page.getByText('3 个对象').waitFor();
});
