import { setImmediate } from 'node:timers/promises';
import { vi } from 'vitest';

/** For tests: the pauses that were made. They take no time, though the clock shows it. */
export const pauses: number[] = [];

export async function pause(milliseconds: number, signal?: AbortSignal): Promise<void> {
  await setImmediate(undefined, { signal });
  pauses.push(milliseconds);
  vi.setSystemTime(Date.now() + milliseconds);
}
