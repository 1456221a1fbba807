import { EventEmitter } from 'node:events';
import { app } from './app.js';
import { Browser, findWindow } from './browser.js';
import { preventable } from './event.js';
import { session } from './session.js';
import { WebContents } from './web-contents.js';
import { openWindows } from './windows.js';

/** @typedef {'normal' | 'minimized' | 'maximized' | 'fullscreen'} State */

/** What each state announces when the window takes it, and when it leaves it. */
const ANNOUNCED = {
  normal: ['', ''],
  minimized: ['minimize', 'restore'],
  maximized: ['maximize', 'unmaximize'],
  fullscreen: ['enter-full-screen', 'leave-full-screen'],
};

/**
 * A window of the application: Chromium's window around one page.
 * @implements {Pick<Electron.BrowserWindow, 'isDestroyed' | 'isMaximized' | 'isMinimized' | 'isFullScreen' | 'isVisible' | 'getBounds' | 'getContentSize' | 'setMinimumSize' | 'minimize' | 'maximize' | 'unmaximize' | 'restore' | 'setFullScreen' | 'show' | 'focus' | 'loadURL' | 'close' | 'destroy'>}
 */
export class BrowserWindow extends EventEmitter {
  static getAllWindows = () => /** @type {BrowserWindow[]} */ ([...openWindows]);

  /** @type {import('./tab.js').Tab | undefined} */
  #tab;
  /** @type {State} */
  #state = 'normal';
  /** @type {State} */
  #announced = 'normal';
  #changes = 0;
  #destroyed = false;
  #steps = Promise.resolve();
  #size;
  #hidden;

