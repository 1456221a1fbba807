/*
 * Holds the jobs of four services to the same demands by running each against the test services:
 * what it answers, which steps it tells of, and how it bears cancels, refusals and broken
 * connections. `JOBS` gives each test the function, its extra fields and the pattern of its order;
 * `services.next` sets a trouble for the next request whose path matches. `openWindow` provides
 * the work, its cancel and the steps heard, and `services.requests` shows what was really sent.
 * The last test takes `poll` by itself.
 */
import sharp from 'sharp';
import { expect, onTestFinished, test, vi } from 'vitest';
import {
  cutShort,
  hangUp,
  redirect,
  refuse,
  rubbish,
  say,
  send,
  silence,
  type Trouble,
  webPage,
} from '../../../../dev/services/index.js';
import type { PanoramaRequest, PanoramaWorkflow, UpscaleRequest } from '../../../contract/image-services';
import { saveEngineConfigs } from '../../../shell/main/engine-settings';
import { NoAnswer } from '../../../shell/main/network/no-answer';
import { openServices } from '../test-services';
import { repairWithDashScope } from './dashscope';
import { type Reporting, telling } from './jobs';
import { poll } from './poll';
import { repairWithReplicate } from './replicate';
import { repairWithRunningHub } from './runninghub/panorama';
import { openWindow } from './test-window';
import { upscaleWithTopaz } from './topaz';

// Vitest lifts this call above the imports, so the jobs get the replaced `pause` from the start.
vi.mock('../pause', () => import('../test-pause'));

const KEY = 'marked-key-1';
const image = sharp({ create: { width: 900, height: 600, channels: 3, background: '#789' } });
const picture = `data:image/png;base64,${(await image.png().toBuffer()).toString('base64')}`;
const services = await openServices({
  runninghub: { apiKey: KEY },
  topaz302: { apiKey: KEY },
  bailian: { apiKey: KEY },
  replicate: { apiKey: KEY },
});

/** Any of the services; each takes what it needs. */
type Run = (
  request: PanoramaRequest & PanoramaWorkflow & UpscaleRequest,
  work: Reporting,
) => Promise<{ ok: boolean; dataURL?: string; message?: string }>;

/** Where the services are asked how far a job is. */
const QUESTION = /query|status|tasks|predictions\/task/;

/**
 * One PNG serves as picture and as mask, since `repairWithDashScope` takes no other type for a
 * mask.
 */
const pictures = () => ({ imageDataURL: picture, maskDataURL: picture });

/** Each service's job: what the window sends, which steps it hears of, and which request orders the work. */
const JOBS: Array<[name: string, run: Run, more: object, phases: string, order: RegExp]> = [
  [
    'RunningHub',
    repairWithRunningHub,
    { appId: '1', imageNodeId: '2' },
    'upload submit running running running download',
    /run\/ai-app/,
  ],
  ['Topaz', upscaleWithTopaz, {}, 'upload submit running download', /enhance\/async/],
  ['DashScope', repairWithDashScope, {}, 'submit running running running download', /synthesis/],
  ['Replicate', repairWithReplicate, {}, 'submit running running download', /predictions$/],
];

test.each(JOBS)('%s: a job answers its picture, and tells how far it is', async (_name, run, more, phases) => {
  const { work, heard } = openWindow();
  const answer = await run({ ...pictures(), ...more }, work);
  expect(answer).toMatchObject({
    ok: true,
    dataURL: expect.stringMatching(/^data:image\/png;base64,iVBOR/),
  });
  expect(heard.map(({ phase }) => phase).join(' ')).toBe(phases);
  // The picture lies elsewhere, where the key has no business.
  const keys = services.requests.map(({ path, key }) => (path.startsWith('/pictures/') ? `picture ${key}` : key));
  // Picture requests are set apart by a prefix, so the set may hold two entries only. A picture
  // asked for with the key would add `picture marked-key-1` as a third.
  expect(new Set(keys)).toEqual(new Set([KEY, 'picture ']));
});

test.each(JOBS)('%s: a job goes on with the key that it began with', async (...[, run, more]) => {
  // Empties the saved settings while a question is under way and then answers as usual. A job that
  // looked its key up again for the next request would find none.
  const forgetKeys: Trouble = (exchange) => {
    void saveEngineConfigs({});
    return send(exchange);
  };
  services.next(forgetKeys, QUESTION);
  expect(await run({ ...pictures(), ...more }, openWindow().work)).toMatchObject({ ok: true });
});

test.each(JOBS)('%s: a cancel ends the job at once', async (...[, run, more]) => {
  const { work, cancel } = openWindow();
  // The question is never answered, so nothing but the cancel can end the job.
  services.next(silence, QUESTION);
  const running = run({ ...pictures(), ...more }, work);
  // Waits until the question has been sent; an earlier cancel would test the ordering instead of
  // the waiting.
  await vi.waitFor(() => expect(services.requests.at(-1)?.path).toMatch(QUESTION));
  cancel.abort();
  await expect(running).rejects.toThrow();
});

