import { rmSync } from 'node:fs';

/**
 * Removes a folder with all that is in it, also what others still write there: each try finds what has come since the last.
 * @param {string} folder
 */
export function removeFolder(folder) {
  for (let triesLeft = 9; ; triesLeft--) {
    try {
      rmSync(folder, { recursive: true, force: true, maxRetries: 3 });
      return;
    } catch (failure) {
      if (triesLeft === 0) throw failure;
    }
  }
}
