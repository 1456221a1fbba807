import { expect, test, vi } from 'vitest';
import { z } from 'zod';
import { PAGE_ORIGIN } from './page-protocol';
import { handle } from './seam';

type Handler = (event: unknown, payload: unknown) => Promise<unknown>;
const handlers = vi.hoisted(() => new Map<string, Handler>());
vi.mock('electron', () => ({
  ipcMain: { handle: (name: string, handler: Handler) => handlers.set(name, handler) },
  protocol: {},
}));

const page = { url: `${PAGE_ORIGIN}/index.html`, parent: null };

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
  expect(await handlers.get('project:list')?.({ senderFrame }, payload)).toEqual(reply);
  expect(run).toHaveBeenCalledTimes('answer' in reply ? 1 : 0);
});

test("a request that fails on a full disk says so in the user's words", async () => {
  handle('project:list', z.string(), () => {
    throw Object.assign(new Error('ENOSPC: no space left on device, write'), { code: 'ENOSPC' });
  });
  expect(await handlers.get('project:list')?.({ senderFrame: page }, 'client-1')).toEqual({ failure: '磁盘空间不足' });
});
