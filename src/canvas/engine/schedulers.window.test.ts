/*
 * Checks on faked time that two requests lead to one run, counted from the later one.
 */
import { expect, test, vi } from 'vitest';
import { followGraphPorts, scheduleGraphPorts } from './schedulers';

test('a burst of requests ends in one refresh, the usual time after the last', () => {
  vi.useFakeTimers();
  const refresh = vi.fn();
  followGraphPorts(refresh);
  scheduleGraphPorts(0);
  // Replaces the run due after 0 ms with one after the usual 80.
  scheduleGraphPorts();
  vi.advanceTimersByTime(79);
  expect(refresh).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  expect(refresh).toHaveBeenCalledTimes(1);
  vi.useRealTimers();
});
