/*
 * Runs the generator node from two photographs to finished renderings and checks that the pictures
 * survive. The first test works on with the results and restarts after a kill. The second ends the
 * page or the application in three ways in the middle of a run. It records a hash of each picture
 * the service has sent and looks for it among the kept answers, in the project folder and finally
 * on the canvas.
 */
import { createHash } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { send } from '../dev/services/index.js';
import { type Office, openOffice, type Studio, startStudio } from './driver';

/** A project with two photographs of rooms, connected with a generator that makes two pictures of each. */
async function readyStudio(): Promise<Office> {
  const office = await openOffice();
  await office.studio.setUpEngine();
  await office.studio.connectRooms(office.folder);
  await office.studio.choosePictures(2);
  // A crash takes along what was done less than a second before.
  await office.studio.saved();
  return office;
}

/**
 * Pictures are compared by content, because a kept answer and a file in the project have no name
 * in common to go by.
 */
const hash = (picture: Buffer) => createHash('sha256').update(picture).digest('hex');

/** The pictures on the canvas, each by its content. */
async function picturesIn({ page }: Studio, project: string): Promise<string[]> {
  await page.locator('#canvas-mount').click({ position: { x: 10, y: 400 } });
  await page.keyboard.press('Control+a');
  // Only what is selected is captured, hence the selection of everything just before.
  const records = await page.evaluate(() => window.VDCanvas.captureSelectionTemplate()?.nodes ?? []);
  // Objects without a file name of their own, for which src is no string, drop out here.
  const names = records.flatMap(({ src }) => (typeof src === 'string' ? src : []));
  return names.map((name) => hash(readFileSync(join(project, 'Content', name))));
}

/** Where the first photograph and the first rendering stand in the window. */
const PHOTOGRAPH = { x: 230, y: 250 };
/**
 * These points hold only for the layout that the prepared project and its run produce.
 */
const RENDERING = { x: 693, y: 386 };

test('two photographs become four renderings, which are worked with and are still there the next day', async () => {
  const { studio, services, project } = await readyStudio();
  const { page } = studio;
  const stored = () => readdirSync(join(project, 'Content')).length;
  /** What is there only meanwhile is seen before any picture comes. */
  const seeMeanwhile = (seen: Promise<unknown>) => {
    // The answer is held back until the awaited sight has appeared. This has to be in place before
    // the click that starts the request.
    services.usual = async (exchange) => {
      await seen;
      await send(exchange);
    };
  };
  // The wait begins before the run, so that even a short appearance is noticed.
  const pending = page.locator('.pending-visual').first().waitFor();
  seeMeanwhile(pending.then(() => studio.screenshot('run-under-way')));
  await studio.startGenerator();
  await studio.generatorSays(/^已生成 4\/4 · 2 机位 × 2 张/);
  await studio.screenshot('run-done');
  // Two photographs, one generator and 2 × 2 renderings make 7 objects; the generator has no file,
  // which leaves 6 in the folder.
  await page.getByText('7 个对象').waitFor();
  expect(stored()).toBe(6);

  await page.mouse.click(RENDERING.x, RENDERING.y);
  seeMeanwhile(page.getByRole('timer').waitFor());
  await page.getByRole('button', { name: '重绘此张' }).click();
  await studio.generatorSays('已重绘机位 1');
  // Redrawing adds a file but no object: the folder grows to 7, while the enlargement further down
  // brings the canvas from 7 objects to 8.
  expect(stored()).toBe(7);

  await page.getByRole('button', { name: '变换' }).click();
  const file = join(project, '..', '效果图.png');
  studio.answerDialogs(file);
  await page.getByRole('button', { name: '下载图片' }).click();
  await studio.told(`图片已导出：${file}`);
  expect(await sharp(file).metadata()).toMatchObject({ format: 'png', width: 1872 });

  await studio.setUpEngine('topaz302');
  await page.getByRole('button', { name: '高清放大' }).click();
  await page.getByRole('button', { name: '开始放大' }).click();
  await page.getByText('8 个对象').waitFor();
  expect(stored()).toBe(8);

  await page.mouse.click(PHOTOGRAPH.x, PHOTOGRAPH.y);
  // With Control held, the second click adds the rendering to the selection, as a comparison needs
  // both pictures.
  await page.keyboard.down('Control');
  await page.mouse.click(RENDERING.x, RENDERING.y);
  await page.keyboard.up('Control');
  await page.getByRole('button', { name: '对比' }).click();
  await page.getByText('9 个对象').waitFor();
  await studio.screenshot('results-worked-with');

  await studio.saved();
  await studio.kill();
  const next = await startStudio({ userData: studio.userData, web: services.address });
  await next.page.getByText('9 个对象').waitFor();
});

