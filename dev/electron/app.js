import { spawn } from 'node:child_process';
import { EventEmitter } from 'node:events';
import { existsSync } from 'node:fs';
import { dirname } from 'node:path';
import { pathToFileURL } from 'node:url';
import { Worker } from 'node:worker_threads';
import { applicationDescription, applicationFolder, platformPath } from './app-paths.js';
import { preventable } from './event.js';
import { takeInstanceLock } from './instance-lock.js';
import { openWindows } from './windows.js';

/**
 * The running application, from its start to its end.
 * @implements {Pick<Electron.App, 'isPackaged' | 'getName' | 'setName' | 'getVersion' | 'getAppPath' | 'getPath' | 'setPath' | 'setAppUserModelId' | 'userAgentFallback' | 'disableHardwareAcceleration' | 'requestSingleInstanceLock' | 'isReady' | 'whenReady' | 'relaunch' | 'quit' | 'exit'>}
 */
class App extends EventEmitter {
  isPackaged = false;
  #folder = applicationFolder(process.cwd());
  #name = '';
  #userAgent = '';
  /** @type {Map<string, string>} */
  #paths = new Map();
  /** @type {Promise<void>} */
  #ready = new Promise((resolve) => {
    this.once('ready', () => resolve());
  });
  #isReady = false;
  #isStarting = false;
  #holdsLock = false;
  #quitting = false;
  /** @type {Set<Promise<unknown>>} */
  #lastWork = new Set();

  commandLine = {
    /** @type {string[]} */
    switches: [],
    /** @param {string} name @param {string} [value] */
    appendSwitch(name, value) {
      this.switches.push(value === undefined ? `--${name}` : `--${name}=${value}`);
    },
  };

  getName() {
    const { productName, name } = applicationDescription(this.#folder);
    return this.#name || productName || name;
  }

  /** @param {string} name */
  setName(name) {
    this.#name = name;
  }

  getVersion() {
    return applicationDescription(this.#folder).version ?? '';
  }

  getAppPath() {
    return this.#folder;
  }

  /** @param {string} name */
  getPath(name) {
    return this.#paths.get(name) ?? platformPath(name, this.getName());
  }

  /** @param {string} name @param {string} path */
  setPath(name, path) {
    if (!existsSync(path)) throw new Error(`Failed to set path: there is no ${path}`);
    this.#paths.set(name, path);
  }

  /** The application's name stands in it without its spaces, and otherwise as it is. */
  get userAgentFallback() {
    const name = this.getName().replaceAll(' ', '');
    return (
      this.#userAgent || `Mozilla/5.0 (KHTML, like Gecko) ${name}/${this.getVersion()} Chrome/140.0.0.0 Safari/537.36`
    );
  }

  set userAgentFallback(text) {
    this.#userAgent = text;
  }

  setAppUserModelId() {}

  disableHardwareAcceleration() {
    if (this.#isReady) throw new Error('app.disableHardwareAcceleration() can only be called before app is ready');
    this.commandLine.appendSwitch('disable-gpu');
  }

  requestSingleInstanceLock() {
    if (this.#holdsLock) return true;
    const lock = takeInstanceLock(this.getPath('userData'), ({ argv, folder }) => {
      this.emit('second-instance', {}, argv, folder, null);
    });
    if (lock === 'held') this.#holdsLock = true;
    else this.waitFor(lock);
    return this.#holdsLock;
  }

  isReady() {
    return this.#isReady;
  }

  whenReady() {
    return this.#ready;
  }

  /**
   * Most of Electron fails before it is ready. Where no application was started, as in the tests of single modules,
   * nothing waits for that.
   * @param {string} what
   */
  refuseBeforeReady(what) {
    if (this.#isStarting) throw new Error(`${what} can only be used after the app is ready`);
  }

  /** Starts the application again once this process has ended. */
  relaunch() {
    process.once('exit', () => {
      spawn(process.execPath, [...process.execArgv, ...process.argv.slice(1)], { detached: true, stdio: 'ignore' });
    });
  }

  /** Asks the application and its windows, and ends the process when none of them holds it back. */
  quit() {
    if (this.#quitting) return;
    const before = preventable();
    this.emit('before-quit', before);
    if (before.defaultPrevented) return;
    this.#quitting = true;
    for (const window of openWindows) window.close();
    if (this.#quitting && openWindows.size === 0) this.#finishQuit();
  }

  /** Ends the process without asking anybody. */
  async exit(code = 0) {
    this.#quitting = true;
    for (const window of openWindows) window.destroy();
    this.emit('quit', {}, code);
    await Promise.all(this.#lastWork);
    process.exit(code);
  }

  /** Starts the application whose main module is given, and is ready once that has run. @param {string} main */
  async run(main) {
    this.#folder = applicationFolder(dirname(main));
    // A package's archive, or a folder in its place.
    this.isPackaged = this.#folder.endsWith('.asar');
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => this.quit());
    refuseTerminate();
    this.#isStarting = true;
    await import(pathToFileURL(main).href);
    this.#isStarting = false;
    this.#isReady = true;
    this.emit('ready', {});
  }

  /** Ends the application as Windows does when it shuts down: its windows are told, and nobody else. */
  shutDown() {
    const question = preventable();
    for (const window of openWindows) window.emit('query-session-end', question);
    if (question.defaultPrevented) return;
    for (const window of openWindows) window.emit('session-end', {});
    process.exit();
  }

  /** The process does not end before this has settled. @param {Promise<unknown>} work */
  waitFor(work) {
    this.#lastWork.add(work);
    work.finally(() => this.#lastWork.delete(work));
  }

  /** A window holds back its close, and with it the quit. */
  stay() {
    this.#quitting = false;
  }

  windowClosed() {
    if (openWindows.size > 0 || this.#quitting) return;
    if (!this.emit('window-all-closed')) this.quit();
  }

  #finishQuit() {
    const event = preventable();
    this.emit('will-quit', event);
    if (event.defaultPrevented) this.#quitting = false;
    else this.exit();
  }
}

/** Electron's main process ends with a thread that is terminated, on Windows. */
function refuseTerminate() {
  Worker.prototype.terminate = () => {
    console.error('[crash] a thread of the main process was terminated');
    process.abort();
  };
}

export const app = new App();
