import { fork } from 'node:child_process';
import { EventEmitter } from 'node:events';
import { app } from './app.js';

/** As an address: on Windows, Node.js imports no path that begins with a drive. */
const PARENT_PORT = new URL('parent-port.js', import.meta.url).href;

/**
 * A process beside the main one.
 * @implements {Pick<Electron.UtilityProcess, 'pid' | 'postMessage' | 'kill'>}
 */
class UtilityProcess extends EventEmitter {
  #child;
  #hasEnded = false;

  /** @param {string} program @param {string[]} words @param {Electron.ForkOptions} options */
  constructor(program, words, { env, execArgv = [], serviceName = 'Node Utility Process' }) {
    super();
    app.refuseBeforeReady('utilityProcess');
    this.#child = fork(program, words, {
      env: /** @type {NodeJS.ProcessEnv} */ (env),
      execArgv: ['--import', PARENT_PORT, ...execArgv],
      serialization: 'advanced',
    });
    this.#child.on('spawn', () => this.emit('spawn'));
    this.#child.on('message', (message) => this.emit('message', message));
    this.#child.on('exit', (code, signal) => {
      this.#hasEnded = true;
      // As V8 ends a process that has no memory left.
      if (signal === 'SIGABRT') this.emit('error', 'FatalError', '', '');
      this.emit('exit', code ?? 1);
      if (code === 0) return;
      const reason = signal === 'SIGTERM' ? 'killed' : 'crashed';
      app.emit('child-process-gone', {}, { type: 'Utility', reason, exitCode: code ?? 1, serviceName });
    });
  }

  get pid() {
    return this.#child.exitCode === null ? this.#child.pid : undefined;
  }

  /** @param {any} message */
  postMessage(message) {
    // Electron's main process can end with it.
    if (this.#hasEnded) throw new Error('A message was sent to a process that has ended');
    // As in Electron, a buffer arrives as plain bytes.
    if (this.#child.connected) this.#child.send(structuredClone(message), () => {});
  }

  kill() {
    return this.#child.kill();
  }
}

export const utilityProcess = {
  /** @param {string} program @param {string[]} [words] @param {Electron.ForkOptions} [options] */
  fork: (program, words = [], options = {}) => new UtilityProcess(program, words, options),
};
