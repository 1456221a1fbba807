import { logBoot } from './boot-log';

/** The choices of this run for which the page's storage had no room. */
const unstored = new Map<string, string>();

/** Keeps a choice of the user's for later runs. Where there is no room for it, this one goes by it all the same. */
export function remember(key: string, choice: string): void {
  try {
    localStorage.setItem(key, choice);
    unstored.delete(key);
  } catch (failure) {
    unstored.set(key, choice);
    logBoot(`WARN: ${key}: ${failure}`);
  }
}

/** The choice that was kept last; null where there is none. */
export function remembered(key: string): string | null {
  return unstored.get(key) ?? localStorage.getItem(key);
}
