/*
 * Makes two new pictures from two photographs with one press of a recipe, and checks the result on
 * the canvas, in the project folder, in the requests and in the history. The selection of both
 * photographs comes before the recipe drawer, whose button counts them.
 */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { openOffice, photograph } from './driver';

test('two photographs are made anew by one recipe, with the drawer beside them', async () => {
  const { studio, services, folder, project } = await openOffice();
  const { page } = studio;
  await studio.dropPictures([
    await photograph(folder, '客厅.jpg'),
    await photograph(folder, '卧室.jpg', { color: '#a0522d' }),
  ]);
  await page.getByText('2 个对象').waitFor();
  await studio.setUpEngine();
  await page.keyboard.press('Control+a');
  await studio.pressRail('配方生成');

  const style = page.getByLabel('风格基底');
  await style.click();
  await page.keyboard.press('Escape');
  // Escape must shut the list itself. The choice is then made by keyboard alone, which needs the
  // list closed at the start.
  expect(await style.evaluate((list) => list.matches(':open'))).toBe(false);
  await style.focus();
  await page.keyboard.press('Enter');
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');
  expect(await style.inputValue()).toBe('modern');

  await page.getByRole('button', { name: '×1' }).click();
  // The second press counts for four seconds only: as quick as a hand that reads, also on a busy machine.
  const question = await page.getByRole('button', { name: '生成渲染 ×2' }).evaluate(async (button: HTMLElement) => {
    // The question is read between the two presses, because the second one starts the work and may
    // change the text.
    button.click();
    const { textContent } = button;
    await new Promise((read) => setTimeout(read, 600));
    button.click();
    return textContent;
  });
  expect(question).toContain('再点一次确认生成 2 张');
  await studio.told('全部 2 张图生成完毕');
  await page.getByText('4 个对象').waitFor();
  // Two photographs and two made pictures; more files would mean that something was stored twice.
  expect(readdirSync(join(project, 'Content')).filter((name) => /\.(png|jpg)$/.test(name)).length).toBe(4);
  const asked = services.requests.filter(({ method, path }) => method === 'POST' && path.includes('edits'));
  expect(asked.length).toBe(2);

  await studio.pressRail('资产库');
  await page.getByText('生成历史').click();
  expect(await page.locator('#list-history li').count()).toBe(2);
});
