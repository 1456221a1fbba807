import { EventEmitter } from 'node:events';

/**
 * Speaks Chromium's own protocol with the page of a window.
 * @implements {Pick<Electron.Debugger, 'attach' | 'detach' | 'isAttached' | 'sendCommand'>}
 */
export class Debugger extends EventEmitter {
  #page;
  /** @type {Promise<import('./tab.js').Conversation> | undefined} */
  #conversation;

  /** @param {() => import('./tab.js').Tab} page the page that is shown; fails without one */
  constructor(page) {
    super();
    this.#page = page;
  }

  isAttached = () => this.#conversation !== undefined;

  /** @param {string} [version] */
  attach(version = '1.3') {
    if (this.#conversation) throw new Error('Debugger is already attached to the target');
    if (!/^1\.[0-3]$/.test(version)) throw new Error('Requested protocol version is not supported');
    const conversation = this.#page().converse((event, params, session) => {
      if (this.#conversation === conversation) this.emit('message', {}, event, params, session);
    });
    conversation.catch(() => {});
    this.#conversation = conversation;
  }

  detach() {
    const conversation = this.#conversation;
    if (!conversation) return;
    this.#conversation = undefined;
    conversation.then(({ end }) => end()).catch(() => {});
    this.emit('detach', {}, 'target closed');
  }

  /** @param {string} method @param {object} [params] @param {string} [session] */
  async sendCommand(method, params, session) {
    if (!this.#conversation) throw new Error('No target available');
    return (await this.#conversation).send(method, params, session);
  }
}
