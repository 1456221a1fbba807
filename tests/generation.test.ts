import { createHash } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { type Office, openOffice, type Studio, startStudio } from './driver';

/** A project with two photographs of rooms, connected with a generator that makes two pictures of each. */
async function readyStudio(): Promise<Office> {
  const office = await openOffice();
  await office.studio.setUpEngine();
  await office.studio.connectRooms(office.folder);
  await office.studio.choosePictures(2);
  return office;
}

const hash = (picture: Buffer) => createHash('sha256').update(picture).digest('hex');

/** The pictures on the canvas, each by its content. */
async function picturesIn({ page }: Studio, project: string): Promise<string[]> {
  await page.locator('#canvas-mount').click({ position: { x: 10, y: 400 } });
  await page.keyboard.press('Control+a');
  const records = await page.evaluate(() => window.VDCanvas.captureSelectionTemplate()?.nodes ?? []);
  const names = records.flatMap(({ src }) => (typeof src === 'string' ? src : []));
  return names.map((name) => hash(readFileSync(join(project, 'Content', name))));
}

/** Where the first photograph and the first rendering stand in the window. */
const PHOTOGRAPH = { x: 230, y: 250 };
const RENDERING = { x: 693, y: 386 };

test('two photographs become four renderings, which are worked with and are still there the next day', async () => {
  const { studio, services, project } = await readyStudio();
  const { page } = studio;
  const stored = () => readdirSync(join(project, 'Content')).length;
  await studio.startGenerator();
  await page.locator('.pending-visual').first().waitFor();
  await studio.screenshot('run-under-way');
  await studio.generatorSays(/^已生成 4\/4 · 2 机位 × 2 张/);
  await studio.screenshot('run-done');
  await page.getByText('7 个对象').waitFor();
  expect(stored()).toBe(6);

  await page.mouse.click(RENDERING.x, RENDERING.y);
  await page.getByRole('button', { name: '重绘此张' }).click();
  await page.getByRole('timer').waitFor();
  await studio.generatorSays('已重绘机位 1');
  expect(stored()).toBe(7);

  await page.getByRole('button', { name: '变换' }).click();
  const file = join(project, '..', '效果图.png');
  studio.answerDialogs(file);
  await page.getByRole('button', { name: '下载图片' }).click();
  await page.getByText(`图片已导出：${file}`).waitFor();
  expect(await sharp(file).metadata()).toMatchObject({ format: 'png', width: 1872 });

  await studio.setUpEngine('topaz302');
  await page.getByRole('button', { name: '高清放大' }).click();
  await page.getByRole('button', { name: '开始放大' }).click();
  await page.getByText('8 个对象').waitFor();
  expect(stored()).toBe(8);

  await page.mouse.click(PHOTOGRAPH.x, PHOTOGRAPH.y);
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

/** So long after its last byte has left the service, an answer has surely come. */
const ON_THE_WAY = 500;

test('whatever ends the page or the application during a run, no picture that has come is lost', async () => {
  const { studio: first, services, project } = await readyStudio();
  let studio = first;
  const sent: { picture: string; at: number }[] = [];
  let asked = 0;
  services.usual = async ({ answer, request, response }) => {
    const { status, type, body } = await answer();
    const isPicture = request.method === 'POST';
    // The first one comes after the end: the run is still under way then.
    if (isPicture) await pause(asked++ === 0 ? 6000 : Math.random() * 4000);
    response.writeHead(status, { 'content-type': type, 'content-length': body.length });
    response.end(body, () => {
      const made = isPicture && status === 200 && JSON.parse(String(body)).data?.[0].b64_json;
      if (made) sent.push({ picture: hash(Buffer.from(made, 'base64')), at: performance.now() });
    });
  };
  const startAgain = async () => {
    studio = await startStudio({ userData: studio.userData, web: services.address });
  };
  const ends: Record<string, () => Promise<unknown>> = {
    reload: () => studio.page.reload(),
    crash: () => studio.kill().then(startAgain),
    closing: async () => {
      await studio.page.click('#win-close');
      await studio.leaveBy('#exit-confirm-mask .danger');
      await startAgain();
    },
  };
  const come: string[] = [];
  for (const [name, end] of Object.entries(ends)) {
    asked = 0;
    await studio.startGenerator();
    await studio.page.locator('.pending-visual').first().waitFor();
    await pause(Math.random() * 5000);
    const lost = performance.now() - ON_THE_WAY;
    come.push(...sent.filter(({ at }) => at < lost).map(({ picture }) => picture));
    await end();
    // What was on its way just then can have ended with the application, and is not to be expected later either.
    sent.length = 0;
    await studio.projectOpen('样板间');
    await expect.poll(() => studio.page.locator('.pending-visual').count(), { timeout: 30_000 }).toBe(0);
    await studio.screenshot(`after-${name}`);
    expect(await picturesIn(studio, project), name).toEqual(expect.arrayContaining(come));
  }
});
