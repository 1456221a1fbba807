/*
 * Runs a small fixture application and checks what its page and main process can rely on:
 * messages, navigation, window states, storage, a single start, and how crashes and exits end.
 * Each test gets a new user data folder and a started application in `running`. Tests that start
 * it again put the new one there, so that the cleanup kills the one that is current. The fixture
 * reports events as log lines, for which `said` waits, while `ask` sends window requests from the
 * page.
 */
import { mkdtempSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type Application, removeUserData, runApplication } from '../driver/run-application';

interface Ipc {
  /**
   * A refusal arrives as a rejected promise here, while `sendSync` below hands its answer back
   * directly.
   */
  invoke(channel: string, ...values: unknown[]): Promise<unknown>;
  send(channel: string, ...values: unknown[]): void;
  sendSync(channel: string, ...values: unknown[]): unknown;
  on(channel: string, listener: (...values: unknown[]) => void): void;
}
declare global {
  interface Window {
    ipc: Ipc;
    ipcRenderer: Ipc;
  }
}

const main = 'tests/stand-in/fixture/main.js';
let userData: string;
let running: Application;

beforeEach(async () => {
  userData = mkdtempSync(join(tmpdir(), 'stand-in-'));
  running = await runApplication({ main, userData });
});
afterEach(async () => {
  // The application has to end before its folder is removed, as it would still be using the files.
  await running.kill();
  await removeUserData(userData);
});

/** Waits for the line. */
const said = (line: string) => vi.waitFor(() => expect(running.log).toContain(line));
/**
 * `evaluate` passes a single argument, so the values travel as one array and are spread again in
 * the page: `ask('setFullScreen', true)` invokes `window` with those two values.
 */
const ask = (...values: unknown[]) => running.page.evaluate((sent) => window.ipc.invoke('window', ...sent), values);

test('the page and the main process exchange values, failures, events and synchronous requests', async () => {
  const { page, log } = running;
  await said('shown fix://app/start');
  expect(log).toEqual(expect.arrayContaining(['ready fixture 1.2.3', 'loaded false']));
  const seen = await page.evaluate(async () => {
    const { ipc } = window;
    // JSON would lose or change nearly all of these: undefined, NaN, the Date, the Map and the
    // typed array come through only by structured cloning.
    const sent = [
      undefined,
      Number.NaN,
      new Date(5),
      new Map([[1, { a: [undefined] }]]),
      new Uint8Array([1, 255]),
      '图',
    ];
    const back = (await ipc.invoke('echo', ...sent)) as typeof sent;
    // Running inside `then` turns a direct throw into a rejection as well, so both kinds of
    // failure come back as text.
    const refusal = (run: () => unknown) => Promise.resolve().then(run).catch(String);
    // The listener has to be there before `greet` is sent, or the answer could pass unheard.
    const greeting = new Promise((resolve) => ipc.on('greeting', (_event, ...words) => resolve(words)));
    ipc.send('greet');
    ipc.send('note', 'first');
    ipc.send('note', 'second');
    return {
      kinds: back.map((value) => Object.prototype.toString.call(value)),
      inMap: (back[3] as Map<number, unknown>).get(1),
      bytes: [...(back[4] as Uint8Array)],
      notes: ipc.sendSync('notes'),
      greeting: await greeting,
      sender: await ipc.invoke('sender'),
      failure: await refusal(() => ipc.invoke('fail')),
      unknown: await refusal(() => ipc.invoke('nothing')),
      withFunction: await refusal(() => ipc.invoke('echo', () => {})),
    };
  });
  // The tags show that each value kept its kind. For NaN this proves only that it is still a
  // number.
  expect(seen).toEqual({
    kinds: ['Undefined', 'Number', 'Date', 'Map', 'Uint8Array', 'String'].map((kind) => `[object ${kind}]`),
    inMap: { a: [undefined] },
    bytes: [1, 255],
    notes: ['first', 'second'],
    greeting: ['hello', new Date(0)],
    sender: 'fix://app/start',
    failure: expect.stringContaining('no luck'),
    unknown: expect.stringContaining("No handler registered for 'nothing'"),
    withFunction: expect.stringContaining('could not be cloned'),
  });
});

test('a frame is told from the page, and the page is confined to the application', async () => {
  const { page } = running;
  // The frame has no address of its own and uses its own `ipcRenderer`, so the answer must name
  // the frame and not the page around it.
  const sender = await page.evaluate(() => {
    const frame = document.body.appendChild(document.createElement('iframe'));
    return frame.contentWindow?.ipcRenderer.invoke('sender');
  });
  expect(sender).toBe('a frame in about:blank');
  await page.evaluate(() => {
    window.open('fix://app/other');
    location.href = 'http://127.0.0.1:9/';
  });
  await said('will navigate http://127.0.0.1:9/');
  await said('will open fix://app/other');
  // Title and path are still those of the start page, so the navigation was announced but did not
  // take place.
  expect(await page.evaluate(() => [document.title, location.pathname])).toEqual(['fixture', '/start']);
  await expect.poll(() => page.context().pages().length).toBe(1);
});

