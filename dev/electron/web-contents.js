import { EventEmitter } from 'node:events';
import { readFileSync } from 'node:fs';
import { app } from './app.js';
import { Debugger } from './debugger.js';
import { preventable } from './event.js';
import { Frames } from './frames.js';
import { ipcMain } from './ipc.js';
import { followConsole } from './page-console.js';
import { capture, evaluate, printToPDF } from './page-output.js';
import { pageScript } from './page-script.js';
import { ANSWERS, answerSync } from './page-server.js';
import { inApplication, inBrowser } from './protocol.js';
import { onScreen } from './screen.js';
import { valueCarrier } from './values.js';
import { ask, hasStandIn } from './web.js';

/** @typedef {{ details: Electron.HandlerDetails, decision: Electron.WindowOpenHandlerResponse }} PopUp */

const BINDING = 'standIn';
const { pack, unpack } = valueCarrier();

/**
 * The page of a window.
 * @implements {Pick<Electron.WebContents, 'isDestroyed' | 'isCrashed' | 'isLoading' | 'isLoadingMainFrame' | 'getURL' | 'setWindowOpenHandler' | 'loadURL' | 'send' | 'executeJavaScript' | 'printToPDF' | 'paste'>}
 */
export class WebContents extends EventEmitter {
  #preload;
  /** Opens the page in a browser, with the first address. */
  #open;
  /** @type {import('./tab.js').Tab | undefined} */
  #tab;
  /** @type {Frames | undefined} */
  #frames;
  #mainFrame = '';
  #loading = false;
  #crashed = false;
  /** What could not be had. */
  #missing = '';
  #destroyed = false;
  /** The page itself wants to go elsewhere, and the application has been asked. */
  #refusesToLeave = false;
  /** @type {(details: Electron.HandlerDetails) => Electron.WindowOpenHandlerResponse} */
  #openWindow = () => ({ action: 'allow' });
  /** What has been decided of the windows that the page opens, until they come. @type {PopUp[]} */
  #popUps = [];

