import { existsSync, mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { removeFolder } from '../remove-folder.js';
import { app } from './app.js';
import { BrowserProcess } from './browser-process.js';
import { passFor, startPageServer } from './page-server.js';
import { inBrowser } from './protocol.js';
import { onScreen } from './screen.js';
import { Tab } from './tab.js';

/** What pages can be allowed, by Electron's names, and as Chromium is told. */
const PERMISSIONS = /** @type {const} */ ([
  ['clipboard-read', { name: 'clipboard-read' }],
  ['clipboard-sanitized-write', { name: 'clipboard-write' }],
  ['geolocation', { name: 'geolocation' }],
  ['local-fonts', { name: 'local-fonts' }],
  ['media', { name: 'camera' }],
  ['media', { name: 'microphone' }],
  ['notifications', { name: 'notifications' }],
]);

/** @typedef {{ address: string, width: number, height: number, hidden: boolean }} Page */

/**
 * @typedef {object} BrowserOptions
 * @property {() => string} [folder] where its profile stays; nothing stays without it
 * @property {boolean} [isOwn] whether it shows the application's own pages
 * @property {boolean} [isUnseen] whether none of its windows is ever shown
 * @property {() => string[]} [switches]
 */

/**
 * Chromium with a profile of its own: cookies and all that pages store. It has all windows of a session, starts with the
 * first of them, and ends with the last.
 */
export class Browser {
  /** @type {Promise<BrowserProcess> | undefined} */
  #started;
  /** Settles when the last one has ended, and its profile is on the disk. @type {Promise<unknown>} */
  #ended = Promise.resolve();
  /** @type {Map<string, Tab>} */
  #tabs = new Map();
  /** Those who have asked for a page, in order. @type {((tab: Tab) => void)[]} */
  #expecting = [];
  /** Lets the application's pages load. */
  #letServe = () => {};
  #options;

  /** Whether its pages are allowed something, by Electron's name for that. @type {(permission: string) => boolean} */
  mayHave = () => true;

  /** @param {BrowserOptions} options */
  constructor(options) {
    this.#options = options;
  }

  get isRunning() {
    return this.#started !== undefined;
  }

  /** Settles at once, or when a Chromium that is about to end has written its profile. */
  async written() {
    if (!this.isRunning) await this.#ended;
  }

  /** Opens a window with one page. @param {Page} page @returns {Promise<Tab>} */
  async open(page) {
    if (this.#started) {
      const process = await this.#started;
      const tab = await Promise.race([this.#openBeside(process, page), process.ended]);
      if (!tab) throw new Error('Chromium has ended');
      return this.#prepare(process, tab, page);
    }
    const first = this.#ended.then(() => this.#start(page));
    const started = first.then(({ process }) => process);
    this.#started = started;
    const forget = () => {
      if (this.#started === started) this.#forget();
    };
    started.then((process) => process.once('ended', forget), forget);
    const { process, tab } = await first;
    return this.#prepare(process, tab, page, this.#isApp);
  }

  /** Whether the first page is given to Chromium as it starts, which then shows it without an address bar. */
  get #isApp() {
    return Boolean(this.#options.isOwn && !this.#options.isUnseen);
  }

  /** Whether a window that is not to be seen would be. The application's own is about to be shown. @param {boolean} hidden */
  #putsAway(hidden) {
    return hidden && onScreen && !this.#options.isOwn;
  }

  /** Starts Chromium with its first page. @param {Page} page */
  async #start(page) {
    const { folder, isOwn, isUnseen, switches = () => [] } = this.#options;
    const profile = folder?.() ?? mkdtempSync(join(tmpdir(), 'chromium-'));
    prepareProfile(join(profile, 'Default'));
    const all = [
      `--user-data-dir=${profile}`,
      ...(isOwn ? await this.#ownPages() : ['--disable-site-isolation-trials']),
      `--window-size=${page.width},${page.height}`,
      ...(onScreen && !isUnseen ? [] : ['--headless', '--hide-scrollbars', '--mute-audio']),
      ...switches(),
      this.#isApp ? `--app=${inBrowser(page.address)}` : '--no-startup-window',
    ];
    // Right after a crash the profile can still be held by the last Chromium, which is about to end.
    for (let triesLeft = 50; ; triesLeft--) {
      const process = new BrowserProcess(all);
      this.#ended = process.ended.then(() => {
        if (!folder) removeFolder(profile);
      });
      this.#expecting = [];
      this.#takePages(process);
      const opened = this.#isApp ? this.#nextPage() : this.#openBeside(process, page);
      const tab = await Promise.race([opened, process.ended]);
      if (tab) {
        process.on('gpu-gone', tellOfGPU);
        return { process, tab };
      }
      if (triesLeft === 0) throw new Error('Chromium ended before it showed a window');
      await new Promise((resolve) => setTimeout(resolve, 100));
    }
  }

  async #ownPages() {
    const begun = new Promise((resolve) => {
      this.#letServe = () => resolve(undefined);
    });
    // Electron keeps nothing that an application's own protocol has answered, and asks each time.
    return ['--disk-cache-size=1', `--host-resolver-rules=MAP *.localhost 127.0.0.1:${await startPageServer(begun)}`];
  }

  /** @returns {Promise<Tab>} */
  #nextPage() {
    return new Promise((resolve) => this.#expecting.push(resolve));
  }

  /** @param {BrowserProcess} process @param {Page} page */
  #openBeside(process, { width, height, hidden }) {
    const windowState = this.#putsAway(hidden) ? 'minimized' : 'normal';
    const next = this.#nextPage();
    const how = { url: 'about:blank', newWindow: true, width, height, windowState };
    process.send('Target.createTarget', how).catch(() => {});
    return next;
  }

  /** @param {BrowserProcess} process */
  #takePages(process) {
    process.on('Target.attachedToTarget', ({ sessionId, targetInfo: { type, targetId, openerId } }) => {
      // A second conversation with a page that is known.
      if (this.#tabs.has(targetId)) return;
      if (type !== 'page') {
        process.send('Runtime.runIfWaitingForDebugger', {}, sessionId).catch(() => {});
        return;
      }
      const opener = this.#tabs.get(openerId);
      const take = openerId ? undefined : this.#expecting.shift();
      const refuse = () => {
        this.#tabs.delete(targetId);
        closeUnloaded(process, targetId, sessionId).catch(() => {});
      };
      if (!opener && !take) {
        refuse();
        return;
      }
      const tab = new Tab(process, targetId, sessionId);
      this.#tabs.set(targetId, tab);
      tab.once('closed', () => this.#tabs.delete(targetId));
      tab.close = () => this.#close(process, tab);
      if (take) {
        take(tab);
        return;
      }
      tab.begin = () => void tab.send('Runtime.runIfWaitingForDebugger').catch(() => {});
      opener?.emit('popup', { tab, refuse });
    });
    const how = { autoAttach: true, waitForDebuggerOnStart: true, flatten: true, filter: [{ type: 'page' }] };
    process.send('Target.setAutoAttach', how).catch(() => {});
  }

  /** @param {BrowserProcess} process @param {Tab} tab @param {Page} page @param {boolean} [hasAddress] */
  async #prepare(process, tab, { address, width, height, hidden }, hasAddress = false) {
    try {
      await findWindow(tab);
      for (const [name, permission] of PERMISSIONS) {
        const setting = this.mayHave(name) ? 'granted' : 'denied';
        await process.send('Browser.setPermission', { permission, setting });
      }
      // The main process reads the clipboard, which the browser reaches only from its page.
      if (this.#options.isOwn) {
        await process.send('Browser.setPermission', { permission: { name: 'clipboard-read' }, setting: 'granted' });
        const url = inBrowser(address);
        if (url.startsWith('http:')) await process.send('Storage.setCookies', { cookies: [passFor(url)] });
      }
      // The application's window has no frame, and Chromium's has one. One that is put away has no size.
      if (!this.#putsAway(hidden)) await tab.send('Browser.setContentsSize', { windowId: tab.windowId, width, height });
    } catch (failure) {
      tab.close();
      throw failure;
    }
    tab.begin = () => {
      // The server holds back the application's first page until now. Any other could load before it is followed.
      tab
        .send('Runtime.runIfWaitingForDebugger')
        .then(() => !hasAddress && tab.send('Page.navigate', { url: inBrowser(address) }))
        .catch(() => {});
      this.#letServe();
    };
    return tab;
  }

  /** @param {BrowserProcess} process @param {Tab} tab */
  #close(process, tab) {
    this.#tabs.delete(tab.id);
    if (this.#tabs.size > 0 || this.#expecting.length > 0) {
      return process.send('Target.closeTarget', { targetId: tab.id }).catch(() => {});
    }
    this.#forget();
    process.send('Browser.close').catch(() => {});
    return this.#ended;
  }

  #forget() {
    this.#tabs.clear();
    this.#started = undefined;
  }
}

