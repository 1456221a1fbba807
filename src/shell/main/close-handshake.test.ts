/*
 * Plays the page's side of the close handshake against fake timers: it takes a request, ignores
 * it, hangs or ends. `ask` and `end` are mocks that stand for the window, and every test starts
 * with a new handshake and a page that stands.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type CloseHandshake, closeHandshake, TAKING_LIMIT } from './close-handshake';

let pageStands: boolean;
let handshake: CloseHandshake;
const ask = vi.fn();
const end = vi.fn();

beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
  pageStands = true;
  // `pageStands` is passed as a function, so a test can still change the variable after the
  // handshake is made.
  handshake = closeHandshake({ pageStands: () => pageStands, ask, end });
});
afterEach(() => vi.useRealTimers());

test('a page that takes the request may think as long as it likes, and closes the window itself', () => {
  expect(handshake.mayClose()).toBe(false);
  expect(ask).toHaveBeenCalledOnce();
  handshake.taken();
  vi.advanceTimersByTime(60 * TAKING_LIMIT);
  expect(end).not.toHaveBeenCalled();
  handshake.allow();
  expect(handshake.mayClose()).toBe(true);
});

test('a page that is still loading or has gone is not asked', () => {
  pageStands = false;
  expect(handshake.mayClose()).toBe(true);
  expect(ask).not.toHaveBeenCalled();
});

test('a page that does not take the request loses the window, however often the designer tries meanwhile', () => {
  for (let tries = 0; tries < 5; tries++) {
    expect(handshake.mayClose()).toBe(false);
    // Five steps of 3 seconds make up the limit of 15. The timer of the first try runs out at the
    // last step; if each try restarted it, `end` would not be called.
    vi.advanceTimersByTime(TAKING_LIMIT / 5);
  }
  expect(ask).toHaveBeenCalledOnce();
  expect(end).toHaveBeenCalledOnce();
});

test('a page that hangs while its question is open cannot hold the next close', () => {
  handshake.mayClose();
  handshake.taken();
  // `taken` has cleared the first wait, so this close asks again and gets a time limit of its own.
  expect(handshake.mayClose()).toBe(false);
  expect(ask).toHaveBeenCalledTimes(2);
  vi.advanceTimersByTime(TAKING_LIMIT);
  expect(end).toHaveBeenCalledOnce();
});

test('a page that ends instead of answering takes the window with it; one that ends at another time does not', () => {
  // Only a request that is still untaken ties the window to the page's end: there is none yet
  // here, and none after `taken` below.
  expect(handshake.pageGone()).toBe(false);
  handshake.mayClose();
  handshake.taken();
  expect(handshake.pageGone()).toBe(false);
  handshake.mayClose();
  expect(handshake.pageGone()).toBe(true);
  expect(end).toHaveBeenCalledOnce();
});

test('nothing happens to a window that has closed', () => {
  handshake.mayClose();
  handshake.closed();
  vi.advanceTimersByTime(TAKING_LIMIT);
  expect(end).not.toHaveBeenCalled();
});
