import { ipcMain } from 'electron';
import { beforeEach, expect, test, vi } from 'vitest';
import { refuse, silence } from '../../../../dev/services/index.js';
import { PAGE_ORIGIN } from '../../../desktop/main/page-protocol';
import { receiveCancels } from '../../../desktop/main/seam';
import { saveEngineConfigs } from '../../../shell/main/engine-settings';
import { registerServiceRequests } from '..';
import { dropDelivery, keepJob, keptJob, type OrderedJob, readDelivery } from '../deliveries';
import { openServices, PNG } from '../test-services';
import type { Ordering } from './jobs';
import { generateWithRunningHub } from './runninghub/generate';
import { upscaleWithRunningHub } from './runninghub/upscale';
import { openWindow } from './test-window';
import { upscaleWithTopaz } from './topaz';

vi.mock('../pause', () => import('../test-pause'));

const services = await openServices({ runninghub: { apiKey: 'key-1' }, topaz302: { apiKey: 'key-2' } });
registerServiceRequests();
receiveCancels();
beforeEach(() => dropDelivery('left'));

/** What the main process answers to the page. */
function ask(name: string, payload: unknown, call?: string): Promise<unknown> {
  return (ipcMain as unknown as { answer(...request: unknown[]): Promise<unknown> }).answer(name, event, [
    payload,
    call,
  ]);
}
const event = { senderFrame: { url: `${PAGE_ORIGIN}/`, parent: null }, sender: openWindow().page };

const ORDER = /to-image|ai-app|enhance/;
const orders = () => services.requests.filter(({ path }) => ORDER.test(path));

test.each<[OrderedJob['kind'], (work: ReturnType<typeof openWindow>['work'] & Ordering) => Promise<unknown>]>([
  ['runninghub:generate', (work) => generateWithRunningHub({}, work)],
  ['runninghub:upscale', (work) => upscaleWithRunningHub({ imageDataURL: PNG }, work)],
  ['topaz302:upscale', (work) => upscaleWithTopaz({ imageDataURL: PNG, targetShortEdge: 64 }, work)],
])('%s: a job that the application has left by ending is followed on, and not ordered again', async (kind, run) => {
  const ordered = async (taskId: string) => {
    await keepJob('left', { kind, taskId });
    throw new Error('the application has ended');
  };
  await run({ ...openWindow().work, ordered }).catch(() => {});
  expect(await ask('delivery:read', 'left')).toMatchObject({ answer: { ok: true, reply: { status: 200 } } });
  expect(orders()).toHaveLength(1);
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
    expect(await ask('delivery:read', 'left')).toMatchObject({ failure: expect.stringContaining('Key') });
    expect(await keptJob('left')).toEqual(job);

    saveEngineConfigs({ runninghub: { apiKey: 'key-1' } });
    for (let i = 0; i < 5; i++) services.next(refuse(404), /query/);
    expect(await ask('delivery:read', 'left')).toEqual({ answer: { ok: false } });
    expect(await keptJob('left')).toBeNull();
  },
);

test('an enlarged picture that cannot be fetched now is named by its address', async () => {
  services.next(refuse(403), /pictures/);
  const answer = await ask('topaz302:upscale', { imageDataURL: PNG, targetShortEdge: 64, delivery: 'left' });
  expect(answer).toMatchObject({ answer: { ok: true, dataURL: expect.stringMatching(/^https:.*png$/) } });
  expect(String((await readDelivery('left'))?.body)).toMatch(/"url":"https:/);
});

test('a job is on the disk as long as it runs, and leaves its answer or nothing', async () => {
  const seen = vi.fn();
  const baseURL = 'https://www.runninghub.cn';
  saveEngineConfigs({ runninghub: { apiKey: 'key-1', baseURL } });
  services.next(async (exchange) => {
    seen(await keptJob('left'));
    await refuse(403)(exchange);
  }, /query/);
  expect(await ask('runninghub:generate', { prompt: '客厅', delivery: 'left' })).toHaveProperty('failure');
  expect(seen).toHaveBeenCalledExactlyOnceWith({ kind: 'runninghub:generate', taskId: expect.any(String), baseURL });
  expect(await ask('delivery:read', 'left')).toEqual({ answer: { ok: false } });

  // A page that has cancelled it asks at once whether there is something all the same.
  services.next(silence, /query/);
  const cancelled = ask('runninghub:generate', { prompt: '客厅', delivery: 'left' }, 'call-1');
  await vi.waitFor(async () => expect(await keptJob('left')).not.toBeNull());
  ipcMain.emit('request:cancel', event, 'call-1');
  expect(await ask('delivery:read', 'left')).toEqual({ answer: { ok: false } });
  expect(await cancelled).toHaveProperty('failure');

  expect(await ask('runninghub:generate', { prompt: '客厅', delivery: 'left' })).toHaveProperty('answer');
  expect(await keptJob('left')).toBeNull();
  expect(await ask('delivery:read', 'left')).toMatchObject({ answer: { ok: true } });
  expect(orders()).toHaveLength(3);
});
