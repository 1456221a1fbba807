/*
 * Shows that a paid job outlives the end of the application, a time-out or a cancel: its task is
 * kept under a delivery, and `delivery:read` follows it to its answer without a second order. The
 * tests go the whole way from the page's request through the registered handlers to the test
 * services. They share the delivery `left`, which is dropped before each of them. `orders` counts
 * what was ordered, while `keptJob` and `listDeliveries` tell what is stored at a given moment.
 */
import { ipcMain } from 'electron';
import { beforeEach, expect, test, vi } from 'vitest';
import { hangUp, refuse, say, send, type Trouble } from '../../../../dev/services/index.js';
import { PAGE_ORIGIN } from '../../../desktop/main/page-protocol';
import { receiveCancels } from '../../../desktop/main/seam';
import { saveEngineConfigs } from '../../../shell/main/engine-settings';
import { registerServiceRequests } from '..';
import {
  dropDelivery,
  keepJob,
  keptJob,
  listDeliveries,
  noteDelivery,
  type OrderedJob,
  readDelivery,
} from '../answer-store';
import { openServices, PNG, SQUARE } from '../test-services';

vi.mock('../pause', () => import('../test-pause'));

const services = await openServices({
  runninghub: { apiKey: 'key-1' },
  topaz302: { apiKey: 'key-2' },
  bailian: { apiKey: 'key-3' },
  replicate: { apiKey: 'key-4' },
});
registerServiceRequests();
receiveCancels();
beforeEach(() => dropDelivery('left'));

/** What the main process answers to the page. */
function ask(name: string, payload: unknown, call?: string): Promise<unknown> {
  // Electron's own `ipcMain` has no `answer`, hence the cast. `call` names the request, so that
  // `request:cancel` can end this one.
  return (ipcMain as unknown as { answer(...request: unknown[]): Promise<unknown> }).answer(name, event, [
    payload,
    call,
  ]);
}
/**
 * Looks like a top frame of the page's own origin in a window that is still open. The cancels
 * further down are sent with the same object.
 */
const event = {
  senderFrame: { url: `${PAGE_ORIGIN}/`, parent: null },
  sender: { isDestroyed: () => false, send: vi.fn() },
};

/**
 * The `$` keeps questions below `predictions/task` from being counted as orders.
 */
const ORDER = /to-image|ai-app|enhance|synthesis|predictions$/;
const QUESTION = /query|status|tasks|predictions\/task/;
const orders = () => services.requests.filter(({ path }) => ORDER.test(path));

const PANORAMA = { imageDataURL: SQUARE, maskDataURL: SQUARE };

