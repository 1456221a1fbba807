import { EventEmitter } from 'node:events';
import { Readable } from 'node:stream';
import { app } from './app.js';
import { ask, inWordsOfChromium } from './web.js';

const REDIRECTS = [301, 302, 303, 307, 308];
/** Chromium writes these itself, and sends nothing for whoever names one. */
const RESTRICTED = /^(content-length|host|trailer|te|upgrade|cookie2|keep-alive|transfer-encoding)$/i;

/**
 * One request of the main process. Its redirects are only told, as for one that asks to decide them itself.
 * @implements {Pick<Electron.ClientRequest, 'abort'>}
 */
class ClientRequest extends EventEmitter {
  #options;
  #session;
  #ending = new AbortController();
  #hasLeft = false;

  /** @param {Electron.ClientRequestConstructorOptions} options */
  constructor({ url = '', method = 'GET', headers = {}, session }) {
    super();
    app.refuseBeforeReady('net');
    this.#options = { url, method, headers };
    this.#session = /** @type {{ road?: import('undici').Dispatcher } | undefined} */ (
      /** @type {unknown} */ (session)
    );
  }

  /** @param {string | Buffer} [body] */
  end(body) {
    this.#send(body).catch((failure) => {
      this.#hasLeft = !neverConnected(failure);
      if (!this.#ending.signal.aborted) this.emit('error', failure);
      this.emit('close');
    });
    return this;
  }

  /** Known once the request has failed. */
  getUploadProgress() {
    return { active: true, started: this.#hasLeft, current: 0, total: 0 };
  }

  abort() {
    if (this.#ending.signal.aborted) return;
    this.#ending.abort();
    this.emit('abort');
  }

  /** @param {string | Buffer} [body] */
  async #send(body) {
    const { url, ...options } = this.#options;
    if (Object.keys(options.headers).some((name) => RESTRICTED.test(name)))
      throw new Error('net::ERR_INVALID_ARGUMENT');
    const headers = { 'user-agent': app.userAgentFallback, ...options.headers };
    const sent = /** @type {RequestInit} */ ({
      ...options,
      headers,
      body,
      redirect: 'manual',
      signal: this.#ending.signal,
    });
    const answer = await ask(url, sent, this.#session?.road);
    const next = answer.headers.get('location');
    if (next && REDIRECTS.includes(answer.status)) {
      await answer.body?.cancel();
      this.emit('redirect', answer.status, options.method, new URL(next, url).href, {});
      throw new Error('Redirect was cancelled');
    }
    this.emit('response', this.#asMessage(answer));
  }

  /** Nothing more comes from the server than is read here. @param {Response} answer */
  #asMessage(answer) {
    const message = Readable.from(partsOf(answer), { objectMode: false });
    message.on('close', () => this.emit('close'));
    return Object.assign(message, { statusCode: answer.status, headers: Object.fromEntries(answer.headers) });
  }
}

/** @param {Response} answer */
async function* partsOf({ body }) {
  try {
    for await (const part of /** @type {any} */ (body ?? [])) yield Buffer.from(part);
  } catch (failure) {
    throw inWordsOfChromium(failure);
  }
}

/** Whether the way to the server was never open, or not yet secure. @param {unknown} failure @returns {boolean} */
function neverConnected(failure) {
  if (!(failure instanceof Error)) return false;
  return /^connect |before secure/.test(failure.message) || neverConnected(failure.cause);
}

export const net = {
  /** @param {string | Request} target @param {RequestInit} [options] */
  fetch: (target, options) => ask(target, options),
  /** @param {Electron.ClientRequestConstructorOptions} options */
  request: (options) => new ClientRequest(options),
};
