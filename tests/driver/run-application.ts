import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { fileURLToPath } from 'node:url';
import { type Browser, chromium, type Page } from 'playwright-core';
import { followMessages } from './messages';

const ROOT = fileURLToPath(new URL('../..', import.meta.url));
const START_LIMIT = 80_000;
const STEP_LIMIT = 120_000;
const CLOSE_LIMIT = 60_000;

export interface Application {
  page: Page;
  /** Where this run keeps everything; a later start with the same folder finds it again. */
  userData: string;
  /** The native dialogs that will open next answer these paths, one list a dialog; null cancels it. */
  answerDialogs(...answers: Array<string[] | string | null>): void;
  /** Whatever went wrong by itself: uncaught errors, what the error box showed, what the browser refused. */
  errors: string[];
  /** What the main process has said so far. */
  log: string[];
  /** Settles with the exit code once the main process has ended. */
  ended: Promise<number | null>;
  /** The ids of its two processes. */
  processes: { main: number; browser: number };
  /** Ends both processes at once, without a word to them. */
  kill(): Promise<void>;
  /** For how many milliseconds the main process has answered nobody at most, since this was asked before. */
  longestStandstill(): Promise<number>;
  /** The computer shuts down as Windows does, with the application open. */
  shutDown(): Promise<void>;
  /** Presses the button that ends the application; fails when it is still there some time later. */
  leaveBy(selector: string): Promise<void>;
  /** The designer closes the window, with nothing to be asked. */
  close(): Promise<void>;
}

export interface ApplicationOptions {
  userData?: string;
  dialogs?: Array<string[] | string | null>;
  args?: string[];
  /** A server of this machine that answers for all others. */
  web?: string;
  /** The built main module; the application's own unless told otherwise. */
  main?: string;
}

/** Starts the built application without a screen and waits for its page. */
export async function runApplication({
  userData,
  dialogs = [],
  args = [],
  web = '',
  main: module = 'out/main/index.js',
}: ApplicationOptions): Promise<Application> {
  const folder = userData ?? mkdtempSync(join(tmpdir(), 'studio-'));
  const answers = join(folder, 'dialogs.json');
  writeFileSync(answers, JSON.stringify(dialogs));

  const main = spawn(process.execPath, ['--import', './dev/electron/hook.js', module, ...args], {
    cwd: ROOT,
    env: {
      ...process.env,
      XDG_CONFIG_HOME: folder,
      STAND_IN_DIALOGS: answers,
      STAND_IN_HEADLESS: '1',
      STAND_IN_WEB: web,
      VD_CDP_PORT: '0',
    },
    // The last one is there only to close with this process, whereupon the application ends too.
    stdio: ['ignore', 'pipe', 'pipe', 'ipc'],
  });
  // Its last words come before 'close', and can come after 'exit'.
  const ended = once(main, 'close').then(([code]) => code as number | null);
  const errors: string[] = [];
  const log = followLog(main, errors);
  const { page, browser } = await reachPage(main, errors).catch(async (failure) => {
    main.kill('SIGKILL');
    await ended;
    // What the application has said tells more than that its page has gone.
    throw new Error([failure, ...log].join('\n'), { cause: failure });
  });
  const processes = { main: main.pid ?? 0, browser };

  const leaveBy = async (selector: string) => {
    await noteErrorBox(page, errors);
    // The application can be gone before it has answered the click.
    const clicked = page.locator(selector).first().click();
    await clicked.catch((failure) => {
      if (!String(failure).includes('has been closed')) throw failure;
    });
    let isLate = false;
    const late = setTimeout(() => {
      isLate = true;
      main.kill('SIGKILL');
    }, CLOSE_LIMIT);
    // On a machine that is busy with its disk, the application ends itself the hard way, and has no code then.
    const code = await ended;
    clearTimeout(late);
    if (isLate || code) throw new Error('the application did not end after its window was closed');
  };

  return {
    page,
    userData: folder,
    answerDialogs(...more) {
      writeFileSync(answers, JSON.stringify([...JSON.parse(readFileSync(answers, 'utf8')), ...more]));
    },
    errors,
    log,
    ended,
    processes,
    async kill() {
      // The id of a process that has ended can be another's by now.
      if (main.exitCode === null && main.signalCode === null)
        for (const id of Object.values(processes)) killIfRunning(id);
      await ended;
    },
    async longestStandstill() {
      main.send('standstill');
      const [{ standstill }] = await once(main, 'message');
      return standstill;
    },
    async shutDown() {
      main.send('shut down');
      await ended;
    },
    leaveBy,
    close: () => leaveBy('#win-close:visible, [data-gate-win="close"]:visible'),
  };
}

/** Removes what an application has left, while its browser's last helpers may still be writing. */
export async function removeUserData(folder: string): Promise<void> {
  await rm(folder, { recursive: true, force: true, maxRetries: 9 });
}

/** Keeps the main process's lines. One that reports a crash is an error. */
function followLog(main: ChildProcess, errors: string[]): string[] {
  const log: string[] = [];
  for (const stream of [main.stdout, main.stderr]) {
    if (!stream) continue;
    createInterface({ input: stream }).on('line', (line) => {
      log.push(line);
      if (line.startsWith('[crash]')) errors.push(line);
    });
  }
  return log;
}

async function reachPage(main: ChildProcess, errors: string[]): Promise<{ page: Page; browser: number }> {
  const browser = await chromium.connectOverCDP(await debuggingAddress(main), { timeout: START_LIMIT });
  return { page: await onlyPage(browser, errors), browser: await processOf(browser) };
}

/** Where the application's browser can be reached, which it says once it runs. */
function debuggingAddress(main: ChildProcess): Promise<string> {
  return new Promise((resolve, reject) => {
    const fail = (reason: string) => reject(new Error(reason));
    const late = setTimeout(() => fail('the application has not opened its window'), START_LIMIT);
    main.once('exit', (code) => fail(`the application ended with ${code} before it opened its window`));
    createInterface({ input: main.stderr ?? process.stdin }).on('line', (line) => {
      const address = /^DevTools listening on (.*)/.exec(line)?.[1];
      if (!address) return;
      clearTimeout(late);
      resolve(address);
    });
  });
}

async function onlyPage(browser: Browser, errors: string[]): Promise<Page> {
  const [context] = browser.contexts();
  const page = context?.pages()[0] ?? (await context?.waitForEvent('page'));
  if (!context || !page) throw new Error('the application has no page');
  page.setDefaultTimeout(STEP_LIMIT);
  // Its dialogs are the application's own business; without a listener they would be answered here.
  context.on('dialog', () => {});
  page.on('pageerror', (error) => errors.push(String(error.stack ?? error)));
  page.on('console', (message) => {
    if (message.type() === 'error') errors.push(message.text());
  });
  await page.waitForURL(/^http:/);
  await page.waitForLoadState();
  await followMessages(page);
  return page;
}

async function processOf(browser: Browser): Promise<number> {
  const session = await browser.newBrowserCDPSession();
  const { processInfo } = await session.send('SystemInfo.getProcessInfo');
  const [main] = processInfo.filter(({ type }) => type === 'browser');
  if (!main) throw new Error('the browser does not name its process');
  return main.id;
}

function killIfRunning(id: number): void {
  try {
    process.kill(id, 'SIGKILL');
  } catch (failure) {
    if ((failure as NodeJS.ErrnoException).code !== 'ESRCH') throw failure;
  }
}

/** What went wrong before anybody listened still stands in the page's error box. */
async function noteErrorBox(page: Page, errors: string[]): Promise<void> {
  const text = await page.locator('#errbox').textContent();
  if (text) errors.push(text);
}
