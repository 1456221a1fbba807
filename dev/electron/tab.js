import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { app } from './app.js';
import { BrowserProcess } from './browser-process.js';
import { startPageServer } from './page-server.js';
import { onScreen } from './screen.js';

/**
 * @typedef {object} Tab The one page that Chromium shows, before it has loaded anything.
 * @property {string} id
 * @property {BrowserProcess} browser
 * @property {(method: string, params?: object) => Promise<any>} send
 * @property {(event: string, run: (params: any) => void) => void} on
 */

/**
 * Starts Chromium with an empty window. Its profile lies in the user-data folder, so the page's own storage stays.
 * @param {{ width: number, height: number }} size
 * @returns {Promise<Tab>}
 */
export async function openTab({ width, height }) {
  const profile = join(app.getPath('userData'), 'Chromium');
  mkdirSync(profile, { recursive: true });
  const port = await startPageServer();
  const switches = [
    `--user-data-dir=${profile}`,
    `--host-resolver-rules=MAP *.localhost 127.0.0.1:${port}`,
    `--window-size=${width},${height}`,
    ...(onScreen ? [] : ['--headless', '--hide-scrollbars', '--mute-audio']),
    ...app.commandLine.switches, ...(process.env.TRY ?? '').split(' ').filter(Boolean),
    '--app=about:blank',
  ];
  // Right after a crash the profile can still be held by the last Chromium, which is about to end.
  for (let triesLeft = 50; ; triesLeft--) {
    const browser = new BrowserProcess(switches);
    const tab = await Promise.race([firstTab(browser), browser.ended]);
    if (tab) return tab;
    if (triesLeft === 0) throw new Error('Chromium ended before it showed a window');
    await new Promise((resolve) => setTimeout(resolve, 100));
  }
}

/** @param {BrowserProcess} browser @returns {Promise<Tab>} */
function firstTab(browser) {
  return new Promise((resolve, reject) => {
    /** @type {Tab | undefined} */
    let tab;
    browser.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      if (targetInfo.type !== 'page') {
        browser.send('Runtime.runIfWaitingForDebugger', {}, sessionId).catch(() => {});
      } else if (tab) {
        // The application's page opens no second window; this one has not loaded anything yet.
        browser.send('Target.closeTarget', { targetId: targetInfo.targetId }).catch(() => {});
      } else {
        tab = {
          id: targetInfo.targetId,
          browser,
          send: (method, params) => browser.send(method, params, sessionId),
          on: (event, run) =>
            browser.on(event, (params, session) => {
              if (session === sessionId) run(params);
            }),
        };
        resolve(tab);
      }
    });
    browser
      .send('Target.setAutoAttach', {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
        filter: [{ type: 'page' }],
      })
      .catch(reject);
  });
}
