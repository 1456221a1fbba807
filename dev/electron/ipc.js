import { EventEmitter } from 'node:events';

/** @typedef {(event: any, ...values: any[]) => unknown} Handler */

/** Takes the messages of the pages. */
class IpcMain extends EventEmitter {
  /** @type {Map<string, Handler>} */
  #handlers = new Map();

  /** @param {string} channel @param {Handler} run */
  handle(channel, run) {
    if (this.#handlers.has(channel)) throw new Error(`Attempted to register a second handler for '${channel}'`);
    this.#handlers.set(channel, run);
  }

  /** @param {string} channel */
  removeHandler(channel) {
    this.#handlers.delete(channel);
  }

  /** What the handler of a channel answers to a page. @param {string} channel @param {object} event @param {unknown[]} values */
  async answer(channel, event, values) {
    const handler = this.#handlers.get(channel);
    if (!handler) throw new Error(`No handler registered for '${channel}'`);
    return handler(event, ...values);
  }
}

export const ipcMain = new IpcMain();
