/*
 * Plays the system's shutdown by emitting query-session-end on an event emitter and looks whether
 * the handler prevents it. The window is registered once, and it and the module's own state are
 * shared by both tests, so each test has to end with nothing lasting and nothing unsaved.
 */
import { EventEmitter } from 'node:events';
import { type BrowserWindow, powerSaveBlocker } from 'electron';
import { beforeEach, expect, test, vi } from 'vitest';
import { followShutdown, noteUnsaved, uninterrupted } from './uninterrupted';

const window = Object.assign(new EventEmitter(), { close: vi.fn() });
followShutdown(window as unknown as BrowserWindow);

/** Whether Windows is asked to wait when it shuts down now. */
function isHeldBack(): boolean {
  const preventDefault = vi.fn();
  window.emit('query-session-end', { preventDefault });
  return preventDefault.mock.calls.length > 0;
}

beforeEach(() => vi.clearAllMocks());

test('while something lasts, the computer stays awake, and Windows does not shut down without asking', async () => {
  const start = vi.spyOn(powerSaveBlocker, 'start');
  // Replaced by the promise's own reject below, so that the test decides when the work breaks off.
  let fail = (_failure: Error) => {};
  const long = new Promise((_, reject) => {
    fail = reject;
  });
  expect(isHeldBack()).toBe(false);
  const both = [uninterrupted(long), uninterrupted(Promise.resolve())];
  await both[1];
  // One work has ended and the other has not: a single blocker left is enough.
  expect(isHeldBack()).toBe(true);
  expect(window.close).toHaveBeenCalledOnce();
  const isAwake = () => start.mock.results.map(({ value }) => powerSaveBlocker.isStarted(value));
  expect(isAwake()).toEqual([true, false]);

  fail(new Error('the connection broke'));
  await expect(both[0]).rejects.toThrow('broke');
  expect(isAwake()).toEqual([false, false]);
  // A failure releases the blocker as a success does, through the finally.
  expect(isHeldBack()).toBe(false);
});

test('nor does it with changes that no save takes; one that is only about to be saved holds nobody up', () => {
  vi.useFakeTimers();
  noteUnsaved(true);
  expect(isHeldBack()).toBe(false);
  // The fake timers move Date.now as well: 20,000 ms are past the limit of 10,000.
  vi.advanceTimersByTime(20_000);
  expect(isHeldBack()).toBe(true);
  expect(window.close).toHaveBeenCalledOnce();
  noteUnsaved(false);
  expect(isHeldBack()).toBe(false);
  vi.useRealTimers();
});
