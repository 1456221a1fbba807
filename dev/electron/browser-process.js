import { spawn } from 'node:child_process';
import { EventEmitter } from 'node:events';
import { createInterface } from 'node:readline';
import { findChromium } from '../chromium.js';
import { onScreen } from './screen.js';

/** What would cost a start a second of computing, for parts of the browser that nobody sees here. */
const UNWANTED = [
  'GlobalMediaControls',
  'HttpsUpgrades',
  'MediaRouter',
  'OptimizationHints',
  'SpareRendererForSitePerProcess',
  'Translate',
  'WebUIOmniboxAimPopup',
  'WebUIOmniboxFullPopup',
  'WebUIOmniboxPopup',
];

const SWITCHES = [
  '--remote-debugging-pipe',
  '--no-first-run',
  '--no-default-browser-check',
  // Chromium refuses to run as root in its sandbox, and many a machine for tests lets nobody else have one.
  ...(process.getuid?.() === 0 || !onScreen ? ['--no-sandbox'] : []),
  '--test-type',
  '--hide-crash-restore-bubble',
  '--disable-background-networking',
  '--disable-breakpad',
  '--disable-component-update',
  '--disable-default-apps',
  '--disable-extensions',
  // In Electron, the application alone decides on the windows that its pages open.
  '--disable-popup-blocking',
  `--disable-features=${UNWANTED}`,
  '--disable-search-engine-choice-screen',
  '--disable-sync',
  '--metrics-recording-only',
  '--no-service-autorun',
  '--password-store=basic',
  '--use-mock-keychain',
];

/**
 * One running Chromium. It is spoken to over a pipe and ends by itself when the pipe does: it never outlives this
 * process, however that ends. Its events are emitted by their names, with the parameters; those of a session go to
 * whoever follows that.
 */
export class BrowserProcess extends EventEmitter {
  #child;
  #lastId = 0;
  /** @type {Map<number, { resolve: (result: any) => void, reject: (failure: Error) => void }>} */
  #waiting = new Map();
  /** @type {Map<string, (event: string, params: any) => void>} */
  #followers = new Map();
  /** @type {Buffer[]} */
  #parts = [];
  #over = false;

  /** @param {string[]} switches */
  constructor(switches) {
    super();
    const program = findChromium();
    if (!program) throw new Error('No Chromium is installed');
    this.#child = spawn(program, [...SWITCHES, ...switches], {
      stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
      env: withUTF8(process.env),
      // Ctrl+C in the terminal is for the application, which then closes its window itself.
      detached: true,
    });
    const [, , errors, , answers] = this.#child.stdio;
    /** @type {import('node:stream').Readable} */ (answers).on('data', (part) => this.#read(part));
    createInterface({ input: /** @type {import('node:stream').Readable} */ (errors) }).on('line', (line) =>
      this.#notice(line),
    );
    this.#pipe.on('error', () => {});
    /** Settles when the program has ended. */
    this.ended = new Promise((resolve) => {
      this.#child.once('error', resolve);
      this.#child.once('exit', (_code, signal) => {
        // It has crashed, or somebody has ended it.
        if (signal) console.error(`[stand-in] Chromium ended by ${signal}`);
        resolve(undefined);
      });
    }).then(() => {
      this.#over = true;
      for (const { reject } of this.#waiting.values()) reject(new Error('Chromium has ended'));
      this.#waiting.clear();
      this.emit('ended');
    });
  }

  get #pipe() {
    return /** @type {import('node:stream').Writable} */ (this.#child.stdio[3]);
  }

  /** @param {string} method @param {object} [params] @param {string} [sessionId] @returns {Promise<any>} */
  send(method, params = {}, sessionId) {
    if (this.#over) return Promise.reject(new Error('Chromium has ended'));
    const id = ++this.#lastId;
    return new Promise((resolve, reject) => {
      this.#waiting.set(id, { resolve, reject });
      this.#pipe.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    });
  }

  /** @param {string} sessionId @param {(event: string, params: any) => void} receive */
  follow(sessionId, receive) {
    this.#followers.set(sessionId, receive);
  }

  /** @param {Buffer} part */
  #read(part) {
    let start = 0;
    for (let end = part.indexOf(0); end >= 0; end = part.indexOf(0, start)) {
      this.#parts.push(part.subarray(start, end));
      start = end + 1;
      const message = Buffer.concat(this.#parts).toString();
      this.#parts = [];
      this.#receive(JSON.parse(message));
    }
    if (start < part.length) this.#parts.push(part.subarray(start));
  }

  /** @param {any} message */
  #receive({ id, method, params, sessionId, result, error }) {
    if (id === undefined) {
      if (method === 'Target.detachedFromTarget') this.#followers.delete(params.sessionId);
      if (sessionId) this.#followers.get(sessionId)?.(method, params);
      else this.emit(method, params);
      return;
    }
    const caller = this.#waiting.get(id);
    this.#waiting.delete(id);
    if (error) caller?.reject(new Error(error.message));
    else caller?.resolve(result);
  }

  // Some things Chromium tells nobody but its log.
  /** @param {string} line */
  #notice(line) {
    if (line.startsWith('DevTools listening')) console.error(line);
    const gpuEnd = /GPU process exited unexpectedly: exit_code=(-?\d+)/.exec(line);
    if (gpuEnd) this.emit('gpu-gone', Number(gpuEnd[1]));
  }
}

/**
 * Without a locale, as on many servers, Chromium finds no file whose name is not plain English.
 * @param {NodeJS.ProcessEnv} env
 */
function withUTF8(env) {
  const locale = env.LC_ALL || env.LC_CTYPE || env.LANG || '';
  return process.platform !== 'linux' || /utf-?8/i.test(locale) ? env : { ...env, LC_ALL: 'C.UTF-8' };
}
