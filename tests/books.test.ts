import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { findChromium } from '../dev/chromium.js';
import { openFirstProject, photograph } from './driver';

test('photographs become a book that the client gets as PDF and as a web page', async () => {
  const { studio, page, folder } = await openFirstProject('王宅');
  const sizes = [
    { width: 900, height: 600 },
    { width: 600, height: 900 },
    { width: 960, height: 540 },
  ];
  const rooms = ['客厅', '主卧', '书房'];
  const paths = rooms.map((room, place) => photograph(folder, `${room}.jpg`, sizes[place]));
  await studio.dropPictures(await Promise.all(paths));
  await page.getByText('3 个对象').waitFor();
  await page.keyboard.press('Control+a');
  await page.mouse.click(1000, 150, { button: 'right' });
  await page.getByRole('menuitem', { name: '版式输出节点' }).click();

  await page.getByLabel('标题', { exact: true }).fill('王宅一期');
  await page.getByLabel('设计概念').fill('光从湖面折入。');
  const [pdf, web] = [join(folder, '王宅.pdf'), join(folder, '王宅.html')];
  studio.answerDialogs(pdf, web);
  await page.getByRole('button', { name: '导出整套 PDF' }).click();
  await studio.told(`已导出方案册 PDF：${pdf}`);
  await page.getByRole('button', { name: '导出网页版' }).click();
  await studio.told(`已导出网页版方案：${web}`);
  await page.getByRole('button', { name: '保存', exact: true }).click();
  await studio.told('版式输出已更新');
  expect(readFileSync(pdf, 'latin1').match(/\/Type \/Page /g)).toHaveLength(2);

  const browser = await chromium.launch({ executablePath: findChromium() });
  onTestFinished(() => browser.close());
  const client = await browser.newPage();
  const asked: string[] = [];
  client.on('request', (request) => asked.push(request.url()));
  await client.goto(`file://${encodeURI(web)}`);
  expect(await client.getByRole('heading', { level: 1 }).textContent()).toBe('王宅一期');
  const shapes = await client
    .locator('figure img')
    .evaluateAll((images) => images.map((image) => (image as HTMLImageElement).naturalWidth));
  expect(shapes).toEqual([900, 600, 960]);
  // Nothing but the file itself.
  expect(asked.filter((address) => !address.startsWith('data:'))).toHaveLength(1);
});
