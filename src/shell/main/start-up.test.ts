/*
 * Calls `startApplication` with parts of Electron's `app` replaced, and checks how far the start
 * gets and what it leaves behind. `whenReady` is given a promise that never resolves, so nothing
 * that waits for it runs. The function `register`, handed in as the only request part, shows
 * whether the start got as far as registering. Later tests emit events on `app` by hand and count
 * the calls to the mocked window functions.
 */
import { existsSync, mkdtempSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { app, BrowserWindow, dialog } from 'electron';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { removeFolder } from '../../../dev/remove-folder.js';
import { readJSON, userDataPath } from '../../desktop/main/files';
import { startApplication } from './start-up';
import { createWindow, mainWindow, showWindow } from './window';

// No window is really opened; the tests count calls and decide what `mainWindow` returns.
vi.mock('./window');

const register = vi.fn();
const parts = { requests: [register], routes: {}, startSteps: [], quitSteps: [] };
let folder: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'virda-start-'));
  vi.stubEnv('XDG_CONFIG_HOME', folder);
  vi.spyOn(app, 'whenReady').mockReturnValue(new Promise(() => {}));
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllEnvs();
  removeFolder(folder);
});

test('a second start quits before it writes or registers anything', async () => {
  // Without the lock, another instance is already running.
  vi.spyOn(app, 'requestSingleInstanceLock').mockReturnValue(false);
  const quit = vi.spyOn(app, 'quit').mockImplementation(() => {});
  await startApplication(parts);
  expect(quit).toHaveBeenCalledOnce();
  expect(register).not.toHaveBeenCalled();
  // A record written here would take the place of the one that belongs to the running instance.
  expect(existsSync(userDataPath('runtime-health.json'))).toBe(false);
});

test('a development build keeps its own user data; safe mode switches hardware acceleration off', async () => {
  vi.spyOn(app, 'requestSingleInstanceLock').mockReturnValue(true);
  const software = vi.spyOn(app, 'disableHardwareAcceleration').mockImplementation(() => {});
  process.argv.push('--safe-mode');
  await startApplication(parts);
  // The arguments belong to the whole process, so the switch must be gone before the next test
  // starts.
  process.argv.pop();
  expect(software).toHaveBeenCalledOnce();
  expect(register).toHaveBeenCalledOnce();
  // The protocol takes no other.
  expect(app.userAgentFallback).toMatch(/VIRDAStudioDev\/[\x20-\x7e]+$/);
  // `cleanExit` stays false until the run is finished properly, so a crash leaves it that way.
  expect(await readJSON(join(folder, 'virda-studio-dev', 'runtime-health.json'))).toMatchObject({
    cleanExit: false,
    safeRenderMode: true,
    reason: 'forced-safe-mode',
  });
});

test('on Windows, the installed program goes by the name that its shortcuts have', async () => {
  vi.spyOn(app, 'requestSingleInstanceLock').mockReturnValue(true);
  vi.spyOn(process, 'platform', 'get').mockReturnValue('win32');
  const name = vi.spyOn(app, 'setAppUserModelId');
  vi.spyOn(app, 'isPackaged', 'get').mockReturnValue(true);
  await startApplication(parts);
  // Read from the packager's own configuration, so that a change on one side alone fails here. The
  // path is relative, so the tests have to run from the project's root.
  const [, ofShortcuts] = /^appId: (.*)$/m.exec(readFileSync('dev/packager/electron-builder.yml', 'utf8')) ?? [];
  expect(name).toHaveBeenCalledExactlyOnceWith(ofShortcuts);
});

test('without a place for its data, the application says so and ends', async () => {
  // As on a computer whose user data lies on a server that is away.
  vi.spyOn(app, 'getPath').mockImplementation((name) => {
    // The wording contains the name that was asked for, which shows below that `appData` was the
    // place missed.
    throw new Error(`Failed to get '${name}' path`);
  });
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const tell = vi.spyOn(dialog, 'showErrorBox').mockImplementation(() => {});
  // The real one would end the process that runs the tests.
  const exit = vi.spyOn(app, 'exit').mockImplementation(async () => {});
  await startApplication(parts);
  expect(tell).toHaveBeenCalledWith(expect.any(String), "Failed to get 'appData' path");
  expect(exit).toHaveBeenCalledWith(1);
});

test('a terminal that is closed while the application runs is no failure of it', async () => {
  vi.spyOn(app, 'requestSingleInstanceLock').mockReturnValue(true);
  await startApplication(parts);
  // Emitting `error` throws when nobody listens, so both streams need a listener.
  for (const stream of [process.stdout, process.stderr])
    expect(() => stream.emit('error', new Error('write EPIPE'))).not.toThrow();
});

test('a click on the Dock brings the window back, or opens one, whatever else is open', async () => {
  vi.spyOn(app, 'requestSingleInstanceLock').mockReturnValue(true);
  // Every test starts the application on the same `app`. Listeners left from earlier starts would
  // answer the click too and spoil the counts.
  app.removeAllListeners('activate');
  await startApplication(parts);
  vi.spyOn(app, 'isReady').mockReturnValue(true);
  // The last argument tells whether any window is visible. There is no main window yet, so one is
  // opened.
  app.emit('activate', {}, false);
  expect(createWindow).toHaveBeenCalledOnce();
  const isMinimized = vi.fn(() => false);
  vi.mocked(mainWindow).mockReturnValue({ isMinimized } as unknown as BrowserWindow);
  // Something is visible and the main window is not minimized, so there is nothing to bring back.
  app.emit('activate', {}, true);
  expect(showWindow).not.toHaveBeenCalled();
  app.emit('activate', {}, false);
  expect(showWindow).toHaveBeenCalledTimes(1);
  // Another window may be visible while the main one is minimized; the click must bring it back
  // even then.
  isMinimized.mockReturnValue(true);
  app.emit('activate', {}, true);
  expect(showWindow).toHaveBeenCalledTimes(2);
  expect(createWindow).toHaveBeenCalledOnce();
});

test('a second start shows the window, or opens one when only other work is being ended', async () => {
  vi.spyOn(app, 'requestSingleInstanceLock').mockReturnValue(true);
  app.removeAllListeners('second-instance');
  // The test before this one has called both functions, and those calls would be counted here.
  vi.mocked(createWindow).mockClear();
  vi.mocked(showWindow).mockClear();
  await startApplication(parts);
  // An empty object will do, since `showWindow` is mocked and does not look at it.
  vi.mocked(mainWindow).mockReturnValue({} as BrowserWindow);
  app.emit('second-instance');
  expect(showWindow).toHaveBeenCalledOnce();

  vi.mocked(mainWindow).mockReturnValue(null);
  // Nothing is open, and the process is about to end.
  app.emit('second-instance');
  expect(createWindow).not.toHaveBeenCalled();
  // Now some window other than the main one is open, so the process lives on and can be given a
  // new main window.
  vi.spyOn(BrowserWindow, 'getAllWindows').mockReturnValue([{} as BrowserWindow]);
  app.emit('second-instance');
  expect(createWindow).toHaveBeenCalledOnce();
});