/** @param {Tab} tab */
export async function findWindow(tab) {
  ({ windowId: tab.windowId } = await tab.send('Browser.getWindowForTarget'));
}

/** @param {number} exitCode */
function tellOfGPU(exitCode) {
  app.emit('child-process-gone', {}, { type: 'GPU', reason: exitCode === 9 ? 'killed' : 'crashed', exitCode });
}

/** Keeps the browser from offering to translate the page and to store what is typed there. @param {string} folder */
function prepareProfile(folder) {
  const preferences = join(folder, 'Preferences');
  if (existsSync(preferences)) return;
  mkdirSync(folder, { recursive: true });
  writeFileSync(
    preferences,
    JSON.stringify({
      translate: { enabled: false },
      credentials_enable_service: false,
      autofill: { profile_enabled: false, credit_card_enabled: false },
    }),
  );
}

/**
 * Closes a window that the application has not allowed. Until it is let go, the script that has opened it stands still, and
 * would do so for ever if the window closed before.
 * @param {BrowserProcess} process @param {string} targetId @param {string} sessionId
 */
async function closeUnloaded(process, targetId, sessionId) {
  // It loads nothing meanwhile.
  await process.send('Fetch.enable', {}, sessionId);
  await process.send('Runtime.runIfWaitingForDebugger', {}, sessionId);
  await process.send('Target.closeTarget', { targetId });
}