  /** @param {Electron.BrowserWindowConstructorOptions} options @param {import('./tab.js').Tab} [opened] by a page */
  constructor({ width = 800, height = 600, show = true, webPreferences = {} } = {}, opened) {
    super();
    app.refuseBeforeReady('BrowserWindow');
    this.#size = [width, height];
    this.#hidden = !show;
    openWindows.add(this);
    const browser = browserFor(webPreferences);
    this.webContents = new WebContents(webPreferences, async (address) => {
      try {
        const tab = await browser.open({ address, width, height, hidden: !show });
        this.#follow(tab);
        return tab;
      } catch (failure) {
        console.error('[stand-in]', failure);
        this.destroy();
        throw failure;
      }
    });
    this.webContents.once('did-finish-load', () => this.emit('ready-to-show'));
    this.webContents.on('pop-up', (tab, popUp) => this.#adopt(tab, popUp));
    this.webContents.on('close-wanted', () => this.close());
    this.webContents.on('resize', () => this.#step((tab) => this.#readState(tab)));
    if (!opened) return;
    this.#follow(opened);
    this.#step(findWindow);
  }

  /** @param {string} address */
  loadURL = (address) => this.webContents.loadURL(address);
  isDestroyed = () => this.#destroyed;
  isMaximized = () => this.#state === 'maximized';
  isMinimized = () => this.#state === 'minimized';
  isFullScreen = () => this.#state === 'fullscreen';
  isVisible = () => !this.#destroyed && !this.#hidden;
  getContentSize = () => this.#size;
  /** Nobody asks where it is. */
  getBounds = () => ({ x: 0, y: 0, width: this.#size[0] ?? 0, height: this.#size[1] ?? 0 });
  minimize = () => this.#change('minimized');
  maximize = () => this.#change('maximized');
  unmaximize = () => this.#change('normal');
  restore = () => this.#change('normal');
  /** @param {boolean} enabled */
  setFullScreen = (enabled) => {
    if (enabled !== this.isFullScreen()) this.#change(enabled ? 'fullscreen' : 'normal');
  };
  setMinimumSize = () => {};
  show = () => {
    if (this.#hidden && this.#state === 'normal') this.#change('normal');
    this.#hidden = false;
    this.focus();
  };
  focus = () => this.#step(async (tab) => tab.send('Page.bringToFront'));

  /** Closes the window unless the application holds it back. */
  close() {
    if (this.#destroyed) return;
    const event = preventable();
    this.emit('close', event);
    if (event.defaultPrevented) app.stay();
    else this.destroy();
  }

  destroy() {
    if (this.#destroyed) return;
    this.#destroyed = true;
    this.webContents.end();
    openWindows.delete(this);
    if (this.#tab) app.waitFor(this.#tab.close());
    this.#refuseUse();
    this.emit('closed');
    app.windowClosed();
  }

  /** @param {import('./tab.js').Tab} tab */
  #follow(tab) {
    this.#tab = tab;
    if (this.#destroyed) this.#tab.close();
    tab.once('closed', () => this.destroy());
    tab.once('browser-gone', () => {
      if (!this.#destroyed) this.webContents.crash('killed');
      this.destroy();
    });
  }

  /** Nothing can be asked of a window that has gone but whether it has. */
  #refuseUse() {
    const refuse = () => {
      throw new TypeError('Object has been destroyed');
    };
    const [page, ...names] = /** @type {const} */ ([
      'webContents',
      'loadURL',
      'close',
      'show',
      'focus',
      'minimize',
      'maximize',
      'unmaximize',
      'restore',
      'setFullScreen',
      'setMinimumSize',
      'isMaximized',
      'isMinimized',
      'isFullScreen',
      'isVisible',
      'getBounds',
      'getContentSize',
    ]);
    Object.defineProperty(this, page, { get: refuse });
    for (const name of names) Object.defineProperty(this, name, { value: refuse });
  }

  /** A window that the page has opened goes with this one. */
  /** @param {import('./tab.js').Tab} tab @param {import('./web-contents.js').PopUp} popUp */
  #adopt(tab, { details, decision }) {
    const options = decision.overrideBrowserWindowOptions ?? {};
    const window = new BrowserWindow(options, tab);
    if (!decision.outlivesOpener) this.once('closed', () => window.destroy());
    this.webContents.emit('did-create-window', window, { ...details, options });
    window.webContents.follow(tab);
  }

  /** @param {State} state */
  #change(state) {
    this.#state = state;
    this.#changes += 1;
    this.#step(async (tab) => {
      try {
        // Chromium goes from one special state to another only by way of the normal one.
        for (const windowState of new Set(['normal', state])) {
          await tab.send('Browser.setWindowBounds', { windowId: tab.windowId, bounds: { windowState } });
        }
      } finally {
        this.#changes -= 1;
      }
      this.#announce();
    });
  }

  /** The designer may have used the window's own buttons. @param {import('./tab.js').Tab} tab */
  async #readState(tab) {
    const { bounds } = await tab.send('Browser.getWindowBounds', { windowId: tab.windowId });
    const { cssVisualViewport: visible } = await tab.send('Page.getLayoutMetrics');
    this.#size = [visible.clientWidth, visible.clientHeight];
    // A change that is still to come has been answered as done already.
    if (this.#changes > 0) return;
    this.#state = bounds.windowState;
    this.#announce();
  }

  #announce() {
    if (this.#destroyed || this.#state === this.#announced) return;
    const [, left] = ANNOUNCED[this.#announced];
    const [taken] = ANNOUNCED[this.#state];
    this.#announced = this.#state;
    for (const event of [left, taken]) if (event) this.emit(event);
  }

  /** One after the other, and none once the window has gone. @param {(tab: import('./tab.js').Tab) => Promise<unknown>} run */
  #step(run) {
    this.#steps = this.#steps
      .then(async () => {
        if (this.#tab && !this.#destroyed) await run(this.#tab);
      })
      .catch((failure) => {
        if (!this.#destroyed) console.warn(`[stand-in] ${failure.message}`);
      });
  }
}

/**
 * A window of the application's own that nobody ever sees has a Chromium to itself, of which nothing stays.
 * @param {Electron.WebPreferences} preferences
 */
function browserFor({ partition = '', session: given, offscreen }) {
  const shared =
    /** @type {typeof session.defaultSession} */ (/** @type {unknown} */ (given)) ?? session.fromPartition(partition);
  if (shared === session.defaultSession && offscreen) return new Browser({ isOwn: true, isUnseen: true });
  return shared.browser;
}
