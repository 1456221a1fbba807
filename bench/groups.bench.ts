/** Expanding a group of many pictures, against opening a project of as many. */
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { removeUserData } from '../tests/driver/run-application';
import { openStudio } from '../tests/driver/studio';
import { printRatio } from './figures';
import { newUser } from './new-user';
import { storePictures } from './stored-pictures';

/**
 * Loads the same project nine times, and each time groups all its pictures and times how long it
 * takes to expand that group again. Every round has to start with the empty project open and 200
 * loose pictures saved in the other, so it ends by undoing both steps, saving and switching away.
 */
const PICTURES = 200;
const ROUNDS = 9;

const { userData, folder } = await newUser('group', 'empty');
await storePictures(join(folder, 'group'), PICTURES, 0.05);
const studio = await openStudio({ userData });
const { page } = studio;
await studio.projectOpen('empty');

const loading: number[] = [];
const expanding: number[] = [];
for (let round = 0; round < ROUNDS; round++) {
  await studio.switchTo('group');
  // The path is read while the project is the current one, and used after switching away from it.
  const path = await page.evaluate(() => window.VDProjectState.getCurrent()?.path ?? '');
  await studio.switchTo('empty');
  // From the disk, as when it is opened.
  await page.evaluate((opened) => window.VDCanvas.forgetProject(opened), path);
  await studio.switchTo('group');
  await page.getByText(`${PICTURES} 个对象`).waitFor();
  // Entries pile up over the rounds, so the last one is this round's.
  loading.push(await page.evaluate(() => performance.getEntriesByName('project-load').at(-1)?.duration ?? Number.NaN));
  await page.waitForTimeout(700);
  await page.keyboard.press('Control+a');
  await page.keyboard.press('q');
  // Without exact, a text such as 11 个对象 would match too.
  await page.getByText('1 个对象', { exact: true }).waitFor();
  await page.waitForTimeout(700);
  const time = await page.evaluate(async (count) => {
    const field = document.getElementById('st-count');
    if (!field) throw new Error('nothing tells how many objects there are');
    // The first frame is no part of it, as little as of loading: a timer would run before or after it, as chance has it.
    const expanded = new Promise<number>((resolve) => {
      const follow = () => field.textContent === String(count) && resolve(performance.now());
      // Set up before the key is sent, so that even a change made at once is seen. Setting
      // textContent replaces the field's text node, which counts as a change of its children.
      new MutationObserver(follow).observe(field, { childList: true });
    });
    const start = performance.now();
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'q', bubbles: true, cancelable: true }));
    return (await expanded) - start;
  }, PICTURES);
  expanding.push(time);
  // One step back for the expanding, and one for the grouping.
  await page.keyboard.press('Control+z');
  await page.keyboard.press('Control+z');
  await studio.saved();
  await studio.switchTo('empty');
}
await studio.kill();
await removeUserData(userData);
rmSync(folder, { recursive: true });
printRatio(`a group of ${PICTURES} pictures until it is expanded`, expanding, loading, 'at most 1.5');
