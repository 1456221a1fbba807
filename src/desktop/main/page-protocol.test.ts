/*
 * Calls the page's request handler directly, with no window. The spy on `protocol.handle` keeps
 * the function that `servePage` registers in `beforeAll`, and both tables of cases send their
 * requests to it. The files are real ones in a temporary folder, one of them beside the served
 * folder.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { protocol } from 'electron';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { PAGE_ORIGIN, servePage } from './page-protocol';

const folder = mkdtempSync(join(tmpdir(), 'virda-page-'));
const handle = vi.spyOn(protocol, 'handle').mockImplementation(() => {});

beforeAll(() => {
  mkdirSync(join(folder, 'page'));
  writeFileSync(join(folder, 'page', 'index.html'), 'page');
  writeFileSync(join(folder, 'page', 'worker.js'), 'work');
  writeFileSync(join(folder, 'page', 'start.wav'), 'sound');
  writeFileSync(join(folder, 'secret.txt'), 'secret');
  servePage(join(folder, 'page'), { pictures: async (parts) => new Response(parts.join('|')) });
});
afterAll(() => rmSync(folder, { recursive: true }));

// The URL parser leaves `%2F` alone, so `/..%2Fsecret.txt` reaches the handler whole; decoded and
// joined, it points beside `page` and gets a 404. `/%E5` cannot be decoded, which throws and ends
// the same way.
test.each([
  ['/', 200, 'page'],
  ['/index.html?x#y', 200, 'page'],
  ['/pictures/a%2Fb/%E5%9B%BE.png', 200, 'a/b|图.png'],
  ['/worker.js', 200, 'work'],
  ['/none.js', 404, ''],
  ['/..%2Fsecret.txt', 404, ''],
  ['/a%2F..%2F..%2Fsecret.txt', 404, ''],
  ['/constructor', 404, ''],
  ['/%E5', 404, ''],
])('%s answers %i', async (path, status, text) => {
  const answer = await handle.mock.calls[0]?.[1](new Request(PAGE_ORIGIN + path));
  expect([answer?.status, await answer?.text()]).toEqual([status, text]);
  expect(answer?.headers.get('content-security-policy') ?? '').toContain(
    ['page', 'work'].includes(text) ? "default-src 'none'" : '',
  );
});

// The sound has 5 bytes, so its last index is 4: `3-99` is cut to 3-4, and `5-` starts past the
// end.
test.each([
  ['bytes=0-', 206, 'sound', 'bytes 0-4/5'],
  ['bytes=1-2', 206, 'ou', 'bytes 1-2/5'],
  ['bytes=3-99', 206, 'nd', 'bytes 3-4/5'],
  ['bytes=5-', 416, '', 'bytes */5'],
])('of a sound, %s is answered by %i', async (range, status, text, part) => {
  const answer = await handle.mock.calls[0]?.[1](new Request(`${PAGE_ORIGIN}/start.wav`, { headers: { range } }));
  expect([answer?.status, await answer?.text(), answer?.headers.get('content-range')]).toEqual([status, text, part]);
});
