import { setTimeout as wait } from 'node:timers/promises';

/** Lets some time pass, and fails at once when the signal ends the waiting. */
export async function pause(milliseconds: number, signal?: AbortSignal): Promise<void> {
  await wait(milliseconds, undefined, { signal });
}