  /** @param {{ preload?: string }} preferences @param {(address: string) => Promise<import('./tab.js').Tab>} open */
  constructor({ preload }, open) {
    super();
    this.#preload = preload ? readFileSync(preload, 'utf8') : '';
    this.#open = open;
    this.debugger = new Debugger(() => this.#shownTab());
  }

  isDestroyed = () => this.#destroyed;
  isCrashed = () => this.#crashed;
  isLoading = () => this.#loading;
  isLoadingMainFrame = () => this.#loading;
  getURL = () => this.#frames?.address(this.#mainFrame) ?? '';

  /** @param {(details: Electron.HandlerDetails) => Electron.WindowOpenHandlerResponse} decide */
  setWindowOpenHandler(decide) {
    this.#openWindow = decide;
  }

  /** @param {string} address */
  async loadURL(address) {
    this.#loading = true;
    this.#refusesToLeave = false;
    // One that is still loading gives way.
    this.emit('load-ended', 'ERR_ABORTED');
    /** @type {Promise<string>} */
    const end = new Promise((resolve) => this.once('load-ended', resolve));
    if (this.#tab) await this.#tab.send('Page.navigate', { url: inBrowser(address) });
    else this.follow(await this.#open(address));
    const failure = await end;
    if (failure) throw new Error(`${failure} loading '${address}'`);
  }

  /** @param {string} channel @param {unknown[]} values */
  send(channel, ...values) {
    const context = this.#frames?.contextOf(this.#mainFrame);
    if (context !== undefined) this.#call(context, 'event', channel, pack(values));
  }

  /** @param {Electron.Rectangle} [region] */
  capturePage = (region) => capture(this.#shownTab(), region);
  /** @param {string} code @param {boolean} [userGesture] */
  executeJavaScript = (code, userGesture) => evaluate(this.#shownTab(), code, userGesture);
  /** @param {Electron.PrintToPDFOptions} options */
  printToPDF = (options) => printToPDF(this.#shownTab(), options);

  /** The editing command, as Ctrl+V gives it. */
  paste = () => {
    this.#shownTab()
      .send('Input.dispatchKeyEvent', { type: 'keyDown', commands: ['paste'] })
      .catch(() => {});
  };

  /** The window has closed. */
  end() {
    if (this.#destroyed) return;
    this.#destroyed = true;
    this.debugger.detach();
    this.emit('load-ended', 'ERR_FAILED');
    this.emit('destroyed');
  }

  /** The page's process has ended. @param {'crashed' | 'killed'} reason */
  crash(reason) {
    if (this.#crashed || this.#destroyed) return;
    this.#crashed = true;
    this.#loading = false;
    const details = { reason, exitCode: reason === 'killed' ? 9 : 5 };
    this.emit('render-process-gone', {}, details);
    app.emit('render-process-gone', {}, this, details);
  }

  #shownTab() {
    if (!this.#tab || this.#destroyed) throw new Error('The window shows no page');
    return this.#tab;
  }

  /** Shows what is in the tab, and lets it load. @param {import('./tab.js').Tab} tab */
  follow(tab) {
    this.#tab = tab;
    this.#mainFrame = tab.id;
    this.#frames = new Frames(tab);
    tab.on('Runtime.bindingCalled', (call) => this.#receive(call));
    tab.on('Inspector.targetCrashed', () => this.crash('crashed'));
    tab.on('Page.lifecycleEvent', (event) => this.#followLoading(event));
    tab.on('Page.windowOpen', (wish) => this.#popUps.push(this.#decide(wish)));
    tab.on('popup', (popUp) => this.#openPopUp(popUp));
    tab.on('Page.frameNavigated', ({ frame }) => this.#tellAddress(frame));
    tab.on('Page.navigatedWithinDocument', ({ frameId, url }) =>
      this.emit('did-navigate-in-page', {}, inApplication(url), frameId === this.#mainFrame),
    );
    tab.on('Page.frameRequestedNavigation', ({ frameId, url }) => this.#askToLeave(frameId, inApplication(url)));
    tab.on('Fetch.requestPaused', (paused) => {
      const fail = () => tab.send('Fetch.failRequest', { requestId: paused.requestId, errorReason: 'Failed' });
      this.#letPass(tab, paused)
        .catch(fail)
        .catch(() => {});
    });
    tab.on('Page.javascriptDialogOpening', ({ type }) => this.#answerDialog(tab, type));
    followConsole(tab, (message) => this.emit('console-message', message));
    const watched = process.env.STAND_IN_WEB && !this.#preload ? {} : { resourceType: 'Document' };
    for (const [method, params] of /** @type {[string, object][]} */ ([
      ['Page.enable', {}],
      ['Page.setLifecycleEventsEnabled', { enabled: true }],
      ['Runtime.enable', {}],
      ...(this.#preload
        ? [
            ['Runtime.addBinding', { name: BINDING }],
            ['Page.addScriptToEvaluateOnNewDocument', { source: this.#pageScript() }],
          ]
        : []),
      ['Fetch.enable', { patterns: [watched] }],
    ])) {
      tab.send(method, params).catch(() => {});
    }
    tab.begin();
  }

  /** @param {{ url: string, windowName: string, windowFeatures: string[] }} wish @returns {PopUp} */
  #decide({ url, windowName, windowFeatures }) {
    /** @type {Electron.HandlerDetails} */
    const details = {
      url: inApplication(url),
      frameName: windowName,
      features: windowFeatures.join(),
      disposition: windowFeatures.includes('toolbar') ? 'foreground-tab' : 'new-window',
      referrer: { url: this.getURL(), policy: 'default' },
    };
    return { details, decision: this.#openWindow(details) };
  }

  /** @param {{ tab: import('./tab.js').Tab, refuse: () => void }} popUp */
  #openPopUp({ tab, refuse }) {
    const decided = this.#popUps.shift();
    if (decided?.decision.action === 'allow') this.emit('pop-up', tab, decided);
    else refuse();
  }

  /** @param {{ id: string, url: string, unreachableUrl?: string }} frame */
  #tellAddress({ id, url, unreachableUrl = '' }) {
    if (id === this.#mainFrame) this.#missing = unreachableUrl && inApplication(unreachableUrl);
    if (id === this.#mainFrame && !url.startsWith('chrome-error:')) this.emit('did-navigate', {}, inApplication(url));
  }

  /**
   * @param {import('./tab.js').Tab} tab
   * @param {{ requestId: string, frameId: string, request: { url: string, method: string, headers: Record<string, string>, postData?: string }, resourceType: string }} paused
   */
  async #letPass(tab, { requestId, frameId, request, resourceType }) {
    const { url, method, headers, postData: body } = request;
    if (this.#refusesToLeave && frameId === this.#mainFrame && resourceType === 'Document') {
      this.#refusesToLeave = false;
      await tab.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
    } else if (hasStandIn(url)) {
      const answer = await ask(url, { method, headers, body, redirect: 'manual' });
      await tab.send('Fetch.fulfillRequest', {
        requestId,
        responseCode: answer.status,
        // What was packed for the way has been unpacked.
        responseHeaders: Array.from(answer.headers, ([name, value]) => ({ name, value })).filter(
          ({ name }) => name !== 'content-encoding',
        ),
        body: Buffer.from(await answer.arrayBuffer()).toString('base64'),
      });
    } else await tab.send('Fetch.continueRequest', { requestId });
  }

  #pageScript() {
    const names = JSON.stringify({ binding: BINDING, answers: ANSWERS, holdsClose: onScreen });
    return `(${pageScript})(${names}, (${valueCarrier})(), (require, module, exports) => {${this.#preload}\n});`;
  }

  /** @param {{ frameId: string, name: string }} event */
  #followLoading({ frameId, name }) {
    if (frameId !== this.#mainFrame || ['', 'about:blank'].includes(this.getURL())) return;
    if (name === 'init') {
      this.#loading = true;
      this.#crashed = false;
    }
    if (name === 'DOMContentLoaded') this.emit('dom-ready');
    if (name !== 'load') return;
    this.#loading = false;
    // Chromium puts its own page in the place of one that cannot be had.
    const failure = this.getURL().startsWith('chrome-error:') ? 'ERR_FAILED' : '';
    if (failure) this.emit('did-fail-load', {}, -2, failure, this.#missing, true);
    else this.emit('did-finish-load');
    this.emit('load-ended', failure);
  }

  /** @param {string} frameId @param {string} address */
  #askToLeave(frameId, address) {
    if (frameId !== this.#mainFrame) return;
    const event = { ...preventable(), url: address };
    this.emit('will-navigate', event, address);
    this.#refusesToLeave = event.defaultPrevented;
  }

  /** @param {import('./tab.js').Tab} tab @param {string} type */
  #answerDialog(tab, type) {
    if (type !== 'beforeunload' && onScreen) return;
    tab.send('Page.handleJavaScriptDialog', { accept: type === 'beforeunload' && this.#mayUnload() }).catch(() => {});
    if (type === 'beforeunload' && onScreen && this.#preload && !this.#loading) this.emit('close-wanted');
  }

  /** On a screen, a page of the application's own lets nobody but the application close it; any other can ask to stay. */
  #mayUnload() {
    if (this.#preload) return !onScreen || this.#loading;
    const event = preventable();
    this.emit('will-prevent-unload', event);
    return event.defaultPrevented;
  }

  /** @param {{ name: string, payload: string, executionContextId: number }} call */
  #receive({ name, payload, executionContextId }) {
    const frame = this.#frames?.of(executionContextId);
    if (name !== BINDING || !frame) return;
    const [kind = '', id = '', channel = ''] = payload.split('\n', 3);
    if (kind === 'resize') {
      this.emit('resize');
      return;
    }
    const values = /** @type {unknown[]} */ (unpack(payload.slice(kind.length + id.length + channel.length + 3)));
    const event = { ...preventable(), sender: this, senderFrame: frame, processId: 0, frameId: 0 };
    if (kind === 'send') ipcMain.emit(channel, event, ...values);
    else if (kind === 'sendSync') this.#receiveSync(id, channel, event, values);
    else this.#answer(executionContextId, id, channel, event, values);
  }

  /** @param {string} id @param {string} channel @param {object} event @param {unknown[]} values */
  #receiveSync(id, channel, event, values) {
    const withAnswer = Object.defineProperty(event, 'returnValue', {
      set: (value) => answerSync(id, pack(value)),
    });
    if (ipcMain.emit(channel, withAnswer, ...values)) return;
    console.warn(`[stand-in] nobody answers the synchronous request '${channel}'`);
    answerSync(id, 'null');
  }

  /** @param {number} context @param {string} id @param {string} channel @param {object} event @param {unknown[]} values */
  async #answer(context, id, channel, event, values) {
    try {
      this.#call(context, 'answer', id, pack(await ipcMain.answer(channel, event, values)));
    } catch (failure) {
      this.#call(context, 'failure', id, `Error invoking remote method '${channel}': ${failure}`);
    }
  }

  // The page may have gone meanwhile; then nobody waits any more.
  /** @param {number} context @param {string[]} message */
  async #call(context, ...message) {
    const [receiver, ...values] = message;
    await this.#tab
      ?.send('Runtime.callFunctionOn', {
        functionDeclaration: `(...values) => window.${BINDING}.${receiver}?.(...values)`,
        executionContextId: context,
        arguments: values.map((value) => ({ value })),
        silent: true,
      })
      .catch(() => {});
  }
}
