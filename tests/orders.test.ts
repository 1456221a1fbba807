/*
 * Orders pictures through the page's own `VDProviders` and checks both what comes back and what
 * reached the local services. An order ends as a string, either the size of the picture or the
 * message of the failure, so that whole lists can be compared. The first test looks for the one
 * path on which each service is asked, the second for a request sent again after a failure. Both
 * empty the request log before each round, because its content is what they count.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import sharp from 'sharp';
import { expect, onTestFinished, test } from 'vitest';
import { cutShort, hangUp, refuse, type Services, say, startServices, type Trouble } from '../dev/services/index.js';
import { type Studio, startStudio } from './driver';

const RELAY = 'https://relay.example';

async function openServed(): Promise<{ studio: Studio; services: Services }> {
  const services = await startServices();
  onTestFinished(() => services.stop());
  const studio = await startStudio({ web: services.address });
  await studio.acceptAgreement();
  await studio.register();
  return { studio, services };
}

async function upright(): Promise<string> {
  const room = sharp({ create: { width: 1200, height: 1600, channels: 3, background: '#c8a' } });
  return `data:image/jpeg;base64,${(await room.jpeg().toBuffer()).toString('base64')}`;
}

interface Wanted {
  engine: string;
  baseURL?: string;
  model?: string;
  styleReferenceDataURL?: string;
  imageDataURL?: string;
}

/** Orders a picture of each; answers what became of them. */
function order({ page }: Studio, all: Wanted[]): Promise<string[]> {
  return page.evaluate(async (wanted) => {
    const { saveConfig, generate } = window.VDProviders;
    for (const { engine, baseURL } of wanted) saveConfig(engine, { apiKey: 'any-key', baseURL });
    // The failure handler is the second argument of `then`, so it covers `generate` alone. A
    // picture that cannot be fetched or decoded rejects the whole list instead of passing as a
    // message.
    const made = wanted.map(({ engine, ...options }) =>
      generate(engine, { prompt: '客厅', size: '1K', ...options }).then(
        async (address) => {
          // Decoding the picture gives its true size, whatever size was asked for.
          const { width, height } = await createImageBitmap(await (await fetch(address)).blob());
          return `${width}x${height}`;
        },
        (failure: Error) => failure.message,
      ),
    );
    return Promise.all(made);
  }, all);
}

test('each service takes a photograph on the first way, and it comes back upright', async () => {
  const { studio, services } = await openServed();
  const photograph = await upright();
  const style = { styleReferenceDataURL: photograph };
  const openai = { engine: 'custom', baseURL: 'https://api.openai.com/v1' };
  // Each expected size is higher than wide, like the photograph of 1200 by 1600. Not each keeps
  // its ratio of 3:4: 864x1152 does, while 1024x1536 is 2:3.
  const cases: Array<[wanted: Wanted, path: string, made: string]> = [
    [{ engine: 'volc' }, '/api/v3/images/generations', '864x1152'],
    [{ engine: 'volc', ...style }, '/api/v3/images/generations', '864x1152'],
    [{ engine: 'runninghub', ...style }, '/openapi/v2/seedream-v5-pro/image-to-image', '896x1216'],
    [{ ...openai, model: 'gpt-image-2', ...style }, '/v1/images/edits', '1152x1536'],
    [{ ...openai, model: 'gpt-image-1.5' }, '/v1/images/edits', '1024x1536'],
    [{ engine: 'dazevi', baseURL: RELAY, model: 'nano-banana-pro' }, '/v1/images/edits', '768x1024'],
  ];
  for (const [wanted, path, made] of cases) {
    services.requests.length = 0;
    expect(await order(studio, [{ imageDataURL: photograph, ...wanted }])).toEqual([made]);
    const orders = services.requests.filter(({ method }) => method === 'POST').map((request) => request.path);
    // Uploads and queries accompany an order and are left out, so a second path in the list would
    // mean that another way was tried first.
    expect(orders.filter((each) => !/upload|query/.test(each))).toEqual([path]);
  }
});

const afterWork =
  (trouble: Trouble): Trouble =>
  async (exchange) => {
    // The same status is told differently by its timing: a 400 that comes after 3.5 seconds of
    // possible work must warn of a charge.
    await sleep(3500);
    await trouble(exchange);
  };

test('whatever goes wrong with an order, it is the only one', async () => {
  const { studio, services } = await openServed();
  const photograph = await upright();
  const relay = { engine: 'dazevi', baseURL: RELAY };
  const ways: Wanted[] = [
    { ...relay, model: 'gpt-image-2' },
    { ...relay, model: 'nano-banana-pro', imageDataURL: photograph },
    { ...relay, model: 'nano-banana-2', imageDataURL: photograph, styleReferenceDataURL: photograph },
    { ...relay, model: 'gemini-2.5-flash-image', imageDataURL: photograph },
    { engine: 'volc', imageDataURL: photograph },
  ];
  const troubles: Array<[what: string, trouble: Trouble, told: RegExp]> = [
    ['500', refuse(500), /可能已计费/],
    ['502', refuse(502, 'Bad gateway'), /可能已计费/],
    ['a refusal that is called an answer', say({ error: { message: 'oops' } }), /oops$/],
    ['an unknown field, after some work', afterWork(refuse(400, 'unknown field')), /可能已计费/],
    ['no answer', hangUp, /可能已计费/],
    ['half an answer', cutShort, /可能已计费/],
    ['too many requests', refuse(429), /返回 429/],
    ['a refused key', refuse(401), /返回 401/],
  ];
  for (const [what, trouble, told] of troubles) {
    services.requests.length = 0;
    // It must hold for every request of the round, since the five orders run side by side and a
    // repeated one should meet the same trouble.
    services.usual = trouble;
    const messages = await order(studio, ways);
    expect(messages, what).toEqual(ways.map(() => expect.stringMatching(told)));
    // Five ways allow five requests. A sixth would be an order sent twice, which could be paid for
    // twice.
    expect(services.requests, what).toHaveLength(ways.length);
  }
});
