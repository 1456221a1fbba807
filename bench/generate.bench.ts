/** Four pictures of 2K from a service that answers at once, against the bare requests in a page of the service's own. */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { chromium } from 'playwright-core';
import sharp from 'sharp';
import { findChromium } from '../dev/chromium.js';
import { removeUserData } from '../tests/driver/run-application';
import { openStudio } from '../tests/driver/studio';
import { printRatio } from './figures';

/**
 * Starts a local service that answers each POST with the same ready-made picture, and lets the
 * application and a bare page each ask for four at once and decode them, in seven rounds. generate
 * and fetchBare are sent into their pages as source, so they can use only their argument and what
 * the page itself has, none of the constants here. Each takes its time within the page, which
 * leaves the driver's own round trip out.
 */
const PICTURES = 4;
const ROUNDS = 7;

// As large as a rendering with its fine grain.
const grain = { type: 'gaussian', mean: 128, sigma: 6 } as const;
const picture = await sharp({ create: { width: 2048, height: 2048, channels: 3, background: '#888', noise: grain } })
  .png()
  .toBuffer();
const answer = JSON.stringify({ data: [{ b64_json: picture.toString('base64') }] });
const service = createServer((request, response) => {
  // The body is read and dropped: without resume, its end would not come and nothing would be
  // answered.
  request.resume().on('end', () => {
    // A GET yields an empty page, from which fetchBare can then ask the same origin by a mere
    // path.
    response.setHeader('content-type', request.method === 'POST' ? 'application/json' : 'text/html');
    response.end(request.method === 'POST' ? answer : '');
  });
});
service.listen(0, '127.0.0.1');
// Port 0 lets the system choose a free one, which address can tell only once the service listens.
await once(service, 'listening');
const address = `http://127.0.0.1:${(service.address() as AddressInfo).port}`;

const studio = await openStudio();
await studio.page.evaluate((baseURL) => window.VDProviders.saveConfig('custom', { apiKey: 'any', baseURL }), address);
const browser = await chromium.launch({ executablePath: findChromium() });
const barePage = await browser.newPage();
await barePage.goto(address);

const ours: number[] = [];
const bare: number[] = [];
for (let round = 0; round < ROUNDS; round += 1) {
  ours.push(await studio.page.evaluate(generate, PICTURES));
  bare.push(await barePage.evaluate(fetchBare, PICTURES));
}
await browser.close();
await studio.kill();
await removeUserData(studio.userData);
service.close();
console.log(`  one answer: ${(answer.length / 1e6).toFixed(1)} MB`);
printRatio(`${PICTURES} pictures of 2K, made and decoded`, ours, bare, 'at most 1.5');

/** Runs in the application's page. */
async function generate(count: number): Promise<number> {
  const start = performance.now();
  const make = async () => {
    const picture = new Image();
    picture.src = await window.VDProviders.generate('custom', { prompt: '客厅', model: 'flux-pro', size: '2K' });
    // Setting src only begins the loading; the time has to include the decoding.
    await picture.decode();
  };
  await Promise.all(Array.from({ length: count }, make));
  return performance.now() - start;
}

/** Runs in the service's own page. */
async function fetchBare(count: number): Promise<number> {
  const start = performance.now();
  const make = async () => {
    const answer = await fetch('/v1/images/generations', { method: 'POST', body: '{"prompt":"客厅"}' });
    const { data } = await answer.json();
    const picture = new Image();
    picture.src = `data:image/png;base64,${data[0].b64_json}`;
    await picture.decode();
  };
  await Promise.all(Array.from({ length: count }, make));
  return performance.now() - start;
}