/** The pictures that have come for good: a paid answer is kept as it is until its picture lies in the project. */
function keptPictures({ userData }: Studio, project: string): string[] {
  // The content is read together with the name list, so the result is a snapshot of the folder at
  // this moment.
  const filesOf = (folder: string) => readdirSync(folder).map((name) => readFileSync(join(folder, name)));
  const answers = filesOf(join(userData, 'virda-studio-dev', 'deliveries')).flatMap(
    (content) => /"b64_json": ?"([^"]+)"/.exec(content.toString('latin1'))?.[1] ?? [],
  );
  // The kept answers are read before the project folder. A picture that moves from one to the
  // other in between is therefore still found, and one found twice does no harm.
  const pictures = [...answers.map((text) => Buffer.from(text, 'base64')), ...filesOf(join(project, 'Content'))];
  return pictures.map(hash);
}

test('whatever ends the page or the application during a run, no picture that has come is lost', async () => {
  const { studio: first, services, project } = await readyStudio();
  let studio = first;
  const sent: string[] = [];
  let asked = 0;
  let ended = Promise.resolve();
  // Picture requests are recognised by POST. The first of each round waits for the end, the others
  // for up to four seconds, so that answers arrive at different moments around it.
  services.usual = async ({ answer, request, response }) => {
    const { status, type, body } = await answer();
    const isPicture = request.method === 'POST';
    // The first one comes after the end: the run is still under way then.
    if (isPicture) await (asked++ === 0 ? ended : pause(Math.random() * 4000));
    response.writeHead(status, { 'content-type': type, 'content-length': body.length });
    // A picture counts as sent only when the response has been handed over completely.
    response.end(body, () => {
      const made = isPicture && status === 200 && JSON.parse(String(body)).data?.[0].b64_json;
      if (made) sent.push(hash(Buffer.from(made, 'base64')));
    });
  };
  const startAgain = async () => {
    studio = await startStudio({ userData: studio.userData, web: services.address });
  };
  // The functions read the variable when they are called, so each acts on the application running
  // at that time, even after a restart.
  const ends: Record<string, () => Promise<unknown>> = {
    reload: () => studio.page.reload(),
    crash: () => studio.kill().then(startAgain),
    closing: async () => {
      await studio.page.click('#win-close');
      await studio.leaveBy('#exit-confirm-mask .danger');
      await startAgain();
    },
  };
  // This list grows over all three rounds, so pictures from an earlier round must outlast the
  // later ends too.
  const come: string[] = [];
  for (const [name, end] of Object.entries(ends)) {
    let tellEnd = () => {};
    // A new promise for each round has to stand before the generator starts, or the first request
    // would wait for an end that is already over.
    ended = new Promise((resolve) => {
      tellEnd = resolve;
    });
    asked = 0;
    await studio.startGenerator();
    await studio.page.locator('.pending-visual').first().waitFor();
    await pause(Math.random() * 5000);
    // Only what has been sent up to here is expected. The poll gives the application time to store
    // it before the end comes.
    come.push(...sent);
    await expect.poll(() => keptPictures(studio, project), { message: name }).toEqual(expect.arrayContaining(come));
    await end();
    tellEnd();
    // What was on its way just then can have ended with the application, and is not to be expected later either.
    sent.length = 0;
    await studio.projectOpen('样板间');
    // No placeholder may stay behind for a picture that is no longer coming.
    await expect.poll(() => studio.page.locator('.pending-visual').count()).toBe(0);
    await studio.screenshot(`after-${name}`);
    await expect.poll(() => picturesIn(studio, project), { message: name }).toEqual(expect.arrayContaining(come));
  }
});
