import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { createServer } from 'node:http';
import { Readable } from 'node:stream';
import { buffer } from 'node:stream/consumers';
import { pipeline } from 'node:stream/promises';
import { app } from './app.js';
import { handlerOf, inApplication, mayBeFetched } from './protocol.js';

/** Below this path a page waits for the answer to a synchronous request. */
export const ANSWERS = '/.stand-in/';

/** What Chromium sends along with each request: any program on this machine can reach the port. */
const pass = { name: 'stand-in', value: randomUUID() };

/** The cookie that lets a page of the application load. @param {string} url as Chromium knows it */
export function passFor(url) {
  return { ...pass, url, httpOnly: true, sameSite: 'Strict' };
}

/** @type {Map<string, (answer: string | Buffer) => void>} */
const waiting = new Map();
/** @type {Map<string, string | Buffer>} */
const ready = new Map();

/**
 * Brings the application's protocol to Chromium; answers the port on which it does.
 * @param {Promise<unknown>} begin nothing is served before this has settled
 */
export async function startPageServer(begin) {
  const server = createServer((request, response) => {
    begin
      .then(() => serve(request, response))
      .catch((failure) => {
        console.error(`[stand-in] ${request.url}:`, failure);
        response.destroy();
      });
  });
  server.listen(0, '127.0.0.1').unref();
  await once(server, 'listening');
  return /** @type {import('node:net').AddressInfo} */ (server.address()).port;
}

/** Answers the synchronous request of that id, which may ask for its answer earlier or later. */
/** @param {string} id @param {string | Buffer} answer */
export function answerSync(id, answer) {
  const give = waiting.get(id);
  if (give) give(answer);
  else ready.set(id, answer);
}

/** @param {import('node:http').IncomingMessage} request @param {import('node:http').ServerResponse} response */
async function serve(request, response) {
  const address = inApplication(`http://${request.headers.host}${request.url}`);
  const handler = handlerOf(address);
  // Any other browser on this machine has to name the port, and another site in this one says where it comes from.
  if (!handler || !['same-origin', 'none', undefined].includes(String(request.headers['sec-fetch-site'] ?? 'none'))) {
    response.writeHead(403).end();
    return;
  }
  const { cookie, ...others } = request.headers;
  if (!cookie?.split('; ').includes(`${pass.name}=${pass.value}`)) {
    // Chromium asks for its first page before it has its pass, and finds it when it asks again.
    const isPage = request.headers['sec-fetch-dest'] === 'document';
    response.writeHead(isPage ? 307 : 403, isPage ? { location: request.url, 'cache-control': 'no-store' } : {}).end();
    return;
  }
  if (request.url?.startsWith(ANSWERS)) {
    // An answer can be secret, and Chromium keeps on the disk what it may.
    response.setHeader('cache-control', 'no-store');
    response.end(await syncAnswer(request.url.slice(ANSWERS.length)));
    return;
  }
  if (request.headers['sec-fetch-dest'] === 'empty' && !mayBeFetched(address)) {
    response.writeHead(403).end();
    return;
  }
  const headers = /** @type {[string, string][]} */ (
    Object.entries({ ...others, 'user-agent': app.userAgentFallback })
  );
  // As in Electron, the application hears of what is sent once all of it is in its memory.
  const body = request.method === 'POST' ? await buffer(request) : undefined;
  const options = /** @type {RequestInit} */ ({ method: request.method, headers, body });
  const answer = await handler(new Request(address, options));
  if (request.headers.range && answer.status === 200) throw new Error('Electron plays only what is answered by 206');
  // Electron keeps no such answers. Chromium would, and refuses large ones to all but the first of several readers.
  response.writeHead(answer.status, { ...Object.fromEntries(answer.headers), 'cache-control': 'no-store' });
  if (!answer.body) response.end();
  else await pipeline(Readable.fromWeb(/** @type {any} */ (answer.body)), response).catch(ignoreLeaving);
}

/** @param {string} id @returns {Promise<string | Buffer>} */
async function syncAnswer(id) {
  const answer = ready.get(id);
  ready.delete(id);
  if (answer !== undefined) return answer;
  return new Promise((resolve) => waiting.set(id, resolve)).finally(() => waiting.delete(id));
}

// A page that no longer wants a picture closes the connection.
/** @param {NodeJS.ErrnoException} failure */
function ignoreLeaving(failure) {
  if (failure.code !== 'ERR_STREAM_PREMATURE_CLOSE') throw failure;
}
