/*
 * Checks what the canvas shows at two delicate moments: in the first frame after a switch of
 * projects, and after the graphics process has crashed. Both tests place a listener in the page
 * before they cause the event, and later wait for the promise that it fulfils. The colours and the
 * picture taken beforehand tell whether the photographs are really drawn.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { difference, look, openFirstProject, photograph, startStudio } from './driver';

test('a project in another tab shows its pictures in the very first frame', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'clients-'));
  const studio = await startStudio();
  const { page } = studio;
  await studio.acceptAgreement();
  await studio.register();
  for (const [name, color] of [
    ['别墅', '#c03020'],
    ['公寓', '#2030c0'],
  ] as const) {
    await studio.createProject(name, folder);
    await studio.dropPictures([await photograph(folder, `${name}.jpg`, { color })]);
    await page.getByText('1 个对象').waitFor();
    await studio.saved();
  }

  // The promise is wrapped in an object, since `evaluateHandle` would otherwise wait for it before
  // the switch that fulfils it.
  const seen = await page.evaluateHandle(() => ({
    colour: new Promise<number[]>((resolve) => {
      const look = () => {
        const pen = new OffscreenCanvas(1, 1).getContext('2d');
        for (const layer of document.querySelectorAll<HTMLCanvasElement>('#canvas-mount canvas')) {
          // The shift brings the middle of the layer onto the single pixel: a layer of 800×600 is
          // drawn at -400, -300, so its point 400, 300 is read. An empty layer is skipped because
          // `drawImage` throws on it.
          if (layer.width) pen?.drawImage(layer, -layer.width / 2, -layer.height / 2);
        }
        resolve([...(pen?.getImageData(0, 0, 1, 1).data ?? [])]);
      };
      // The timeout lets the other callbacks of this frame finish drawing before the pixel is
      // read.
      addEventListener('project-ready', () => requestAnimationFrame(() => setTimeout(look)), { once: true });
    }),
  }));
  await studio.switchTo('别墅');
  const [red = 0, , blue = 0] = await seen.evaluate(({ colour }) => colour);
  // #c03020 has red 192 and blue 32, which passes as 192 > 132. The other project's #2030c0 would
  // give 32 > 292 and fail.
  expect(red).toBeGreaterThan(blue + 100);
});

test('after the graphics card was reset, as a laptop does when it wakes up, the canvas is there again', async () => {
  const { studio, page, folder } = await openFirstProject('别墅');
  await studio.dropPictures([await photograph(folder, '客厅.jpg', { color: '#c03020' })]);
  await page.getByText('1 个对象').waitFor();
  await studio.saved();
  const before = await look(studio);

  const lost = await page.evaluateHandle(() => ({
    canvas: new Promise((resolve) => {
      document.querySelector('#canvas-mount canvas')?.addEventListener('contextlost', resolve, { once: true });
    }),
  }));
  const session = await page.context().browser()?.newBrowserCDPSession();
  await session?.send('Browser.crashGpuProcess');
  await lost.evaluate(async ({ canvas }) => void (await canvas));
  // `shift` takes the report out of the list. While the list is empty it yields undefined, and the
  // poll goes on.
  await expect.poll(() => studio.errors.shift()).toContain('"type":"GPU"');
  await expect.poll(async () => difference(await look(studio), before)).toBeLessThan(10);
});
