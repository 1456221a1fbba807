import { readdir } from 'node:fs/promises';
import { basename } from 'node:path';
import { failureText, parseJSON } from '../../../contract/plain';
import { isMissing, patiently } from '../../../desktop/main/disk-troubles';
import { setAside } from '../../../desktop/main/durable-files';
import { readForeignJSON } from '../../../desktop/main/foreign-json';
import { placeIn } from '../../../desktop/main/links';
import type { CanvasCacheEntry } from './canvas-cache';
import { canvasFilePaths, canvasFolder } from './canvas-paths';
import { holdsAll, keepReplaced } from './giving-way';
import { readJournal } from './journal';
import { applyCanvasDiff, copyState, type LiveState, liveState, validCanvasState } from './live-state';

/**
 * What lies in a project beside the canvas that was read of it, and is not on that, becomes a version. Answers whether there
 * was any. Needs the project's lock.
 *
 * When two computers have changed a project while one of them was away, synchronising programs keep the files of one, and
 * put the other's beside them, each under a name of its own: "canvas (1).json", "canvas-OFFICE.json" or
 * "canvas.sync-conflict-20260105.json". And where the canvas is an older one, because the last is damaged, the journal has
 * what was done since.
 */
export async function keepOthersBeside(entry: CanvasCacheEntry): Promise<boolean> {
  const journal = basename(canvasFilePaths(entry.projectPath).journal);
  const names = await conflictedCopies(entry.projectPath);
  let isKept = false;
  for (const name of entry.source === 'primary' ? names : [...names, journal]) {
    try {
      const path = await placeIn(canvasFolder(entry.projectPath), name);
      const state = stateIn(name, await patiently(() => readForeignJSON(path)), entry.state);
      if (!state) continue;
      if (!holdsAll(entry.state, state)) {
        await keepReplaced({ ...entry, state }, name === journal ? 'latest' : 'theirs');
        isKept = true;
      }
      if (name !== journal) await setAside(path, 'replaced');
    } catch (failure) {
      if (isMissing(failure)) continue;
      // It stays where it is, for the next time.
      console.warn(`[canvas] ${name} could not be kept:`, failureText(failure));
    }
  }
  return isKept;
}

/** Whole canvases before journals. */
async function conflictedCopies(projectPath: string): Promise<string[]> {
  const { base, journal } = canvasFilePaths(projectPath);
  const own = [base, journal].map((path) => basename(path));
  const names = await readdir(canvasFolder(projectPath)).catch(() => []);
  // To Windows and macOS, a name in capitals is the canvas itself.
  return names.filter((name) => /canvas.*\.jsonl?$/i.test(name) && !own.includes(name.toLowerCase())).sort(wholeFirst);
}

function wholeFirst(one: string, other: string): number {
  return Number(isJournal(one)) - Number(isJournal(other));
}

function isJournal(name: string): boolean {
  return /l$/i.test(name);
}

/** The canvas that a copy speaks of; null when it is none, or not whole yet. */
function stateIn(name: string, bytes: Buffer, current: LiveState): LiveState | null {
  if (isJournal(name)) {
    const { changes } = readJournal(bytes, Buffer.alloc(0));
    return changes.length > 0 ? changes.reduce(applyCanvasDiff, copyState(current)) : null;
  }
  const state = parseJSON(new TextDecoder().decode(bytes));
  return validCanvasState(state) ? liveState(state) : null;
}
