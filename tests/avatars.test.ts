import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { photograph, startStudio } from './driver';

test('a photograph becomes the avatar and is there after a restart; a file that is none changes nothing', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'clients-'));
  const text = join(folder, '其实是文字.png');
  writeFileSync(text, '你好');
  const studio = await startStudio();
  const { page } = studio;
  const upload = async (path: string) => {
    studio.answerDialogs([path]);
    await studio.openSettings('账号');
    await page.getByRole('button', { name: '上传自定义' }).click();
  };
  await studio.acceptAgreement();
  await studio.register();
  await page.locator('#welcome-mask').waitFor();
  await page.keyboard.press('Escape');

  await upload(await photograph(folder, '我.jpg'));
  await page.getByRole('button', { name: '保存头像' }).click();
  await studio.told('头像已更新');
  await upload(text);
  await studio.told('图片无效');
  const avatar = await page.locator('#tb-avatar-img').getAttribute('src');
  expect(avatar).toMatch(/^data:image\/png/);
  await studio.kill();

  const nextDay = await startStudio({ userData: studio.userData });
  await expect.poll(() => nextDay.page.locator('#tb-avatar-img').getAttribute('src')).toBe(avatar);
});
