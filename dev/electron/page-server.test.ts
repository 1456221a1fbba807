import { type OutgoingHttpHeaders, request } from 'node:http';
import { text } from 'node:stream/consumers';
import { expect, test } from 'vitest';
import { passFor, startPageServer } from './page-server.js';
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
  const { name, value } = passFor(`http://${host}/`);
  // The pass comes second, so it must be found among other cookies.
  const cookie = `other=1; ${name}=${value}`;
  expect(await get({ host, cookie, range: 'bytes=0-' })).toEqual([206, 'fix://app/a%20b?c bytes=0-']);
  // Without the pass, a document request is redirected; the first case below, which names no
  // destination, gets 403.
  expect(await get({ host, 'sec-fetch-dest': 'document' })).toEqual([307, '']);
  // A valid pass does not make up for a wrong host, even the right name with the port added, or
  // for a cross-site origin.
  for (const headers of [
    { host },
    { host, cookie: `${name}=guessed` },
    { host: `127.0.0.1:${port}`, cookie },
    { host: `${host}:${port}`, cookie },
    { host: 'app.other.localhost', cookie },
    { host: 'evil.example', cookie },
    { host, cookie, 'sec-fetch-site': 'cross-site' },
  ]) {
    expect(await get(headers)).toEqual([403, '']);
  }
});