test.each<[OrderedJob['kind'], object]>([
  ['runninghub:generate', {}],
  ['runninghub:upscale', { imageDataURL: PNG }],
  ['runninghub:panorama-repair', { ...PANORAMA, appId: '1', imageNodeId: '2' }],
  ['topaz302:upscale', { imageDataURL: PNG, targetShortEdge: 64 }],
  ['bailian:panorama-repair', PANORAMA],
  ['replicate:lama-repair', PANORAMA],
])('%s: a job that the application has left by ending is followed on, and not ordered again', async (kind, request) => {
  let left: OrderedJob | null = null;
  services.next(async (exchange) => {
    // Read while the first question is open: the order has been taken on but not answered, so the
    // job must already be kept.
    left = await keptJob('left');
    // Ends the first run without a picture, which leaves the rest to `delivery:read`.
    await refuse(403)(exchange);
  }, QUESTION);
  await ask(kind, { ...request, delivery: 'left' });
  expect(left).toMatchObject({ kind });
  // What lies on the disk when the application ends at that moment.
  await keepJob('left', left as unknown as OrderedJob);

  expect(await ask('delivery:read', 'left')).toMatchObject({
    answer: { ok: true, reply: { status: 200, text: expect.stringMatching(/"url":"(received|https:)/) } },
  });
  // Counted after both runs: the second one only asked for the task of the first.
  expect(orders()).toHaveLength(1);
  // Once the answer lies in the delivery, the job itself must be gone, or it would be followed
  // again.
  expect(await keptJob('left')).toBeNull();
  expect(await readDelivery('left')).toMatchObject({ status: 200 });
});

test.each<[string, () => void]>([
  ['without a key', () => void saveEngineConfigs({})],
  ['with a refused key', () => services.next(refuse(401), /query/)],
])(
  'a job that cannot be followed on %s waits on the disk; one that the service does not know is over',
  async (_, fail) => {
    const job: OrderedJob = { kind: 'runninghub:generate', taskId: 'unknown' };
    await keepJob('left', job);
    fail();
    // A missing or refused key says nothing about the task, so the reading fails while the job
    // stays for a later try.
    expect(await ask('delivery:read', 'left')).toMatchObject({ failure: expect.stringContaining('Key') });
    expect(await keptJob('left')).toEqual(job);

    await saveEngineConfigs({ runninghub: { apiKey: 'key-1' } });
    // A single 404 may pass, as a new task can be unknown for a moment, so several in a row are
    // needed before the job counts as over.
    for (let i = 0; i < 5; i++) services.next(refuse(404), /query/);
    expect(await ask('delivery:read', 'left')).toEqual({ answer: { ok: false } });
    expect(await keptJob('left')).toBeNull();
  },
);

/**
 * Carries the state in both places, `status` and `output.task_status`, so one answer fits services
 * of either shape.
 */
const UNDER_WAY = { status: 'RUNNING', output: { task_status: 'RUNNING' } };

test.each<[OrderedJob['kind'], object]>([
  ['runninghub:generate', { prompt: '客厅' }],
  ['topaz302:upscale', { imageDataURL: PNG, targetShortEdge: 64 }],
  ['bailian:panorama-repair', PANORAMA],
])('%s: a job that takes longer than it is waited for can be asked for later', async (kind, request) => {
  await noteDelivery({ id: 'left', note: 'a room' });
  // The service may name what it was given beside a state.
  const stillRuns: Trouble = (exchange) => {
    // The picture that was handed in, repeated in the answer as `input.url`; undefined where no
    // `enhance` request was sent. It must not be taken for the result.
    const given = services.requests.find(({ path }) => path.includes('enhance'))?.body.image;
    return (QUESTION.test(exchange.request.path) ? say({ ...UNDER_WAY, input: { url: given } }) : send)(exchange);
  };
  // Holds for every request until it is set back, so each question hears of a running task until
  // the job's time is up.
  services.usual = stillRuns;
  const answer = await ask(kind, { ...request, delivery: 'left' });
  // Searched as text, because the time-out can stand in a thrown failure or in an answer's
  // `about`.
  expect(JSON.stringify(answer)).toContain('time-out');
  expect(await listDeliveries()).toMatchObject([{ id: 'left', isKept: false, isAtService: true }]);

  services.usual = send;
  // Lets the first later question hear once more of a running task, with the given picture beside
  // the state, before the usual answers follow.
  if (kind.startsWith('topaz')) services.next(stillRuns, QUESTION);
  expect(await ask('delivery:read', 'left')).toMatchObject({ answer: { ok: true } });
  const pictures = services.requests.filter(({ path }) => path.startsWith('/files/'));
  // One order in all, and no request below `/files/`: the picture that was handed in was never
  // fetched as the result.
  expect([orders().length, pictures]).toEqual([1, []]);
  expect(await listDeliveries()).toMatchObject([{ isKept: true, isAtService: false }]);
});

test('an enlarged picture without an address that cannot be fetched for a minute is asked for later', async () => {
  await noteDelivery({ id: 'left', note: 'a room' });
  services.next(say({ status: 'Completed' }), QUESTION);
  // Seven failures in turn: 503 for even `i`, four times, and a broken connection for odd `i`,
  // three times.
  for (let i = 0; i < 7; i++) services.next(i % 2 ? hangUp : refuse(503), /download/);
  const answer = await ask('topaz302:upscale', { imageDataURL: PNG, targetShortEdge: 64, delivery: 'left' });
  // `worked` is infinite because the service had finished its work; only the fetching failed.
  const about = { failure: 'broken', worked: Number.POSITIVE_INFINITY };
  expect(answer).toMatchObject({ answer: { ok: false, about } });
  expect(await listDeliveries()).toMatchObject([{ isAtService: true }]);
  expect(await ask('delivery:read', 'left')).toMatchObject({ answer: { ok: true } });
  expect(orders()).toHaveLength(1);
});

test('an enlarged picture that cannot be fetched now is named by its address', async () => {
  // Only the fetching is refused, so the job still succeeds and answers the address in place of
  // the data.
  services.next(refuse(403), /pictures/);
  const answer = await ask('topaz302:upscale', { imageDataURL: PNG, targetShortEdge: 64, delivery: 'left' });
  expect(answer).toMatchObject({ answer: { ok: true, dataURL: expect.stringMatching(/^https:.*png$/) } });
  expect(String((await readDelivery('left'))?.body)).toMatch(/"url":"https:/);
});

test('a job is on the disk as long as it runs, and leaves its answer or nothing', async () => {
  const seen = vi.fn();
  const baseURL = 'https://www.runninghub.cn';
  // An address of its own in the settings, so the kept job can be seen to carry it along with the
  // task id.
  await saveEngineConfigs({ runninghub: { apiKey: 'key-1', baseURL } });
  services.next(async (exchange) => {
    seen(await keptJob('left'));
    await say({ status: 'FAILED' })(exchange);
  }, /query/);
  expect(await ask('runninghub:generate', { prompt: '客厅', delivery: 'left' })).toHaveProperty('failure');
  expect(seen).toHaveBeenCalledExactlyOnceWith({ kind: 'runninghub:generate', taskId: expect.any(String), baseURL });
  // The service itself called the task failed, which is final: nothing is left to follow, and the
  // answer says so without a `failure`.
  expect(await ask('delivery:read', 'left')).toEqual({ answer: { ok: false } });

  expect(await ask('runninghub:generate', { prompt: '客厅', delivery: 'left' })).toHaveProperty('answer');
  expect(await keptJob('left')).toBeNull();
  expect(await ask('delivery:read', 'left')).toMatchObject({ answer: { ok: true } });
  // The failed order and the one after it: a job that is over does not keep its delivery from
  // being used again.
  expect(orders()).toHaveLength(2);
});

test.each<[OrderedJob['kind'], object, isEnded: boolean]>([
  ['runninghub:panorama-repair', { ...PANORAMA, appId: '1', imageNodeId: '2' }, false],
  ['bailian:panorama-repair', PANORAMA, false],
  ['replicate:lama-repair', PANORAMA, true],
])('%s: what is cancelled can still be had, unless the service ends it', async (kind, request, isEnded) => {
  // Cancels while the request is still open and only then lets the service answer, so the answer
  // meets a job that nobody waits for.
  const cancelAt =
    (call: string): Trouble =>
    async (exchange) => {
      ipcMain.emit('request:cancel', event, call);
      await send(exchange);
    };
  // Also while it is being ordered, when nobody knows yet whether the service has taken it on.
  for (const step of isEnded ? [QUESTION] : [QUESTION, ORDER]) {
    services.next(cancelAt('call-1'), step);
    expect(await ask(kind, { ...request, delivery: 'left' }, 'call-1')).toHaveProperty('failure');
    // The page was told of a failure, yet the delivery still gives the picture, unless the service
    // has ended the task.
    expect(await ask('delivery:read', 'left')).toMatchObject({ answer: { ok: !isEnded } });
    await dropDelivery('left');
  }
  if (isEnded) return;
  // The loop above has ordered already, so only the difference from here on counts.
  const before = orders().length;
  const early = ask(kind, { ...request, delivery: 'left' }, 'call-2');
  // Sent in the same turn as the request, before the job can have ordered anything. No further
  // order may follow, and the delivery has nothing to give.
  ipcMain.emit('request:cancel', event, 'call-2');
  await early;
  expect([orders().length, await ask('delivery:read', 'left')]).toEqual([before, { answer: { ok: false } }]);
});
