/*
 * Lets a stubbed model find two pieces of furnishing in a picture, completes them by hand in the
 * editor and exports the list as CSV. The sofa gets a link and is confirmed, the lamp only gets a
 * price, so the two rows show which cells are filled and which stay empty.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { say, send } from '../dev/services/troubles.js';
import { openOffice, photograph } from './driver';

/**
 * The lamp has neither material nor colour, and both must come out as empty cells.
 */
const FOUND = [
  { name: '三人沙发', category: '家具', qty: 1, image: 1, box: [0.1, 0.4, 0.6, 0.8], material: '棉麻', color: '灰绿' },
  { name: '落地灯', category: '灯具', qty: 2, image: 1, box: [0.7, 0.1, 0.8, 0.9] },
];

test('furnishing is found in a rendering, matched to a product, and goes to the client as a table', async () => {
  const { studio, page, services, folder } = await openOffice();
  await studio.setUpEngine();
  await studio.dropPictures([await photograph(folder, '客厅.jpg', { width: 2400, height: 1600 })]);
  await page.getByText('1 个对象').waitFor();
  await page.keyboard.press('Control+a');
  await page.mouse.click(1000, 200, { button: 'right' });
  await page.getByRole('menuitem', { name: '软装提取与选品节点' }).click();

  // The model is asked for other words, too.
  const answer: Parameters<typeof services.next>[0] = (exchange) => {
    // Only the request for the furnishing list gets the prepared answer. Another chat request is
    // answered as usual, and the handler first puts itself back in line, or the list request
    // coming later would miss it.
    if (JSON.stringify(exchange.request.body).includes('软装清单')) {
      return say({ choices: [{ message: { content: JSON.stringify(FOUND) } }] })(exchange);
    }
    services.next(answer, /chat/);
    return send(exchange);
  };
  services.next(answer, /chat/);
  await page.getByRole('button', { name: '识图提取 (1 张)' }).click();
  await page.getByText('已分析 1 张图，新增 2 项').waitFor();

  // This does not wait for the rows, so the message before it has to have appeared. The sofa is
  // first, as in the prepared answer.
  const [sofa, lamp] = await page.locator('.soft-editor article').all();
  await sofa?.getByLabel('商品链接').fill('https://item.taobao.com/item.htm?id=7');
  await lamp?.getByLabel('单价').fill('680.5');
  // The exported row names the product's picture file, so the picture has to be there before the
  // export.
  await sofa?.getByAltText('匹配商品图').waitFor();
  await sofa?.getByTitle('切换确认状态').click();
  const file = join(folder, '客厅软装.csv');
  studio.answerDialogs(file);
  await page.getByRole('button', { name: '导出 CSV' }).click();
  await studio.told(`已导出清单：${file}`);
  // The heading row is skipped.
  const [, first = '', second] = readFileSync(file, 'utf8').split('\n');
  expect(first).toMatch(
    /^"1","三人沙发","家具",.*"棉麻","灰绿","已确认","https:\/\/item\.taobao\.com.*","content-.*\.jpg"$/,
  );
  expect(second).toBe('"2","落地灯","灯具","","2","680.5","","","已识别","",""');
  await page.getByRole('button', { name: '保存', exact: true }).click();
  await studio.saved();
});
