import { app } from 'electron';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { holdQuitFor } from './quitting';

const finish = vi.fn();
const quit = vi.spyOn(app, 'quit').mockImplementation(() => {});
const exit = vi.spyOn(app, 'exit').mockImplementation(() => {});
const never = () => new Promise<never>(() => {});

beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
});
afterEach(() => {
  vi.useRealTimers();
  app.removeAllListeners('will-quit');
  app.removeAllListeners('second-instance');
});

/** Whether the quit was held back. */
function tryToQuit(): boolean {
  const preventDefault = vi.fn();
  app.emit('will-quit', { preventDefault });
  return preventDefault.mock.calls.length > 0;
}

test('the quit waits for its steps once, and every step has its own time', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const flushed = vi.fn(async () => {});
  holdQuitFor(
    [
      { name: 'stuck', limit: 1500, run: never },
      { name: 'broken', limit: 1500, run: async () => Promise.reject(new Error('no')) },
      { name: 'flush', limit: 1500, run: flushed },
    ],
    finish,
  );
  expect(tryToQuit()).toBe(true);
  await vi.advanceTimersByTimeAsync(1400);
  expect(tryToQuit()).toBe(true);
  expect(finish).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(200);
  expect(finish).toHaveBeenCalledOnce();
  expect(quit).toHaveBeenCalledOnce();
  expect(flushed).toHaveBeenCalledOnce();
  expect(warn).toHaveBeenCalledTimes(2);
  expect(tryToQuit()).toBe(false);
  await vi.advanceTimersByTimeAsync(5000);
  expect(exit).not.toHaveBeenCalled();
});

test('whoever starts the application again before it has ended gets it once that has', () => {
  const relaunch = vi.spyOn(app, 'relaunch').mockImplementation(() => {});
  holdQuitFor([{ name: 'slow', limit: 1500, run: never }], finish);
  app.emit('second-instance');
  expect(relaunch).not.toHaveBeenCalled();
  tryToQuit();
  app.emit('second-instance');
  app.emit('second-instance');
  expect(relaunch).toHaveBeenCalledOnce();
});

test('the process ends after three seconds whatever a step was promised', async () => {
  holdQuitFor([{ name: 'stuck', limit: 60_000, run: never }], finish);
  tryToQuit();
  await vi.advanceTimersByTimeAsync(3000);
  expect(finish).toHaveBeenCalledOnce();
  expect(exit).toHaveBeenCalledWith(0);
});

test('a drive that does not answer keeps no process, which would let no other start', async () => {
  vi.useRealTimers();
  const work = vi.spyOn(process, 'getActiveResourcesInfo').mockReturnValue(['FSReqCallback']);
  const kill = vi.spyOn(process, 'kill').mockReturnValue(true);
  holdQuitFor([], finish);
  tryToQuit();
  await vi.waitFor(() => expect(kill).toHaveBeenCalledExactlyOnceWith(process.pid, 'SIGKILL'));
  expect(finish).toHaveBeenCalledOnce();
  work.mockRestore();
  kill.mockRestore();
});
