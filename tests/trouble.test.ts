/*
 * Brings about failures and checks what the user is told and what stays intact: damaged pictures,
 * a canvas that cannot be read, a second start, and errors in the page. The first two tests begin
 * with the saved project from `villa`. Tests that cause errors on purpose empty the `errors` list
 * once they have checked the outcome.
 */
import { readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { openFirstProject, photograph, type Studio, startStudio } from './driver';
import { runApplication } from './driver/run-application';

/** A project 别墅 with one photograph, saved. */
async function villa(): Promise<{ studio: Studio; clients: string; config: string }> {
  const { studio, folder: clients } = await openFirstProject('别墅');
  await studio.dropPictures([await photograph(clients, '客厅.jpg')]);
  await studio.page.getByText('1 个对象').waitFor();
  await studio.saved();
  return { studio, clients, config: join(clients, '别墅', 'Config') };
}

test('files that are no whole pictures are named, and the others still come', async () => {
  const { studio, clients } = await villa();
  const whole = await photograph(clients, '阳台.jpg');
  const [cut, notes] = [join(clients, '截断.jpg'), join(clients, '说明.txt')];
  // The cut file still begins like a JPEG but breaks off, so its opening bytes alone do not show
  // that it is damaged.
  writeFileSync(cut, readFileSync(whole).subarray(0, 9000));
  writeFileSync(notes, '尺寸见图');

  await studio.dropPictures([cut, notes, whole]);
  for (const message of ['截断.jpg：', '说明.txt：不是图片文件']) await studio.told(message);
  // One object was there before and one comes from the whole photograph; the two refused files add
  // none.
  await studio.page.getByText('2 个对象').waitFor();
  await studio.saved();
});

test('a canvas that cannot be read is left alone until it can be', async () => {
  const { studio, clients, config } = await villa();
  // The application has to be gone before its canvas file is changed from outside.
  await studio.kill();
  const base = join(config, 'canvas.json');
  const [project, away] = [join(clients, '别墅'), join(clients, '别墅-旧')];

  // One that is broken, with no backup yet.
  const sound = readFileSync(base);
  writeFileSync(base, sound.subarray(0, 40));
  const broken = await startStudio({ userData: studio.userData });
  await broken.page.locator('#canvas-failed').waitFor();
  await broken.screenshot('canvas-broken');
  expect(await broken.page.locator('#canvas-failed').textContent()).toContain('画布存档已损坏');
  await broken.page.keyboard.press('Control+s');
  await broken.dropPictures([await photograph(clients, '阳台.jpg')]);
  // Nothing should happen here, so there is no event to wait for. The pause gives a save time to
  // show itself, after the key press and the dropped picture have both given cause for one.
  await broken.page.waitForTimeout(1200);
  expect(readFileSync(base)).toEqual(sound.subarray(0, 40));
  writeFileSync(base, sound);
  await broken.page.click('text=重新载入');
  // The count is 1, so the picture that was dropped on the failed canvas has not been added.
  await broken.page.getByText('1 个对象').waitFor();
  broken.errors.length = 0;
  await broken.kill();

  // One whose folder has gone.
  renameSync(project, away);
  const gone = await startStudio({ userData: studio.userData });
  await gone.page.locator('#canvas-failed').waitFor();
  expect(await gone.page.locator('#canvas-failed').textContent()).toContain('项目文件夹不存在');
  // The folder returns while the window is open, so reloading must suffice without another start.
  renameSync(away, project);
  await gone.page.click('text=重新载入');
  await gone.page.getByText('1 个对象').waitFor();
  gone.errors.length = 0;
});

test('a second start on the same user data shows the window that is there', async () => {
  const studio = await startStudio();
  const second = runApplication({ userData: studio.userData });
  // An end with 0 is a regular one, and the first window must still stand at its agreement.
  await expect(second).rejects.toThrow('ended with 0 before it opened its window');
  expect(await studio.page.locator('#screen-eula').isVisible()).toBe(true);
});

test('what fails in the page stands in the terminal once, with its place in the sources', async () => {
  const { page, log, errors } = await startStudio();
  await page.evaluate(() => {
    // The timeouts let `evaluate` return first, so these errors stay uncaught in the page instead
    // of rejecting the call.
    setTimeout(() => window.VDProviders.urlCandidates('custom', null as never));
    setTimeout(() => new Worker('/lost.js'));
  });
  const said = () => log.join('\n');
  // With the `m` flag, `^` and `$` match at each line of the joined log. The message must be
  // followed directly by a stack line that ends in a source file and line number.
  await expect.poll(said).toMatch(/^\[page\] TypeError: .*\n {4}at .*\(src\/providers\/addresses\.ts:\d+\)$/m);
  await expect.poll(said).toMatch(/^\[page\] \/lost\.js is missing$/m);
  // The browser's own wording of the same error must not appear beside the one above.
  expect(said()).not.toContain('Uncaught');
  errors.length = 0;
});
