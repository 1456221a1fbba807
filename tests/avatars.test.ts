import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { photograph, startStudio } from './driver';

test('an official portrait, then a photograph of one’s own, is there after a restart; no other file takes its place', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'clients-'));
  const text = join(folder, '其实是文字.png');
  writeFileSync(text, '你好');
  const studio = await startStudio();
  const { page } = studio;
  const shown = () => page.locator('#tb-avatar-img').getAttribute('src');
  await studio.acceptAgreement();
  await studio.register();
  await studio.createProject('样板间', folder);

  await studio.chooseFromUserMenu('更换头像');
  await page.getByLabel('使用络腮胡男性头像').click();
  await page.getByText('已更换为络腮胡男性头像').waitFor();
  expect(await shown()).toMatch(/^data:image\/svg/);

  studio.answerDialogs([await photograph(folder, '我.jpg', { width: 4000, height: 6000 })]);
  await page.getByText('上传自定义').click();
  await page.getByText('保存头像').click();
  await page.getByText('头像已更新').waitFor();
  const own = await shown();
  expect(own).toMatch(/^data:image\/png/);

  await studio.chooseFromUserMenu('更换头像');
  studio.answerDialogs([text]);
  await page.getByText('上传自定义').click();
  await page.getByText('图片无效').waitFor();
  await studio.kill();

  const nextDay = await startStudio({ userData: studio.userData });
  await nextDay.projectOpen('样板间');
  await expect.poll(() => nextDay.page.locator('#tb-avatar-img').getAttribute('src')).toBe(own);
});
