import { logBoot } from './boot-log';

/** Keeps a choice of the user's for later runs. Where there is no room for it, this one goes by it all the same. */
export function remember(key: string, choice: string): void {
  try {
    localStorage.setItem(key, choice);
  } catch (failure) {
    logBoot(`WARN: ${key}: ${failure}`);
  }
}