test('the window changes its state and says so; a close that is held back keeps it, the next one ends all', async () => {
  expect(await running.page.evaluate(() => [innerWidth, innerHeight])).toEqual([900, 700]);
  expect(await ask('maximize')).toEqual({ maximized: true, fullScreen: false });
  await said('maximized');
  // Full screen replaces the maximized state in the answer; the two are not reported together.
  expect(await ask('setFullScreen', true)).toEqual({ maximized: false, fullScreen: true });
  await said('full screen');
  await ask('setFullScreen', false);
  await said('no full screen');

  // `mayClose` has not been set yet, so this close is held back and the window can still answer
  // the next request.
  await ask('close');
  await said('close false');
  await ask('mayClose', true);
  // The page goes away with its window, perhaps before the answer arrives, so a rejection here is
  // no failure.
  await ask('close').catch(() => {});
  expect(await running.ended).toBe(0);
  const end = ['close true', 'closed', 'all closed', 'before quit', 'will quit', 'before quit', 'will quit'];
  // The list has seven entries, so the last seven log lines must match it in this order, with the
  // two quit lines appearing twice.
  expect(running.log.slice(-end.length)).toEqual(end);
});

test('a second window has the same protocol and requests, and leaves the first one when it closes', async () => {
  const { page } = running;
  expect(await page.evaluate(() => window.ipc.invoke('second'))).toEqual(['fix://app/second', 500]);
  // Once the second window is gone, one page remains, and it must still be answered under its own
  // address.
  await expect.poll(() => page.context().pages().length).toBe(1);
  expect(await page.evaluate(() => window.ipc.invoke('sender'))).toBe('fix://app/start');
});

test('the page hears nothing of a press on what moves the window', async () => {
  const { page } = running;
  await page.evaluate(() => addEventListener('click', ({ target }) => console.log((target as Element).tagName)));
  const heard: string[] = [];
  page.on('console', (message) => heard.push(message.text()));
  // This press must leave no trace. The button is clicked afterwards to prove that clicks are
  // heard at all; had the first one been heard, the list would have two entries.
  await page.mouse.click(300, 15);
  await page.click('button');
  await vi.waitFor(() => expect(heard).toEqual(['BUTTON']));
});

test('what the page stores is there after the next start', async () => {
  await ask('mayClose', true);
  await running.page.evaluate(() => localStorage.setItem('kept', 'yes'));
  await ask('close').catch(() => {});
  // A start on user data that is still in use ends at once, so the first application must be gone
  // before the next one begins.
  await running.ended;
  running = await runApplication({ main, userData });
  expect(await running.page.evaluate(() => localStorage.getItem('kept'))).toBe('yes');
});

test('a second start tells the first one and ends', async () => {
  // The rejected start never reaches `running`, which still holds the first application for the
  // check below and for the cleanup.
  await expect(runApplication({ main, userData, args: ['--hello'] })).rejects.toThrow('ended with 0');
  await said('second start --hello');
});

test('a crashed page can be loaded again; a browser that is gone closes the window', async () => {
  const session = await running.page.context().newCDPSession(running.page);
  // A crashed page may never answer the command, so it is not awaited and its failure is dropped.
  void session.send('Page.crash').catch(() => {});
  await said('page crashed');
  await said('loaded false');
  // The first load already left one such line, so only a second one proves that the page was
  // loaded again.
  await vi.waitFor(() => expect(running.log.filter((line) => line === 'loaded false')).toHaveLength(2));
  process.kill(running.processes.browser, 'SIGKILL');
  expect(await running.ended).toBe(0);
  expect(running.log).toEqual(expect.arrayContaining(['page killed', 'closed', 'all closed']));
});

/** In a container, an ended process can keep its id for ever: nobody there asks how it ended. */
function isRunning(id: number): boolean {
  try {
    // Signal 0 delivers nothing; it only throws if there is no such process, which leads to false.
    process.kill(id, 0);
    // On Linux, an ended process that still keeps its id has an empty command line and counts as
    // gone.
    return process.platform !== 'linux' || readFileSync(`/proc/${id}/cmdline`, 'utf8') !== '';
  } catch {
    return false;
  }
}

test('the browser does not outlive the main process, and the next start need not wait for that', async () => {
  // The browser's id is taken now, because `running` is replaced before the last check needs it.
  const { main: mainProcess, browser } = running.processes;
  process.kill(mainProcess, 'SIGKILL');
  running = await runApplication({ main, userData });
  await said('shown fix://app/start');
  await vi.waitFor(() => expect(isRunning(browser)).toBe(false));
});
