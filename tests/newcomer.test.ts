import { expect, test } from 'vitest';
import { openOffice, photograph } from './driver';

test('a newcomer reads the guide, and is led to a first rendering that is bought once', async () => {
  const { studio, services, folder } = await openOffice({ isNewcomer: true });
  const { page } = studio;
  await page.getByRole('button', { name: '退出引导' }).click();
  await page.getByRole('button', { name: '打开新手使用说明书' }).click();
  await page.getByText('32 个对象', { exact: true }).waitFor();
  await studio.told('新手使用说明书已就绪，往下滚动逐板块阅读');
  await studio.switchTo('样板间');

  await studio.chooseFromUserMenu('快速上手');
  const card = page.locator('#vd-quickstart');
  const press = (name: string) => card.getByRole('button', { name }).click();
  await press('去导入图片');
  studio.answerDialogs([await photograph(folder, '客厅.jpg', { width: 1500, height: 1000 })]);
  await press('打开图片导入');
  await press('创建生成节点');
  await studio.setUpEngine();
  await press('设置好了');
  await press('继续生成');
  await press('开始生成');
  await press('开始生成').catch(() => {});
  await press('完成第一次出图');
  await press('开始使用');
  await page.getByText('3 个对象', { exact: true }).waitFor();
  expect(services.requests.filter(({ method }) => method === 'POST')).toHaveLength(1);
});
