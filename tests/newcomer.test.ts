/*
 * Leads a freshly registered account through the guide and then through the quick start card, with
 * the local services answering in place of the net. The card is walked in order, from importing a
 * photograph to the first picture, and each press needs the step that the press before it opened.
 * Three tries at generating follow: without a key, with a refused key, and with one that works.
 * The count of POST requests at the end covers the whole way.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { refuse, startServices } from '../dev/services/index.js';
import { photograph, startStudio } from './driver';

test('a newcomer reads the guide, and is led to a first rendering: without a key, past a wrong one, and bought once', async () => {
  const services = await startServices();
  onTestFinished(() => services.stop());
  const studio = await startStudio({ web: services.address });
  const { page } = studio;
  await studio.acceptAgreement();
  await studio.register({ isNewcomer: true });
  await page.locator('#welcome-mask').waitFor();
  await page.keyboard.press('Escape');
  await studio.chooseFromUserMenu('快速上手');
  await studio.told('快速上手从你自己的项目开始：新建一个，或打开已有的');
  await page.getByRole('button', { name: '打开新手使用说明书' }).click();
  await page.getByText('32 个对象', { exact: true }).waitFor();
  await studio.told('新手使用说明书已就绪，按住空格往上拖动，逐板块阅读');

  // The guide itself is no place for it.
  await studio.chooseFromUserMenu('快速上手');
  const folder = mkdtempSync(join(tmpdir(), 'clients-'));
  await studio.createProject('样板间', folder);
  const card = page.locator('#vd-quickstart');
  const press = (name: string) => card.getByRole('button', { name }).click();
  await press('去导入图片');
  studio.answerDialogs([await photograph(folder, '客厅.jpg', { width: 1500, height: 1000 })]);
  await press('打开图片导入');
  await press('创建生成节点');
  await press('设置好了');
  // Going back two steps and forward one returns to a step already done, whose button must work a
  // second time.
  await press('上一步');
  await press('上一步');
  await press('下一步');
  await press('设置好了');
  await press('继续生成');
  await press('开始生成');

  await page.getByRole('button', { name: '去填写' }).click();
  await page.fill('#eng-key', 'any');
  await page.getByRole('button', { name: '保存', exact: true }).click();
  await studio.told('密钥已填好：点设置以外的地方，回到画布继续');
  await page.keyboard.press('Escape');

  // Waits for a request whose path matches `images`, so the saved key is accepted as text and
  // refused only once it is used.
  services.next(refuse(401), /images/);
  await press('开始生成');
  await card.getByText('这张没有生成，原因写在卡片上。').waitFor();
  await card.getByRole('button', { name: '开始生成' }).dblclick();
  await press('完成第一次出图');
  await press('开始使用');
  await page.getByText('3 个对象', { exact: true }).waitFor();
  // One order was refused and one succeeded. The try without a key sent none, and the double press
  // did not buy a second picture.
  expect(services.requests.filter(({ method }) => method === 'POST')).toHaveLength(2);
});
