import { expect, test } from 'vitest';
import { openFirstProject, photograph } from './driver';

test('pictures come in through the tool rail and stand in its drawer, and the theme chosen there stays', async () => {
  const { studio, page, folder } = await openFirstProject();

  studio.answerDialogs([await photograph(folder, '客厅.jpg')]);
  await studio.pressRail('导入图片');
  await studio.told('图片已导入');
  await studio.pressRail('资产库');
  await page.locator('#side-left').getByText('客厅', { exact: true }).waitFor();
  await page.keyboard.press('Escape');
  await studio.pressRail('切换到浅色主题');
  await studio.saved();

  await page.reload();
  await studio.projectOpen('样板间');
  expect(await page.locator('html').getAttribute('data-theme')).toBe('light');
});
