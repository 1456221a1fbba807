import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { app } from './app.js';
import { BrowserProcess } from './browser-process.js';
import { startPageServer } from './page-server.js';
import { inBrowser } from './protocol.js';
import { onScreen } from './screen.js';

/**
 * @typedef {object} Tab The one page that Chromium shows.
 * @property {string} id
 * @property {number} windowId
 * @property {BrowserProcess} browser
 * @property {() => void} begin lets the page load, once somebody follows what it does
 * @property {(method: string, params?: object) => Promise<any>} send
 * @property {(event: string, run: (params: any) => void) => void} on
 */

/**
 * Starts Chromium with one page. Its profile lies in the user-data folder, so the page's own storage stays.
 * A page that nobody sees has a Chromium to itself, of which nothing stays.
 * @param {{ address: string, width: number, height: number, hidden: boolean }} page
 * @returns {Promise<Tab>}
 */
export async function openTab({ address, width, height, hidden }) {
  const profile = hidden ? mkdtempSync(join(tmpdir(), 'chromium-')) : join(app.getPath('userData'), 'Chromium');
  prepareProfile(join(profile, 'Default'));
  let begin = () => {};
  const begun = new Promise((resolve) => {
    begin = () => resolve(undefined);
  });
  const port = await startPageServer(begun);
  const switches = [
    `--user-data-dir=${profile}`,
    // Electron keeps nothing that an application's own protocol has answered, and asks each time.
    '--disk-cache-size=1',
    `--host-resolver-rules=MAP *.localhost 127.0.0.1:${port}`,
    `--window-size=${width},${height}`,
    ...(onScreen && !hidden ? [] : ['--headless', '--hide-scrollbars', '--mute-audio']),
    ...(hidden ? [] : app.commandLine.switches),
    hidden ? '--no-startup-window' : `--app=${inBrowser(address)}`,
  ];
  // Right after a crash the profile can still be held by the last Chromium, which is about to end.
  for (let triesLeft = 50; ; triesLeft--) {
    const browser = new BrowserProcess(switches);
    if (hidden) browser.ended.then(() => rmSync(profile, { recursive: true, force: true, maxRetries: 9 }));
    const page = firstPage(browser);
    if (hidden) browser.send('Target.createTarget', { url: 'about:blank' }).catch(() => {});
    const opened = await Promise.race([page, browser.ended]);
    if (opened) {
      const { sessionId, id } = opened;
      /** @type {Tab['send']} */
      const send = (method, params) => browser.send(method, params, sessionId);
      const { windowId } = await send('Browser.getWindowForTarget');
      // The main process reads the clipboard, which the browser reaches only from its page.
      await browser.send('Browser.setPermission', { permission: { name: 'clipboard-read' }, setting: 'granted' });
      // The application's window has no frame, and Chromium's has one.
      await send('Browser.setContentsSize', { windowId, width, height });
      return {
        id,
        windowId,
        browser,
        send,
        on: (event, run) =>
          browser.on(event, (params, session) => {
            if (session === sessionId) run(params);
          }),
        begin() {
          // The server holds back the application's pages until now. Any other could load before it is followed.
          send('Runtime.runIfWaitingForDebugger')
            .then(() => hidden && send('Page.navigate', { url: inBrowser(address) }))
            .catch(() => {});
          begin();
        },
      };
    }
    if (triesLeft === 0) throw new Error('Chromium ended before it showed a window');
    await new Promise((resolve) => setTimeout(resolve, 100));
  }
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

/** @param {BrowserProcess} browser @returns {Promise<{ id: string, sessionId: string }>} */
function firstPage(browser) {
  return new Promise((resolve) => {
    let found = false;
    browser.on('Target.attachedToTarget', ({ sessionId, targetInfo: { type, targetId } }) => {
      if (type !== 'page') {
        browser.send('Runtime.runIfWaitingForDebugger', {}, sessionId).catch(() => {});
      } else if (found) {
        closeUnloaded(browser, targetId, sessionId).catch(() => {});
      } else {
        found = true;
        resolve({ id: targetId, sessionId });
      }
    });
    const how = { autoAttach: true, waitForDebuggerOnStart: true, flatten: true, filter: [{ type: 'page' }] };
    browser.send('Target.setAutoAttach', how).catch(() => {});
  });
}

/**
 * The application's page opens no second window. Until that is let go, the script that has opened it stands still, and
 * would do so for ever if the window closed before.
 * @param {BrowserProcess} browser @param {string} targetId @param {string} sessionId
 */
async function closeUnloaded(browser, targetId, sessionId) {
  // It loads nothing meanwhile.
  await browser.send('Fetch.enable', {}, sessionId);
  await browser.send('Runtime.runIfWaitingForDebugger', {}, sessionId);
  await browser.send('Target.closeTarget', { targetId });
}
