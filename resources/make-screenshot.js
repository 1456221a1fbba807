// Takes the picture of the application at work that README.md shows, in some minutes: node resources/make-screenshot.js

import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { isMainThread, Worker, workerData } from 'node:worker_threads';
import sharp from 'sharp';
import { runnerImport } from 'vite';
import { build } from '../dev/run.js';
import { startServices } from '../dev/services/index.js';
import { takeRoom } from './room.js';

const VIEWS = [0, 1];
const LOOKS = ['warm', 'green'];
/**
 * Gives a picture of 1750 × 675 pixels: 1400 * 1.25 by 540 * 1.25.
 */
const WINDOW = { width: 1400, height: 540, deviceScaleFactor: 1.25, mobile: false };

// The main thread starts this same file again as a worker for each of the six rooms, three looks
// by two views; a worker only takes its photograph.
if (isMainThread) {
  process.chdir(fileURLToPath(new URL('..', import.meta.url)));
  const folder = mkdtempSync(join(tmpdir(), 'screenshot-'));
  const rooms = ['bare', ...LOOKS].flatMap((look) => VIEWS.map((view) => ({ look, view, file: fileOf(look, view) })));
  const [{ passed, text }] = await Promise.all([build(), ...rooms.map(takeAside)]);
  if (!passed) throw new Error(text);
  await work(folder, async (look, view, { width, height } = { width: 1800, height: 1200 }) => {
    // The grain is smoothed into a buffer first, while the picture still has its 600 × 400 pixels;
    // only then is it enlarged, to 1800 × 1200 if no size is asked for.
    const smooth = await sharp(fileOf(look, view)).median(3).toBuffer();
    return sharp(smooth).resize(width, height).png().toBuffer();
  });
  rmSync(folder, { recursive: true, maxRetries: 9 });

  function fileOf(look, view) {
    return join(folder, `${look}-${view}.jpg`);
  }
} else {
  await takeRoom(workerData);
}

function takeAside(room) {
  const worker = new Worker(new URL(import.meta.url), { workerData: room });
  // An uncaught error in the worker is emitted before its exit, so the promise rejects.
  return new Promise((resolve, reject) => worker.once('exit', resolve).once('error', reject));
}

/** Does what a designer does, from the first start to the book. */
async function work(folder, photograph) {
  const services = await startServices();
  // A queue of looks for each view: its first drawing comes out warm, its second green, which
  // makes four in all.
  const looks = VIEWS.map(() => [...LOOKS]);
  services.draw = async (size, sent) => {
    // The second photograph shows more of the window on the left.
    const [left] = await sharp(sent).greyscale().resize(3, 1, { fit: 'fill' }).raw().toBuffer();
    // `left` is the mean grey, 0 to 255, of the left third of the picture sent.
    const view = left > 185 ? 1 : 0;
    // null becomes undefined, as only that lets the default size apply.
    return photograph(looks[view].shift(), view, size ?? undefined);
  };
  // The driver is TypeScript, so Vite translates it first; the project's own configuration is left
  // aside.
  const { openStudio } = (await runnerImport('./tests/driver/studio.ts', { configFile: false })).module;
  const studio = await openStudio({ userData: folder, web: services.address });
  const { page } = studio;
  await studio.acceptAgreement();
  await studio.register();
  await studio.createProject('王宅', folder);
  await studio.setUpEngine();
  await studio.connectRooms(folder, (view) => photograph('bare', view));
  await studio.choosePictures(2);
  await studio.startGenerator();
  await studio.generatorSays('已生成 4/4');

  const session = await page.context().newCDPSession(page);
  await session.send('Emulation.setDeviceMetricsOverride', WINDOW);
  const generator = page.locator('.vd-node-panel').first();
  const position = { x: 30, y: 6 };
  await generator.click({ button: 'right', position });
  await page.getByRole('menuitem', { name: '新建版式输出节点' }).click();
  await page.getByRole('button', { name: '保存', exact: true }).click();
  await generator.click({ position });
  for (const key of ['f', 'Escape', 'Shift+F']) await page.keyboard.press(key);
  // A toast would otherwise stand in the picture.
  await page.locator('.toast').first().waitFor({ state: 'detached' });
  await studio.saved();
  // Playwright's own way would give it the screen's usual number of pixels.
  const { data } = await session.send('Page.captureScreenshot');
  await sharp(Buffer.from(data, 'base64')).webp({ quality: 92 }).toFile('resources/screenshot.webp');
  // The application keeps its data in `folder`, which the caller removes next, so it has to end
  // first.
  await studio.kill();
  await services.stop();
}
