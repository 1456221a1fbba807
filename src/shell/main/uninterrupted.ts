import { type BrowserWindow, powerSaveBlocker, session } from 'electron';
import { finishRuntimeHealth } from './runtime-health';

/** What lasts now, by the platform's numbers for what keeps the computer awake. */
const lasting = new Set<number>();

/**
 * Keeps a computer that nobody uses awake until this has ended: asleep, it loses its connections, and with them what was
 * paid for.
 */
export async function uninterrupted<Result>(work: Promise<Result>): Promise<Result> {
  const blocker = powerSaveBlocker.start('prevent-app-suspension');
  lasting.add(blocker);
  try {
    return await work;
  } finally {
    lasting.delete(blocker);
    powerSaveBlocker.stop(blocker);
  }
}

/** Changes that have waited so many milliseconds for their save are not being saved: their disk is full, or away. */
const LONGEST_SAVE = 10_000;

/** Since when the canvas has had changes that no save has carried; infinite without any. */
let unsavedSince = Number.POSITIVE_INFINITY;

export function noteUnsaved(isUnsaved: boolean): void {
  unsavedSince = isUnsaved ? Date.now() : Number.POSITIVE_INFINITY;
}

/**
 * When it shuts down, Windows ends the application without closing its window. While something lasts, or cannot be saved,
 * it is asked to wait, and the user is asked as at any other close.
 */
export function followShutdown(window: BrowserWindow): void {
  window.on('query-session-end', (event) => {
    if (lasting.size === 0 && Date.now() - unsavedSince < LONGEST_SAVE) return;
    event.preventDefault();
    window.close();
  });
  // From here on nobody can hold it back, and nothing else is told: neither of a quit, nor that the window closes.
  window.on('session-end', () => {
    session.defaultSession.flushStorageData();
    finishRuntimeHealth();
  });
}
