/*
 * Takes a new user from the first start to a project with three photographs, ends the application
 * by force and starts it again on the same data folder. What the canvas looked like before the end
 * is compared with what it looks like afterwards, so position and stacking count, not just the
 * number of objects.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { difference, look, photograph, startStudio } from './driver';

test('a photograph put on the canvas on the first day is there after a crash, where it was', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'clients-'));
  const photographs = await Promise.all([
    photograph(folder, '客厅.jpg', { color: '#7a8f6a' }),
    photograph(folder, '卧室.png', { width: 800, height: 1200, color: '#a0603c' }),
    photograph(folder, '平面.webp', { color: '#3c5aa0' }),
  ]);

  const firstDay = await startStudio();
  await firstDay.acceptAgreement();
  await firstDay.register();
  await firstDay.createProject('样板间/三居室140㎡', folder);
  await firstDay.dropPictures(photographs, { x: 400, y: 300 });
  await firstDay.told('已导入 3 张并排开展开');
  await firstDay.page.keyboard.press('Shift+F');
  const stage = { x: 740, y: 460 };
  // Over the last one, which would lie before it if nobody had laid it there.
  await firstDay.drag(stage, { x: stage.x + 260, y: stage.y + 180 });
  await firstDay.page.mouse.click(740, 100);
  // A killed application can write nothing more, so the work has to be on disk before that.
  await firstDay.saved();
  const before = await look(firstDay);
  await firstDay.screenshot('first-day');
  await firstDay.kill();

  const nextDay = await startStudio({ userData: firstDay.userData });
  await nextDay.projectOpen('样板间/三居室140㎡');
  await nextDay.page.getByText('3 个对象').waitFor();
  // The object count can be right before the pictures are drawn, so the comparison is repeated
  // until the difference falls below 24.
  await expect.poll(async () => difference(before, await look(nextDay))).toBeLessThan(24);
  await nextDay.screenshot('next-day');
});
