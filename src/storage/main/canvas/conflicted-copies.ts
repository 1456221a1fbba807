import { readdir } from 'node:fs/promises';
import { basename } from 'node:path';
import { failureText, parseJSON } from '../../../contract/plain';
import { patiently } from '../../../desktop/main/disk-troubles';
import { placeIn, readUnlinked } from '../../../desktop/main/links';
import { putAside } from '../durable-files';
import type { CanvasCacheEntry } from './canvas-cache';
import { canvasFilePaths, canvasFolder } from './canvas-paths';
import { holdsAll, keepReplaced } from './giving-way';
import { readJournal } from './journal';
import { applyCanvasDiff, copyState, type LiveState, liveState, validCanvasState } from './live-state';

/**
 * Two computers have changed a project while one of them was away. Synchronising programs keep the files of one, and put
 * the other's beside them, each under a name of its own, like "canvas (1).json", "canvas-OFFICE.json" or
 * "canvas.sync-conflict-20260105.json". What only those hold becomes a version. Answers whether there was any. Needs the
 * project's lock.
 */
export async function keepConflictedCopies(entry: CanvasCacheEntry): Promise<boolean> {
  let isKept = false;
  for (const name of await conflictedCopies(entry.projectPath)) {
    try {
      const path = await placeIn(canvasFolder(entry.projectPath), name);
      const state = stateIn(name, await patiently(() => readUnlinked(path)), entry.state);
      if (!state) continue;
      if (!holdsAll(entry.state, state)) {
        await keepReplaced({ ...entry, state }, 'theirs');
        isKept = true;
      }
      await putAside(path, 'replaced');
    } catch (failure) {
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
  return names.filter((name) => /canvas.*\.jsonl?$/i.test(name) && !own.includes(name)).sort(wholeFirst);
}

function wholeFirst(one: string, other: string): number {
  return Number(isJournal(one)) - Number(isJournal(other));
}

function isJournal(name: string): boolean {
  return name.endsWith('l');
}

/** The canvas that a copy speaks of; null when it is none, or not whole yet. */
function stateIn(name: string, bytes: Buffer, current: LiveState): LiveState | null {
  if (isJournal(name)) {
    const { changes, warning } = readJournal(bytes, Buffer.alloc(0));
    return warning ? null : changes.reduce(applyCanvasDiff, copyState(current));
  }
  const state = parseJSON(new TextDecoder().decode(bytes));
  return validCanvasState(state) ? liveState(state) : null;
}
