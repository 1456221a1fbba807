/*
 * Imports twelve photographs while the view is being zoomed, then copies, deletes, moves and
 * duplicates them and takes it all back. The look of the canvas right after the import is the
 * measure: it has to return after the undo steps and again after a change of project.
 */
import { expect, test } from 'vitest';
import { difference, look, nodeOnScreen, openFirstProject, photograph, type Studio } from './driver';

/**
 * The exact match keeps the message "已框选 12 个对象" from passing for the count of 12.
 */
const objects = ({ page }: Studio, count: number) => page.getByText(`${count} 个对象`, { exact: true }).waitFor();

test('what a designer does with new photographs, from the first moment on, can be taken back', async () => {
  const { studio, page, folder } = await openFirstProject('公寓');
  const photographs = await Promise.all(
    Array.from({ length: 12 }, (_, place) =>
      photograph(folder, `IMG_${place + 1}.jpg`, {
        color: `hsl(${place * 30}, 40%, 55%)`,
        orientation: place % 3 === 1 ? 6 : 1,
      }),
    ),
  );
  await studio.createProject('别墅', folder);

  await studio.dropPictures(photographs, { x: 700, y: 100 });
  // They are still coming.
  await page.mouse.move(700, 100);
  for (let step = 0; step < 10; step += 1) await page.mouse.wheel(0, 100);
  await studio.told('已导入 12 张并排开展开');
  await objects(studio, 12);
  const before = await look(studio);
  await studio.screenshot('first-minutes');

  const [corner, opposite] = [
    { x: 200, y: 60 },
    { x: 1300, y: 800 },
  ];
  await studio.drag(corner, opposite);
  await studio.told('已框选 12 个对象');
  const { x, y } = await nodeOnScreen(page);
  await page.keyboard.down('Alt');
  await studio.drag({ x, y }, { x: x + 200, y: y + 40 });
  await page.keyboard.up('Alt');
  await objects(studio, 24);
  await page.keyboard.press('Delete');
  await objects(studio, 12);
  await page.keyboard.press('Control+a');
  // Only the copies were dragged away and deleted, so the point found earlier still lies on an
  // original.
  await studio.drag({ x, y }, { x: x - 100, y: y + 200 });
  await page.keyboard.press('Control+d');
  await objects(studio, 24);
  // Backwards through the steps: the duplicates go (12), the move is undone and changes no count
  // (12), the deleted copies return (24), and the copies made with Alt go (12).
  for (const count of [12, 12, 24, 12]) {
    await page.keyboard.press('Control+z');
    await objects(studio, count);
  }
  await page.mouse.click(corner.x, corner.y);
  await expect.poll(async () => difference(before, await look(studio))).toBeLessThan(24);

  await studio.switchTo('公寓');
  await studio.switchTo('别墅');
  await expect.poll(async () => difference(before, await look(studio))).toBeLessThan(24);
});
