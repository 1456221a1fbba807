/** Putting the repainted part of a photograph of 4K back into it, against the bare canvas work in a page. */
import { readdirSync } from 'node:fs';
import sharp from 'sharp';
import { removeUserData } from '../tests/driver/run-application';
import { openStudio } from '../tests/driver/studio';
import { printRatio } from './figures';

const ROUNDS = 7;
const PHOTOGRAPH = { width: 3840, height: 2160 };
const ANSWER = { width: 2048, height: 1152 };

/**
 * Noise gives the JPEG detail to encode and decode. A plain colour would shrink to almost nothing
 * and make both sides look faster than with a photograph.
 */
const grain = { type: 'gaussian', mean: 128, sigma: 12 } as const;
const picture = async (size: typeof PHOTOGRAPH) => {
  const drawn = sharp({ create: { ...size, channels: 3, background: '#887766', noise: grain } }).blur(1.2);
  return `data:image/jpeg;base64,${(await drawn.jpeg({ quality: 92 }).toBuffer()).toString('base64')}`;
};
/**
 * With `evenodd` the inner rectangle becomes a transparent hole in a white area: white is what
 * stays, the hole is what has been repainted. The sofa's hole is 700 by 400, about 12% of the
 * mask; the other, 2000 by 1100, is about 93%.
 */
const area = (x: number, y: number, width: number, height: number) =>
  `<svg width="2048" height="1152"><path fill="#fff" fill-rule="evenodd" d="M0 0H2048V1152H0ZM${x} ${y}h${width}v${height}h-${width}Z"/></svg>`;
const maskOf = async (svg: string) =>
  `data:image/png;base64,${(await sharp(Buffer.from(svg)).png().toBuffer()).toString('base64')}`;

const [address, made] = [await picture(PHOTOGRAPH), await picture(ANSWER)];
const masks = {
  'a sofa': await maskOf(area(500, 500, 700, 400)),
  'nearly all': await maskOf(area(20, 20, 2000, 1100)),
};
/**
 * The name of the built worker varies, so it is looked up in the build's output, which must exist
 * before this runs.
 */
const worker = readdirSync('out/renderer/assets').find((name) => /^edit-worker-.*\.js$/.test(name)) ?? '';

const studio = await openStudio();
for (const [what, mask] of Object.entries(masks)) {
  // Playwright sends the functions to the page as source and this object as plain data. They can't
  // reach the constants of this module, so whatever they need has to be in the job.
  const job = { address, made, mask, feather: 5, worker: `assets/${worker}`, answer: ANSWER };
  const [ours, bare]: [number[], number[]] = [[], []];
  for (let round = 0; round < ROUNDS; round += 1) {
    ours.push(await studio.page.evaluate(compositeInWorker, job));
    bare.push(await studio.page.evaluate(compositeBare, job));
  }
  printRatio(`${what} put back into a photograph of 4K`, ours, bare, 'at most 1.5');
}
await studio.kill();
await removeUserData(studio.userData);

interface Job {
  address: string;
  made: string;
  mask: string;
  feather: number;
  worker: string;
  answer: { width: number; height: number };
}

/** Runs in the application's page, as an order that comes back does. */
async function compositeInWorker({ worker: script, answer, ...edit }: Job): Promise<number> {
  // The address is resolved against the document, as code evaluated in the page has no module
  // address of its own.
  const worker = new Worker(new URL(script, document.baseURI), { type: 'module' });
  const ask = (name: string, job: object) =>
    new Promise((resolve) => {
      // Each request replaces the handler of the one before, so just one may be under way at a
      // time; that is also why one id is enough.
      worker.onmessage = resolve;
      worker.postMessage({ id: 1, name, job });
    });
  const turned = { rotation: 0, flipX: false, flipY: false };
  // The answer fills its frame completely: a picture of 2048 by 1152 at 0, 0 in a frame of the
  // same size.
  const frame = { ...answer, picture: { x: 0, y: 0, ...answer } };
  // The reply to this first message shows that the worker's script has loaded and runs, so its
  // start is left out of the time.
  await ask('none', {});
  const start = performance.now();
  await ask('composite', { ...edit, turned, frame });
  const time = performance.now() - start;
  worker.terminate();
  return time;
}

/** Runs there, too: each step on a canvas of the full size. */
async function compositeBare({ address, made, mask, feather }: Job): Promise<number> {
  const start = performance.now();
  const decode = async (url: string) => {
    const picture = new Image();
    picture.src = url;
    await picture.decode();
    return picture;
  };
  const [source, answer, kept] = await Promise.all([address, made, mask].map(decode));
  if (!source || !answer || !kept) throw new Error('no picture');
  const { width, height } = source;
  const canvas = () => {
    // All four canvases have the size of the photograph, so the answer and the mask are enlarged
    // from 2048 to 3840, by 1.875.
    const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true });
    if (!context) throw new Error('no canvas');
    return context;
  };
  const [result, repainted, soft, rest] = [canvas(), canvas(), canvas(), canvas()];
  result.drawImage(answer, 0, 0, width, height);
  repainted.fillRect(0, 0, width, height);
  // From a full black area this removes what the mask covers, which leaves exactly the hole: the
  // repainted part.
  repainted.globalCompositeOperation = 'destination-out';
  repainted.drawImage(kept, 0, 0, width, height);
  soft.filter = `blur(${feather}px)`;
  soft.drawImage(repainted.canvas, 0, 0);
  rest.drawImage(source, 0, 0);
  // Takes the softened area out of the photograph, so that the answer below shows through. Where
  // the blur leaves an opacity of 0.25, the photograph keeps 0.75 and the answer gives the rest.
  rest.globalCompositeOperation = 'destination-out';
  rest.drawImage(soft.canvas, 0, 0);
  result.drawImage(rest.canvas, 0, 0);
  // Encoding belongs to the measured work. It also needs the finished pixels, so drawing that the
  // browser has put off is included.
  await result.canvas.convertToBlob({ type: 'image/png' });
  return performance.now() - start;
}
