/*
 * Plays both sides of the channel between page and main process. The mocked `ipcMain` puts what
 * `handle` and `receiveCancels` register into two maps, from which the tests call it with events
 * of their own. Each test registers `project:list` anew, which replaces the handler of the one
 * before.
 */
import { expect, test, vi } from 'vitest';
import { z } from 'zod';
import { PAGE_ORIGIN } from './page-protocol';
import { handle, receiveCancels } from './seam';

type Handler = (event: unknown, payload: unknown, call?: string) => Promise<unknown>;
/**
 * `vi.mock` is moved above the imports, so the maps its factory uses have to be made there too.
 */
const { handlers, listeners } = vi.hoisted(() => ({
  handlers: new Map<string, Handler>(),
  listeners: new Map<string, (event: unknown, payload: unknown) => void>(),
}));
vi.mock('electron', () => ({
  ipcMain: {
    handle: (name: string, handler: Handler) => handlers.set(name, handler),
    on: (name: string, listener: (event: unknown, payload: unknown) => void) => listeners.set(name, listener),
  },
  protocol: {},
}));

const page = { url: `${PAGE_ORIGIN}/index.html`, parent: null };

// The other origin begins with the page's own text and differs only before the slash, so a
// comparison without that slash would let it in.
test.each([
  ['the page', page, 'client-1', { answer: ['client-1'] }],
  ['a frame in the page', { ...page, parent: page }, 'client-1', { failure: '请求 project:list 不是来自应用窗口' }],
  [
    'another origin',
    { ...page, url: `${PAGE_ORIGIN}.example/` },
    '1',
    { failure: expect.stringContaining('不是来自') },
  ],
  ['a frame that has gone', null, 'client-1', { failure: expect.stringContaining('不是来自') }],
  ['the page, wrongly', page, { id: 1 }, { failure: '请求 project:list 的参数无效' }],
])('a request of %s', async (_, senderFrame, payload, reply) => {
  const run = vi.fn((id: string) => [id] as never);
  handle('project:list', z.string(), run);
  // The reply to a failure also has an `about` that is undefined here; `toEqual` passes over it.
  expect(await handlers.get('project:list')?.({ senderFrame }, payload)).toEqual(reply);
  expect(run).toHaveBeenCalledTimes('answer' in reply ? 1 : 0);
});

test("a request that fails on a full disk says so in the user's words", async () => {
  handle('project:list', z.string(), () => {
    throw Object.assign(new Error('ENOSPC: no space left on device, write'), { code: 'ENOSPC' });
  });
  expect(await handlers.get('project:list')?.({ senderFrame: page }, 'client-1')).toEqual({ failure: '磁盘空间不足' });
});

test('a request that lasts tells its page how far it is, and ends when the page cancels it', async () => {
  const send = vi.fn();
  const event = { senderFrame: page, sender: { send, isDestroyed: () => false } };
  receiveCancels();
  handle('project:list', z.string(), async (_, { signal, report }) => {
    report('half' as never);
    await new Promise((_resolve, reject) => signal.addEventListener('abort', () => reject(new Error('cancelled'))));
    return [];
  });
  const reply = handlers.get('project:list')?.(event, 'client-1', 'call-1');
  // The payload is checked asynchronously, so `run` starts later. It reports and adds its abort
  // listener without a pause between, so a cancel sent after this cannot come too early.
  await vi.waitFor(() =>
    expect(send).toHaveBeenCalledExactlyOnceWith('request:progress', { call: 'call-1', progress: 'half' }),
  );
  listeners.get('request:cancel')?.(event, 'call-of-another');
  listeners.get('request:cancel')?.(event, 'call-1');
  expect(await reply).toEqual({ failure: 'cancelled' });
});
