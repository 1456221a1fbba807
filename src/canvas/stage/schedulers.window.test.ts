/*
 * Tests on fake timers how several requests for a scene sync become one.
 */
import { expect, test, vi } from 'vitest';
import { followSceneSync, scheduleSceneSync } from './schedulers';

test('a burst of requests ends in one refresh, the usual time after the last', () => {
  vi.useFakeTimers();
  const refresh = vi.fn();
  followSceneSync(refresh);
  // The next call clears this timer, so its 0 ms never count.
  scheduleSceneSync(0);
  scheduleSceneSync();
  vi.advanceTimersByTime(89);
  expect(refresh).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  expect(refresh).toHaveBeenCalledTimes(1);
  vi.useRealTimers();
});
