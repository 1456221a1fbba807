import { inApplication } from './protocol.js';

/** @typedef {{ id: string, url: string, parent: Frame | null }} Frame */

/** Knows the frames of a page, and which of them a script runs in. */
export class Frames {
  /** @type {Map<string, Frame>} */
  #frames = new Map();
  /** @type {Map<number, string>} */
  #contexts = new Map();

  /** @param {import('./tab.js').Tab} tab */
  constructor(tab) {
    this.#frames.set(tab.id, { id: tab.id, url: '', parent: null });
    tab.on('Page.frameAttached', ({ frameId, parentFrameId }) => {
      this.#frames.set(frameId, { id: frameId, url: '', parent: this.#frames.get(parentFrameId) ?? null });
    });
    tab.on('Page.frameNavigated', ({ frame }) => this.#moved(frame.id, frame.url));
    tab.on('Page.navigatedWithinDocument', ({ frameId, url }) => this.#moved(frameId, url));
    tab.on('Page.frameDetached', ({ frameId }) => this.#frames.delete(frameId));
    tab.on('Runtime.executionContextCreated', ({ context }) => {
      if (context.auxData?.isDefault) this.#contexts.set(context.id, context.auxData.frameId);
    });
    tab.on('Runtime.executionContextDestroyed', ({ executionContextId }) => this.#contexts.delete(executionContextId));
    tab.on('Runtime.executionContextsCleared', () => this.#contexts.clear());
  }

  /** The frame whose script runs in a context; null when it has gone. @param {number} context */
  of(context) {
    return this.#frames.get(this.#contexts.get(context) ?? '') ?? null;
  }

  /** Where a frame's own scripts run. @param {string} id */
  contextOf(id) {
    return [...this.#contexts].findLast(([, frame]) => frame === id)?.[0];
  }

  /** @param {string} id */
  address(id) {
    return this.#frames.get(id)?.url ?? '';
  }

  /** @param {string} id @param {string} url */
  #moved(id, url) {
    const frame = this.#frames.get(id);
    if (frame) frame.url = inApplication(url);
  }
}
