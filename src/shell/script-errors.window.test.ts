/*
 * Drives the page's failure listeners on fake time and checks both what reaches the boot log and
 * what the error box shows. Time moves by hand, so each step builds on the one before.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { watchScriptErrors } from './script-errors';
import { openTestDesktop } from './test-desktop';

afterEach(() => vi.useRealTimers());

test('uncaught failures are written and shown, an equal script error once in four seconds', () => {
  vi.useFakeTimers();
  document.body.innerHTML = '<div id="errbox" class="hidden"></div>';
  const { heard } = openTestDesktop();
  watchScriptErrors();
  const box = document.getElementById('errbox');
  const fail = (message: string) =>
    dispatchEvent(new ErrorEvent('error', { message, filename: 'virda://studio/assets/index.js', lineno: 7 }));

  fail('断了');
  fail('断了');
  expect(heard).toHaveLength(1);
  expect(heard[0]).toEqual(['bootlog', expect.stringMatching(/^\d\d:\d\d:\d\d {2}ERROR: 断了 {2}@ index\.js:7$/)]);
  // At exactly 4000 ms the gap is no longer below the limit, so the equal error counts again.
  vi.advanceTimersByTime(4000);
  fail('断了');
  expect(heard).toHaveLength(2);

  vi.advanceTimersByTime(7000);
  const promise = Promise.resolve();
  dispatchEvent(new PromiseRejectionEvent('unhandledrejection', { promise, reason: '没有网络' }));
  expect(heard[2]?.[1]).toMatch(/ASYNC-ERROR: 没有网络$/);
  // The box's earlier timer had 1000 ms left; still showing after 7900 proves that the rejection
  // restarted it.
  vi.advanceTimersByTime(7900);
  expect(box?.textContent).toBe('⚠ 异步错误：没有网络');
  expect(box?.classList.contains('hidden')).toBe(false);
  vi.advanceTimersByTime(100);
  expect(box?.classList.contains('hidden')).toBe(true);
});
