/** From a service's answer to four pictures of 2K on the canvas and on the disk, against writing and decoding them bare. */
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { open } from 'node:fs/promises';
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import sharp from 'sharp';
import { findChromium } from '../dev/chromium.js';
import { removeUserData } from '../tests/driver/run-application';
import { openStudio } from '../tests/driver/studio';
import { median, printRatio } from './figures';
import { newUser } from './new-user';

const PICTURES = 4;
const ROUNDS = 7;

const grain = { type: 'gaussian', mean: 128, sigma: 6 } as const;
/**
 * Noise hardly compresses as PNG, so the file is about as heavy as a detailed picture. The same
 * bytes serve for all answers and for the bare side.
 */
const picture = await sharp({ create: { width: 2048, height: 1365, channels: 3, background: '#888', noise: grain } })
  .png()
  .toBuffer();
const answer = JSON.stringify({ data: [{ b64_json: picture.toString('base64') }] });

/** The service answers once all pictures of a run are asked for: none of them waits for another. */
let waiting: ServerResponse[] = [];
/**
 * Taken from `Date.now()`, as is the end in `watchCanvas`: `performance.now()` counts from a
 * different start in each process, so its values could not be subtracted.
 */
let answered = 0;
const service = createServer((request, response) => {
  // The body is read and thrown away, as `end` does not come before it has been consumed.
  request.resume().on('end', async () => {
    if (request.method !== 'POST') return response.end('{}');
    // `push` returns the new length: the first three requests get 1, 2 and 3 and are left waiting,
    // and the fourth releases them all.
    if (waiting.push(response) < PICTURES) return;
    const all = waiting;
    // Emptied before anything is sent, so that requests of the next run start a list of their own.
    waiting = [];
    // Listening starts before `end` is called, so no `finish` is missed. The clock starts once all
    // four answers have been handed to the system.
    const sent = all.map((each) => once(each, 'finish'));
    for (const each of all) each.setHeader('content-type', 'application/json').end(answer);
    await Promise.all(sent);
    answered = Date.now();
  });
});
// Port 0 lets the system pick a free one, which is known only once the server listens.
service.listen(0, '127.0.0.1');
await once(service, 'listening');
const web = `http://127.0.0.1:${(service.address() as AddressInfo).port}`;

const { userData, folder } = await newUser('bench');
const studio = await openStudio({ userData, web });
await studio.projectOpen('bench');
await studio.setUpEngine();
await studio.connectRooms(folder);
// The set-up has to lead to four requests in each run. With three, the service would go on holding
// them and the round would not end.
await studio.choosePictures(PICTURES / 2);
const browser = await chromium.launch({ executablePath: findChromium() });
const barePage = await browser.newPage();
// The picture is left in the page once, so its long address does not have to be sent again in each
// round.
await barePage.evaluate((url) => Object.assign(window, { url }), `data:image/png;base64,${picture.toString('base64')}`);

const ours: number[] = [];
const bare: number[] = [];
const frames: number[] = [];
for (let round = 0; round < ROUNDS; round += 1) {
  // Started but not awaited: the watcher has to count the pictures already there before the
  // generator adds any. Afterwards it would wait for four more than will come.
  const coming = studio.page.evaluate(watchCanvas, PICTURES);
  await studio.startGenerator();
  const { end, longestFrame } = await coming;
  ours.push(end - answered);
  frames.push(longestFrame);
  // The application must have finished writing, or its work on the disk would slow the bare writes
  // that follow.
  await studio.saved();
  // Writing and decoding are measured one after the other and added: 60 ms and 90 ms make 150 ms.
  bare.push((await writeBare()) + (await barePage.evaluate(decodeBare, PICTURES)));
}
await browser.close();
await studio.kill();
service.close();
await removeUserData(userData);
rmSync(folder, { recursive: true });
printRatio(`${PICTURES} pictures of 2K, from the answer to the canvas and the disk`, ours, bare, 'at most 2');
console.log(`  the longest frame meanwhile: ${median(frames).toFixed(0)} ms (target: at most 50)`);

/** Runs in the application's page: says when so many pictures have come, and how long the hand had to wait at most. */
async function watchCanvas(count: number): Promise<{ end: number; longestFrame: number }> {
  const pictures = () => window.VDCanvas.getRuntimeStats()?.byType.image ?? 0;
  const wanted = pictures() + count;
  let longestFrame = 0;
  let last = performance.now();
  while (pictures() < wanted) {
    // Each turn lasts one frame, so a blocked page shows as a long gap: after gaps of 16, 17 and
    // 70 ms the result is 70.
    await new Promise(requestAnimationFrame);
    const now = performance.now();
    longestFrame = Math.max(longestFrame, now - last);
    last = now;
  }
  return { end: Date.now(), longestFrame };
}

async function writeBare(): Promise<number> {
  const copies = mkdtempSync(join(tmpdir(), 'bare-'));
  const start = performance.now();
  const write = async (_: unknown, place: number) => {
    const file = await open(join(copies, `${place}.png`), 'w');
    await file.writeFile(picture);
    // Without the flush the time would end when the system has the bytes in its cache, not when
    // they are on the disk.
    await file.sync();
    await file.close();
  };
  await Promise.all(Array.from({ length: PICTURES }, write));
  const time = performance.now() - start;
  rmSync(copies, { recursive: true });
  return time;
}

/** Runs in a page of its own. */
async function decodeBare(count: number): Promise<number> {
  const { url } = window as unknown as { url: string };
  // Turning the address into bytes happens before the clock starts, so only the decoding is
  // measured.
  const picture = await (await fetch(url)).blob();
  const start = performance.now();
  // Each is a picture of its own: what has been decoded before would be held already.
  const decode = () => Object.assign(new Image(), { src: URL.createObjectURL(picture.slice()) }).decode();
  await Promise.all(Array.from({ length: count }, decode));
  return performance.now() - start;
}
