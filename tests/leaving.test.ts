/*
 * Checks what is on disk after the application has ended in different ways: by saving on the way
 * out, by closing with a dialog open, and by a shutdown of the computer. The first test starts
 * again on the same data folder to count the photographs; the zoom and the exit state are read
 * straight from the files.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { openFirstProject, photograph, type Studio, startStudio } from './driver';

test('a save on the way out takes along what is still coming; an open dialog does not hold the window', async () => {
  const { studio, folder } = await openFirstProject();
  const sizes = { width: 3000, height: 2000 };
  const names = ['客厅.jpg', '卧室.jpg', '厨房.jpg', '阳台.jpg'];
  const photographs = await Promise.all(names.map((name) => photograph(folder, name, sizes)));
  await studio.dropPictures(photographs);
  // Nothing waits for the import here, so the window is asked to close while the photographs may
  // still be coming.
  await studio.page.click('#win-close');
  await studio.leaveBy('text=保存并退出');

  const later = await startStudio({ userData: studio.userData });
  await later.projectOpen('样板间');
  await later.page.getByText('4 个对象').waitFor();
  // A view is no change that anybody is asked about, and it is kept all the same.
  await later.page.mouse.move(740, 460);
  const before = await zoom(later);
  await later.page.mouse.wheel(0, 100);
  await expect.poll(() => zoom(later)).toBeLessThan(before);
  // This is read after the zoom has changed and before the dialog opens, as the value that the
  // journal must end with.
  const seen = await zoom(later);
  await later.page.click('#btn-welcome');
  await later.page.locator('#welcome-mask').waitFor();
  await later.close();
  const journal = readFileSync(join(folder, '样板间', 'Config', 'canvas.journal.jsonl'), 'utf8');
  // The last scale in the journal is the one that counts. A scale of 0.85 has to match 85 in the
  // status bar, and a journal without any gives NaN and fails.
  const [, scale] = [...journal.matchAll(/"scale":([\d.]+)/g)].at(-1) ?? [];
  expect(Math.round(Number(scale) * 100)).toBe(seen);
});

/** In percent, as the status bar has it. */
async function zoom({ page }: Studio): Promise<number> {
  return Number(/(\d+)%/.exec(await page.locator('#st-zoom').innerText())?.[1]);
}

test('a computer that shuts down ends the application as it should: safe mode is left behind', async () => {
  const studio = await startStudio({ args: ['--safe-mode'] });
  await studio.shutDown();
  // The file is read after the shutdown, so it shows what the ending application left for the next
  // start.
  const health = readFileSync(join(studio.userData, 'virda-studio-dev', 'runtime-health.json'), 'utf8');
  expect(JSON.parse(health)).toMatchObject({ safeRenderMode: true, cleanExit: true, gpuFailureCount: 0 });
});
