import { type OutgoingHttpHeaders, request } from 'node:http';
import { text } from 'node:stream/consumers';
import { expect, test } from 'vitest';
import { startPageServer } from './page-server.js';
import { protocol } from './protocol.js';

protocol.handle('fix', ({ url, headers }) => new Response(`${url} ${headers.get('range')}`, { status: 206 }));

test('only the application’s own page is served', async () => {
  const port = await startPageServer(Promise.resolve());
  const get = (headers: OutgoingHttpHeaders) =>
    new Promise<[number | undefined, string]>((resolve) => {
      request({ port, host: '127.0.0.1', path: '/a%20b?c', headers }, async (answer) =>
        resolve([answer.statusCode, await text(answer)]),
      ).end();
    });
  const host = 'app.fix.localhost';
  expect(await get({ host, range: 'bytes=0-' })).toEqual([206, 'fix://app/a%20b?c bytes=0-']);
  for (const headers of [
    { host: `127.0.0.1:${port}` },
    { host: `${host}:${port}` },
    { host: 'app.other.localhost' },
    { host: 'evil.example' },
    { host, 'sec-fetch-site': 'cross-site' },
  ]) {
    expect(await get(headers)).toEqual([403, '']);
  }
});
