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

/**
 * When it shuts down, Windows ends the application without closing its window. While something lasts, it is asked to wait,
 * and the user is asked as at any other close.
 */
export function followShutdown(window: BrowserWindow): void {
  window.on('query-session-end', (event) => {
    if (lasting.size === 0) return;
    event.preventDefault();
    window.close();
  });
  // From here on nobody can hold it back, and nothing else is told: neither of a quit, nor that the window closes.
  window.on('session-end', () => {
    session.defaultSession.flushStorageData();
    finishRuntimeHealth();
  });
}
