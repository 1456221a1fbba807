/** The memory of the page once the designer has seen 2,000 different pictures, against that after the first 100. */
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { removeUserData } from '../tests/driver/run-application';
import { openStudio } from '../tests/driver/studio';
import { newUser } from './new-user';
import { memoryAtRest } from './page-memory';
import { storePictures } from './stored-pictures';

const PICTURES = 2000;
const SCALE = 0.25;
/** Each step to the side shows so many columns, each step down so many rows; a canvas has 40 and 50. */
const STEP = { columns: 6, rows: 6 };
/** After so many stops, the first hundred have been seen. */
const FIRST_STOPS = 3;

const { userData, folder } = await newUser('bench');
await storePictures(join(folder, 'bench'), PICTURES, SCALE);

const studio = await openStudio({ userData });
await studio.projectOpen('bench');
const { page } = studio;
const memory: number[] = [];
const [right, down] = [-660 * STEP.columns * SCALE, -460 * STEP.rows * SCALE];
for (let row = 0, stop = 0; row < 50; row += STEP.rows) {
  for (let column = 0; column < 40; column += STEP.columns) {
    await picturesShown(page);
    stop += 1;
    if (stop === FIRST_STOPS) memory.push(await memoryAtRest(page));
    if (column + STEP.columns < 40) await pan(page, row % (2 * STEP.rows) === 0 ? right : -right, 0);
  }
  await pan(page, 0, down);
}
memory.push(await memoryAtRest(page));
await studio.kill();
await removeUserData(userData);
rmSync(folder, { recursive: true });
const [few = Number.NaN, all = Number.NaN] = memory;
console.log(
  `  page memory after a tour of ${PICTURES} pictures: ${(all / few).toFixed(2)} × that after 100 (${all.toFixed(0)} MB against ${few.toFixed(0)} MB; target: at most 1.5)`,
);

/** Waits until every picture in view is as sharp as it is seen. */
async function picturesShown(page: Page): Promise<void> {
  await page.waitForFunction(() => {
    const [stage] = window.Konva.stages;
    const { width = 0, height = 0 } = stage?.size() ?? {};
    const inView = (stage?.find('.vd-node') ?? []).filter((node) => {
      const { x, y } = node.getAbsolutePosition();
      return node.isVisible() && x > -150 && y > -100 && x < width && y < height;
    });
    return inView.length > 0 && inView.every((node) => 'vdLodQuality' in node && Number(node.vdLodQuality) >= 256);
  });
}

async function pan(page: Page, x: number, y: number): Promise<void> {
  const box = await page.locator('#canvas-mount').boundingBox();
  if (!box) throw new Error('the canvas is not shown');
  const from = { x: box.x + (x < 0 ? box.width - 20 : 20), y: box.y + (y < 0 ? box.height - 20 : 20) };
  await page.mouse.move(from.x, from.y);
  await page.mouse.down({ button: 'middle' });
  await page.mouse.move(from.x + x, from.y + y, { steps: 8 });
  await page.mouse.up({ button: 'middle' });
}
