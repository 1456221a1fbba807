import { afterEach, expect, test, vi } from 'vitest';
import { pageRecovery, SOON } from './page-recovery';

afterEach(() => vi.useRealTimers());

test('the page comes back by itself, but not in an endless loop', async () => {
  vi.useFakeTimers();
  const window = { load: vi.fn(), askToLoad: vi.fn(async () => true), end: vi.fn() };
  const recover = pageRecovery(window);
  await recover();
  expect(window.askToLoad).not.toHaveBeenCalled();
  vi.advanceTimersByTime(SOON - 1);
  await recover();
  expect(window.askToLoad).toHaveBeenCalledOnce();
  vi.advanceTimersByTime(SOON);
  await recover();
  expect(window.askToLoad).toHaveBeenCalledOnce();
  expect(window.load).toHaveBeenCalledTimes(3);

  window.askToLoad.mockResolvedValue(false);
  await recover();
  expect(window.load).toHaveBeenCalledTimes(3);
  expect(window.end).toHaveBeenCalledOnce();
});
