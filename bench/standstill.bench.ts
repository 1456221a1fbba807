/** How long the main process answers nobody, its own window neither, while it has large files and answers in hand. */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import sharp from 'sharp';
import { photograph } from '../tests/driver/photograph';
import { removeUserData } from '../tests/driver/run-application';
import { openStudio } from '../tests/driver/studio';
import { median } from './figures';
import { newUser } from './new-user';

const ROUNDS = 5;
const PHOTOGRAPHS = 12;

/**
 * Noise hardly compresses, so the PNG stays near the size of its raw pixels, 3600 × 3300 × 3 or
 * about 35.6 million bytes. Base64 then writes four characters for every three bytes.
 */
const grain = { type: 'gaussian', mean: 128, sigma: 40 } as const;
const picture = await sharp({ create: { width: 3600, height: 3300, channels: 3, background: '#888', noise: grain } })
  .png()
  .toBuffer();
const digits = picture.toString('base64');
/** The ways in which services send a picture. */
const ANSWERS: Record<string, string> = {
  'a picture': JSON.stringify({ data: [{ b64_json: digits }] }),
  'a picture among words': JSON.stringify({
    choices: [{ message: { content: `好的：![](data:image/png;base64,${digits})` } }],
  }),
};

/**
 * Read when a request ends, not when the server is made: the loop below sets it before each
 * measurement, and one server gives both answers.
 */
let answer = '';
const service = createServer((request, response) => {
  // The body of the request has to be drained, or `end` would not come and nothing would be
  // answered.
  request.resume().on('end', () => response.setHeader('content-type', 'application/json').end(answer));
}).listen(0, '127.0.0.1');
// Port 0 lets the system choose a free one, which `address()` knows only once the server listens.
await once(service, 'listening');
const baseURL = `http://127.0.0.1:${(service.address() as AddressInfo).port}`;

const { userData, folder } = await newUser('bench');
const studio = await openStudio({ userData });
await studio.projectOpen('bench');
await studio.page.evaluate((url) => window.VDProviders.saveConfig('custom', { apiKey: 'any', baseURL: url }), baseURL);

for (const [what, text] of Object.entries(ANSWERS)) {
  answer = text;
  const call = { engine: 'custom', url: `${baseURL}/chat`, body: {}, limit: 60_000 };
  // The function in the page waits for the answer but returns nothing, so these megabytes are not
  // also carried back to this process.
  await measure(`an answer of ${(text.length / 1e6).toFixed(0)} MB, ${what}`, () =>
    studio.page.evaluate(async (wanted) => {
      await window.desktop.request('service:call', wanted);
    }, call),
  );
}
/**
 * Made before the measurement, so that drawing and encoding them is no part of it.
 */
const photographs = await Promise.all(
  Array.from({ length: PHOTOGRAPHS }, (_, place) => photograph(folder, `${place}.jpg`, { width: 6000, height: 4000 })),
);
await measure(`${PHOTOGRAPHS} photographs dropped`, async () => {
  await studio.dropPictures(photographs);
  await studio.saved();
});
await studio.kill();
service.close();
await removeUserData(userData);

async function measure(what: string, run: () => Promise<unknown>): Promise<void> {
  const longest: number[] = [];
  for (let round = 0; round < ROUNDS; round += 1) {
    // This reading is thrown away; only the one after the run enters the median, where a single
    // slow round of the five counts for little.
    await studio.longestStandstill();
    await run();
    longest.push(await studio.longestStandstill());
  }
  console.log(`  ${what}: ${median(longest).toFixed(0)} ms without an answer (target: at most 50)`);
}
