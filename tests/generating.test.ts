/*
 * Sends one photograph to four engines at once through the page's own objects and puts the results
 * on the canvas. The outcome is then checked in three places: the object count, the picture files
 * in the project and the requests that the services recorded.
 */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { openOffice, photograph } from './driver';

test('a photograph goes to each engine, and what it makes lies on the canvas and in the project', async () => {
  const { studio, services, folder, project } = await openOffice();
  const { page } = studio;
  await studio.dropPictures([await photograph(folder, '客厅.jpg', { width: 3000, height: 2000 })]);
  await page.getByText('1 个对象').waitFor();
  await page.keyboard.press('Control+k');
  // The click selects the photograph, whose id the code in the page reads next.
  await page.locator('#node-list .list-node').click();

  // This function runs in the page and cannot see the test's variables, so everything it needs is
  // written inside it.
  await page.evaluate(async () => {
    const { VDProviders: engines, VDCanvas: canvas } = window;
    const imageDataURL = await canvas.getMediaOutputDataURL(canvas.selectedMediaId() ?? '', 0);
    engines.saveConfig('dazevi', { apiKey: 'any-key-1', baseURL: 'https://relay.example' });
    engines.saveConfig('custom', { apiKey: 'any-key-2', baseURL: 'https://own.example', model: 'flux-pro' });
    for (const engine of ['volc', 'runninghub']) engines.saveConfig(engine, { apiKey: 'any-key-3' });
    const made = ['dazevi', 'custom', 'volc', 'runninghub'].map((engine) =>
      engines.generate(engine, { prompt: '奶油风客厅', imageDataURL, size: '2K' }),
    );
    // The import waits for all four pictures, and one failing engine fails the whole step.
    await canvas.importDataURLs(await Promise.all(made));
  });
  // One photograph and four results.
  await page.getByText('5 个对象').waitFor();

  const content = join(project, 'Content');
  const stored = readdirSync(content).filter((name) => name.endsWith('.png'));
  const sizes = await Promise.all(stored.map((name) => sharp(join(content, name)).metadata()));
  // The engines finish in no fixed order, so the sizes are sorted as text before they are
  // compared.
  expect(sizes.map(({ width, height }) => `${width}×${height}`).sort()).toEqual([
    '1536×1024',
    '2048×1344',
    '2496×1664',
    '2496×1664',
  ]);
  // Each was asked for once.
  const asked = services.requests.filter(
    ({ method, path }) => method === 'POST' && /edits|completions|generations|seedream/.test(path),
  );
  // A second request to one engine would appear here as an additional entry.
  expect(asked.map(({ host, path }) => host + path).sort()).toEqual([
    'https://ark.cn-beijing.volces.com/api/v3/images/generations',
    'https://own.example/v1/chat/completions',
    'https://relay.example/v1/images/edits',
    'https://www.runninghub.ai/openapi/v2/seedream-v5-pro/image-to-image',
  ]);
});