test.each(JOBS)(
  '%s: whatever ends an order, it is the only one, and its failure tells how long the service had worked',
  async (...[, run, more, , order]) => {
    // The real `now` is taken before the spy is set; called through `performance` later, the mock
    // would call itself. `long` is the `worked` of a failure that came after the service had taken
    // the job on.
    const [now, long] = [performance.now.bind(performance), Number.POSITIVE_INFINITY];
    let passed = 0;
    // Adds `passed` to the true time, so `late` can make ten seconds go by without any waiting.
    const clock = vi.spyOn(performance, 'now').mockImplementation(() => now() + passed);
    onTestFinished(() => clock.mockRestore());
    const late =
      (trouble: Trouble): Trouble =>
      (exchange) => {
        passed += 10_000;
        return trouble(exchange);
      };
    // `least` is a lower bound for `worked`. Even 0 demands something, as the comparison fails
    // when there is no number at all.
    const troubles: Array<[trouble: Trouble, at: RegExp, about: object, least: number]> = [
      [hangUp, order, { failure: 'broken' }, 0],
      [webPage, order, { failure: 'broken' }, 0],
      [rubbish, order, { failure: 'broken' }, 0],
      [refuse(522), order, { status: 522 }, 0],
      [late(refuse(503)), order, { status: 503 }, 10_000],
      [late(refuse(400, 'task queue timeout')), order, { status: 400 }, 10_000],
      [late(redirect('/login')), order, { failure: 'broken' }, 0],
      [refuse(403), QUESTION, { status: 403 }, long],
      [say({ status: 'FAILED', output: { task_status: 'FAILED' } }), QUESTION, {}, long],
    ];
    for (const [trouble, at, about, least] of troubles) {
      // Emptied for each trouble, so the count at the end concerns this one order.
      services.requests.length = 0;
      services.next(trouble, at);
      // A failure arrives as an answer from `runJob` or as an exception marked by `telling`.
      // Catching it as a value lets both be read through `about`.
      const answer = await telling(run)({ ...pictures(), ...more }, openWindow().work).catch((failure) => failure);
      expect(answer.about).toMatchObject(about);
      expect(answer.about.worked).toBeGreaterThanOrEqual(least);
      // A job that repeated its order after an unclear answer would show 2 here, and might be paid
      // for twice.
      expect(services.requests.filter(({ path }) => order.test(path))).toHaveLength(1);
    }
  },
);

test.each(JOBS)(
  '%s: a job that is paid for outlives a night, a service that is busy, and a picture that is not there at once',
  async (...[, run, more]) => {
    const night: Trouble = (exchange) => {
      // Moves the date eight hours on, as when a computer sleeps, and then breaks the connection.
      // A job that held the date against its limit of minutes would give up here.
      vi.setSystemTime(Date.now() + 8 * 3_600_000);
      return hangUp(exchange);
    };
    // Five troubles in a row, each for one question; the job has to ask on through all of them.
    for (const trouble of [refuse(404), night, refuse(429), refuse(502), redirect('https://portal.example/login')])
      services.next(trouble, QUESTION);
    for (const trouble of [cutShort, refuse(404)]) services.next(trouble, /pictures/);
    expect(await run({ ...pictures(), ...more }, openWindow().work)).toMatchObject({ ok: true });
  },
);

test.each(JOBS)(
  "%s: a refusal is told in the service's own words, without the key",
  async (...[, run, more, , order]) => {
    services.next(refuse(402, 'No credit left'), order);
    const answer = await run({ ...pictures(), ...more }, openWindow().work).catch((failure) => failure);
    // The service's words come through to the end of the message, but `[已隐藏]` has to stand where
    // the key would be.
    expect(answer.message).toMatch(/ 返回 HTTP 402：No credit left \(key: \[已隐藏\]\)$/);

    services.next(webPage, order);
    const lost = await run({ ...pictures(), ...more }, openWindow().work).catch((failure) => failure);
    expect(lost.message).toMatch(/任务编号/);
  },
);

test.each<[name: string, answer: Trouble]>([
  ['RunningHub', say({ code: 421, msg: 'TASK_QUEUE_MAXED' })],
  ['RunningHub', say({ errorCode: 421, errorMessage: 'no place' })],
  ['Topaz', say({ code: 429, message: 'later' })],
  ['DashScope', refuse(429)],
  ['DashScope', say({ code: 'Throttling.RateQuota', message: 'later' })],
  ['Replicate', refuse(429)],
])('a full queue is told as a busy service, however %s says it', async (wanted, answer) => {
  for (const [, run, more, , order] of JOBS.filter(([name]) => name === wanted)) {
    services.next(answer, order);
    const said = await telling(run)({ ...pictures(), ...more }, openWindow().work).catch((failure) => failure);
    expect(said.about).toMatchObject({ status: 429 });
    // The number 20290429 contains 429 without being that code, so a search for the digits alone
    // would wrongly tell of a busy service.
    services.next(say({ code: 1, message: 'request 20290429: no such size' }), order);
    const refused = await telling(run)({ ...pictures(), ...more }, openWindow().work).catch((failure) => failure);
    expect(refused.about).not.toMatchObject({ status: 429 });
  }
});

test('who is offline for longer than a job may take still gets its result', async () => {
  // Thirty failures at a distance of 1000 make three times the limit of 10,000, so rounds without
  // a network must not count against it.
  const offline = Array(30).fill(new NoAnswer('unreachable', '这台电脑没有联网'));
  const ask = vi.fn(async () => {
    const failure = offline.pop();
    if (failure) throw failure;
    return 'done';
  });
  expect(await poll({ every: 1000, limit: 10_000 }, ask, (answer) => answer)).toBe('done');
  expect(await poll({ every: 1000, limit: 10_000 }, ask, () => undefined)).toBeNull();
  // The first `poll` takes 30 failures and one answer, 31 calls. `offline` is empty by then, so
  // the second gets ten answers within its limit: 31 + 10 = 41.
  expect(ask).toHaveBeenCalledTimes(41);
});
