/*
 * Runs downloads against a real server on this machine, whose behaviour each test sets through a
 * shared variable before it asks. Every test gets a fresh folder, so what it finds there shows
 * whether a failed download left something behind and whether a finished one replaced the right
 * file.
 */
import { createHash } from 'node:crypto';
import { existsSync, linkSync, mkdtempSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { askServer } from './ask-server';
import { downloadFile, type FileDownload } from './download-file';

const MEGABYTE = Buffer.alloc(2 ** 20, 'virda');

setFlagsFromString('--expose-gc');
/**
 * The flag is set while the process already runs, so the collector is fetched from a new context,
 * which is created with it.
 */
const collectGarbage: () => void = runInNewContext('gc');

/** How the server answers. */
let answer: (response: ServerResponse) => void;
const server = createServer((_request, response) => answer(response));
await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/setup.exe`;
afterAll(() => server.close().closeAllConnections());

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'download-'));
  return () => void vi.useRealTimers();
});

const path = () => join(folder, 'setup.exe');
const download = (more: Partial<FileDownload> = {}) =>
  downloadFile({ url, path: path(), most: 2 ** 30, limit: 60_000, ...more });

/** So many megabytes, or without an end, as fast as they are taken. */
function send(response: ServerResponse, megabytes = Number.POSITIVE_INFINITY): void {
  let sent = 0;
  const more = () => {
    // A false from write means that the buffer is full, not that the part was refused: it is
    // already counted, and the drain event goes on with the next one. Without this pause an
    // endless body would pile up in the memory of this same process.
    while (sent++ < megabytes) if (!response.write(MEGABYTE)) return;
    response.end();
  };
  response.on('drain', more);
  more();
}

test('a file of any size comes with its digest, and takes no more room in memory than a small one', async () => {
  const size = 300 * MEGABYTE.length;
  answer = (response) => {
    response.writeHead(200, { 'content-type': 'application/x-msdownload; a=b', 'content-length': size });
    send(response, 300);
  };
  const told: number[][] = [];
  let most = 0;
  // Buffers lie outside the JavaScript heap, so the heap's size would not show a file that is held
  // whole.
  const held = () => process.memoryUsage().arrayBuffers;
  const progress = (...news: number[]) => {
    told.push(news);
    // A busy machine can leave for long what nobody needs any more.
    if (held() > size / 2) collectGarbage();
    most = Math.max(most, held());
  };
  const done = await download({ progress });
  const digest = createHash('sha256');
  for (let i = 0; i < 300; i++) digest.update(MEGABYTE);
  expect(done).toEqual({ bytes: size, sha256: digest.digest('hex'), type: 'application/x-msdownload' });
  expect(statSync(path()).size).toBe(size);
  // The last part is reported even within the pause between two reports, because the bytes then
  // equal the announced total.
  expect(told.at(-1)).toEqual([size, size]);
  expect(most).toBeLessThan(size / 2);
});

test.each<[what: string, (response: ServerResponse) => void, reason: string, more?: Partial<FileDownload>]>([
  ['a refusal', (response) => response.writeHead(404).end('Not found'), '下载失败：HTTP 404'],
  ['a part of a file', (response) => response.writeHead(206).end('part'), '下载失败：HTTP 206'],
  ['a body without an end', (response) => send(response), '过大', { most: 3 * MEGABYTE.length }],
  ['a body that is announced too large', tooLarge, '过大', { most: 3 * MEGABYTE.length }],
  ['a connection that breaks', (response) => response.write('half', () => response.destroy()), '连接中断'],
  ['a server that falls silent', (response) => response.write('half'), '请求超时', { limit: 500 }],
  ['a file that is not the wanted one', (response) => response.end('other'), 'SHA256', { check: refuseAll }],
])('%s leaves nothing behind, and what was there before stays', async (_what, run, reason, more) => {
  answer = run;
  writeFileSync(path(), 'before');
  await expect(download(more)).rejects.toThrow(reason);
  expect(readdirSync(folder)).toEqual(['setup.exe']);
  expect(readFileSync(path(), 'utf8')).toBe('before');
});

/**
 * Announces a terabyte and sends a few bytes, so only the announced length can make the download
 * fail.
 */
function tooLarge(response: ServerResponse): void {
  response.writeHead(200, { 'content-length': 2 ** 40 }).write('beginning');
}

function refuseAll(): never {
  throw new Error('SHA256');
}

test('a cancelled download ends at once, also while the server sends', async () => {
  answer = (response) => send(response);
  const leaving = new AbortController();
  // The first part is reported at once, so the abort comes while the endless body is still
  // arriving.
  const progress = () => leaving.abort(new Error('cancelled'));
  await expect(download({ signal: leaving.signal, progress })).rejects.toThrow('cancelled');
  expect(readdirSync(folder)).toEqual([]);
});

test('another name of a file in the place of the unfinished file is not followed', async () => {
  const [own, link] = [join(folder, 'own.txt'), `${path()}.tmp`];
  writeFileSync(own, 'own');
  // Both names lead to the same content, so writing into the unfinished file without removing the
  // link first would overwrite own.txt.
  linkSync(own, link);
  answer = (response) => response.end('new');
  await download();
  expect([readFileSync(own, 'utf8'), readFileSync(path(), 'utf8'), existsSync(link)]).toEqual(['own', 'new', false]);
});

test('a server is not called silent while what it has sent is being worked on', async () => {
  // Only the clock of the silence limit is faked; the connection itself needs the other timers to
  // run as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  answer = (response) => response.end(MEGABYTE);
  const bytes = await askServer({ url, limit: 20_000 }, async ({ parts }) => {
    let sum = 0;
    for await (const part of parts) {
      // Thirty seconds pass against a limit of twenty. The limit is stopped before a part is
      // handed over and begins anew when the next one is asked for, so no timer is pending here
      // that could end the request.
      vi.advanceTimersByTime(30_000);
      sum += part.length;
    }
    return sum;
  });
  expect(bytes).toBe(MEGABYTE.length);
});
