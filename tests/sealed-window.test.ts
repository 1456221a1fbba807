/*
 * Tries from inside the page what a sealed window has to refuse: modules of Node, unknown or
 * malformed requests, calls from a frame, addresses outside, inline scripts, the user's location
 * and leaving the page. The attempts are gathered into one object, so a single comparison shows
 * each that got through. A local server records whoever reaches it, which tells a refused request
 * from one that was sent and then failed.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import type { createImageRuntime } from '../src/canvas/stage/media/image-runtime';
import { startStudio } from './driver';

/**
 * The import above brings in a type and no code; the runtime itself is the one that the page has
 * put on `window`.
 */
declare global {
  interface Window {
    VDImageRuntime: { create: typeof createImageRuntime };
  }
}

/** A server that would answer anybody, and says who asked. */
async function openServer(): Promise<{ address: string; asked: string[] }> {
  const asked: string[] = [];
  const server = createServer((request, response) => {
    asked.push(request.url ?? '');
    // Any origin may read the answer, so a failed fetch cannot be blamed on this server.
    response.setHeader('access-control-allow-origin', '*').end();
  }).listen(0, '127.0.0.1');
  onTestFinished(() => void server.close());
  // Port 0 lets the system choose a free one, which is known only once the server listens.
  await once(server, 'listening');
  return { address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`, asked };
}

test('the window reaches nothing but its own origin and the requests meant for it', async () => {
  const { page, errors } = await startStudio();
  const home = page.url();
  const server = await openServer();

  const seen = await page.evaluate(async (outside) => {
    // Starting `run` within a promise turns an immediate throw into a rejection too. Success also
    // becomes text, so an opening shows up in the comparison as `answered` with its content.
    const refusal = (run: () => unknown) =>
      Promise.resolve()
        .then(run)
        .then(
          (answer) => `answered ${JSON.stringify(answer)}`,
          (failure) => String(failure?.message ?? failure),
        );
    // An empty frame has the page's origin. Without a screen, it can reach the main process like a preload script.
    const frame = document.body.appendChild(document.createElement('iframe'));
    const inFrame = frame.contentWindow as unknown as { ipcRenderer: { invoke(name: string): Promise<unknown> } };
    const script = document.createElement('script');
    script.textContent = 'window.ranInline = true';
    document.body.append(script);
    return {
      node: ['require', 'process', 'module', 'Buffer'].filter((name) => name in window),
      unknownName: await refusal(() => window.desktop.request('files:read', '/etc/passwd')),
      wrongPayload: await refusal(() => window.desktop.request('canvas:load', { path: 7 })),
      fromFrame: await refusal(() => inFrame.ipcRenderer.invoke('account:list')),
      outside: await refusal(() => fetch(`${outside}/page`)),
      fromWorker: await refusal(() => {
        // The reader hands over an address outside, so the runtime has to try to load it by its
        // own means.
        const read = async () => ({ ok: true, url: `${outside}/worker` });
        return window.VDImageRuntime.create({ read }).getThumb('a.jpg');
      }),
      ranInline: 'ranInline' in window,
      mayLocate: (await navigator.permissions.query({ name: 'geolocation' })).state,
    };
  }, server.address);
  expect(seen).toEqual({
    node: [],
    unknownName: expect.stringContaining('No handler registered'),
    wrongPayload: 'answered {"failure":"请求 canvas:load 的参数无效"}',
    fromFrame: 'answered {"failure":"请求 account:list 不是来自应用窗口"}',
    outside: 'Failed to fetch',
    fromWorker: '无法读取图片 a.jpg',
    ranInline: false,
    mayLocate: 'denied',
  });
  expect(server.asked).toEqual([]);

  await page.evaluate(() => {
    window.open('https://example.com/');
    location.href = 'https://example.com/';
  });
  // The address is right at first in any case; without the wait the check could pass before a
  // navigation had begun.
  await page.waitForTimeout(1000);
  const pages = () => page.context().pages();
  await expect.poll(() => pages().map((open) => open.url())).toEqual([home]);

  // What the browser refused stands in its console; that is what this test is about.
  errors.length = 0;
});
