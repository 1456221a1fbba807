import { EventEmitter } from 'node:events';

/** A page that Chromium shows in a window of its own. It emits the page's events by Chromium's names for them. */
export class Tab extends EventEmitter {
  /** Chromium's number of the window around it. */
  windowId = 0;
  #process;
  #session;

  /**
   * @param {import('./browser-process.js').BrowserProcess} process
   * @param {string} id
   * @param {string} session
   */
  constructor(process, id, session) {
    super();
    this.#process = process;
    this.#session = session;
    this.id = id;
    process.follow(session, (event, params) => this.emit(event, params));
    process.on('Target.detachedFromTarget', this.#detached);
    process.once('ended', this.#ended);
  }

  /** @param {string} method @param {object} [params] @returns {Promise<any>} */
  send(method, params) {
    return this.#process.send(method, params, this.#session);
  }

  /** Lets the page load, once somebody follows what it does. @type {() => void} */
  begin = () => {};

  /** Closes its window; settles when nothing is left of it. @type {() => Promise<unknown>} */
  close = async () => {};

  /**
   * A second conversation with the page, apart from this one.
   * @param {(event: string, params: any, session: string) => void} receive @returns {Promise<Conversation>}
   */
  async converse(receive) {
    const { sessionId } = await this.#process.send('Target.attachToTarget', { targetId: this.id, flatten: true });
    /** @param {string} own @param {string} name */
    const follow = (own, name) =>
      this.#process.follow(own, (event, params) => {
        if (event === 'Target.attachedToTarget') follow(params.sessionId, params.sessionId);
        receive(event, params, name);
      });
    follow(sessionId, '');
    return {
      send: (method, params, session) => this.#process.send(method, params, session || sessionId),
      end: () => this.#process.send('Target.detachFromTarget', { sessionId }),
    };
  }

  /** @param {{ sessionId: string }} event */
  #detached = ({ sessionId }) => {
    if (sessionId !== this.#session) return;
    this.#letGo();
    this.emit('closed');
  };

  #ended = () => {
    this.#letGo();
    this.emit('browser-gone');
  };

  #letGo() {
    this.#process.off('Target.detachedFromTarget', this.#detached);
    this.#process.off('ended', this.#ended);
  }
}

/**
 * @typedef {object} Conversation
 * @property {(method: string, params?: object, session?: string) => Promise<any>} send
 * @property {() => Promise<unknown>} end
 */
