/*
 * Runs the application twice on the same user data. The first run checks the default settings,
 * chooses others and changes the avatar, then records how the page looks. The second run must have
 * the same look and list the same settings, so both the page and its settings view are checked
 * after a restart.
 */
import { expect, test } from 'vitest';
import { startStudio } from './driver';

test('what is chosen in the settings shows at once and after a restart', async () => {
  const first = await startStudio();
  await first.acceptAgreement();
  await first.register();
  await first.page.locator('#welcome-mask').waitFor();
  await first.page.keyboard.press('Escape');

  await first.openSettings('界面');
  expect(await first.chosenSettings()).toEqual({
    主题: '深色',
    启动音效: '开启',
    血缘线样式: '贝塞尔',
    画布工具栏: '左',
    画布网格: '点阵',
  });
  // 画布网格 is chosen as 点阵, which it already is, so choosing the current value must leave it
  // unchanged.
  const chosen = { 主题: '浅色', 启动音效: '关闭', 血缘线样式: '直线', 画布工具栏: '下', 画布网格: '点阵' };
  for (const [name, value] of Object.entries(chosen)) await first.chooseSetting(name, value);
  expect(await first.chosenSettings()).toEqual(chosen);
  await first.openSettings('账号');
  await first.page.getByRole('button', { name: '使用丸子头长辈头像' }).click();
  await first.told('已更换为丸子头长辈头像');
  const look = async ({ page }: typeof first) => ({
    theme: await page.locator('html').getAttribute('data-theme'),
    rail: await page.locator('#vd-rail').getAttribute('data-pos'),
    picture: await page.locator('#tb-avatar-img').getAttribute('src'),
  });
  const before = await look(first);
  expect(before).toMatchObject({ theme: 'light', rail: 'bottom' });
  await first.close();

  const second = await startStudio({ userData: first.userData });
  await second.enterApp();
  // Polling gives the theme, rail and picture time to settle after the application was entered.
  await expect.poll(() => look(second)).toEqual(before);
  await second.page.locator('#welcome-mask').waitFor();
  await second.page.keyboard.press('Escape');
  await second.openSettings('界面');
  expect(await second.chosenSettings()).toEqual(chosen);
});
