import { setTimeout as pause } from 'node:timers/promises';
import type {
  CanvasCompactResult,
  CanvasDiff,
  CanvasSaved,
  CanvasSaveMode,
  CanvasSaveResult,
  CanvasState,
} from '../../../contract/canvas-state';
import { clonePlain } from '../../../contract/plain';
import { fileFailureText } from '../../../desktop/main/disk-troubles';
import { type CanvasCacheEntry, canvasCache, filesUnchanged, newRevision } from './canvas-cache';
import { withCanvasLock } from './canvas-lock';
import { canvasKey } from './canvas-paths';
import { entryToSave, keepTheirs } from './entry-to-save';
import { journalLine } from './journal';
import { liveState, wholeDiff } from './live-state';
import { appendChange, appendLastChange, finishWriting, foldJournal, Overtaken, startCanvas } from './write-canvas';

const IDLE_MS = 30_000;
/** Two computers that save into one folder at the same moment do not meet so often. */
const MOST_TRIES = 6;
const LONGEST_PAUSE = 80;
const NO_CHANGE: CanvasDiff = { nodeUpserts: [], nodeDeletes: [], edgeUpserts: [], edgeDeletes: [], meta: {} };

/**
 * Saves what has changed since the last save. With its id, the project is not taken for another in its folder. Where the
 * change `replaces` another computer's, what the files hold becomes a version first.
 */
export function saveCanvasDiff(
  projectPath: string,
  diff: CanvasDiff = NO_CHANGE,
  projectId?: string,
  replaces = false,
): Promise<CanvasSaveResult> {
  return saving(projectPath, async () => {
    // What JSON cannot hold would be gone after a restart, so the cached state must not hold it either.
    const change = clonePlain(diff);
    const line = journalLine(change);
    const append = async (entry: CanvasCacheEntry) =>
      (await appendChange(entry, change, line)) &&
      saved(entry, line.length, { mode: 'diff', journalOps: entry.journalOps });

    // Mostly nobody else has touched the files. Then one step looks at them and adds the line.
    const known = canvasCache.get(canvasKey(projectPath));
    const answer = !replaces && known && (!projectId || projectId === known.projectId) && (await append(known));
    if (answer) return answer;
    const entry = await entryToSave(projectPath, 'change', projectId);
    if (!entry) return { ok: false, msg: '缺少可用的基础存档，请执行完整保存' };
    if (replaces) await keepTheirs(entry);
    return (await append(entry)) || saveByCompaction(entry, change, 'compact');
  });
}

/** Saves the whole state in the place of whatever was there, which becomes a version first where it `replaces` another computer's. */
export function saveCanvas(
  projectPath: string,
  state: CanvasState,
  projectId?: string,
  replaces = false,
): Promise<CanvasSaveResult> {
  return saving(projectPath, () => replaceCanvas(projectPath, state, projectId, replaces));
}

/**
 * Saves the whole state in the place of whatever was there, for a task that has the project's lock. Fails where a save
 * answers why not.
 */
export async function replaceCanvas(
  projectPath: string,
  state: CanvasState,
  projectId?: string,
  replaces = false,
): Promise<CanvasSaved> {
  const next = liveState(state);
  const entry = await entryToSave(projectPath, 'whole', projectId);
  if (entry && replaces) await keepTheirs(entry);
  if (entry) return saveByCompaction(entry, wholeDiff(entry.state, next), 'full');
  const started = await startCanvas(projectPath, next);
  canvasCache.set(canvasKey(projectPath), started.entry);
  return saved(started.entry, started.bytes, { mode: 'full' });
}

/** Folds the journal into the base file; without `force` only when the project has been idle. */
export function compactCanvas(projectPath: string, force: boolean): Promise<CanvasCompactResult> {
  return withCanvasLock(projectPath, () => compact(projectPath, force));
}

/** Lets go of the canvas of a project that has been closed, its journal folded as if it had been idle. */
export function forgetCanvas(projectPath: string): Promise<void> {
  return withCanvasLock(projectPath, async () => {
    try {
      await compact(projectPath, true);
    } finally {
      canvasCache.delete(canvasKey(projectPath));
    }
  });
}

/** Needs the project's lock. */
async function compact(projectPath: string, force: boolean): Promise<CanvasCompactResult> {
  const entry = canvasCache.get(canvasKey(projectPath));
  if (!entry) return { ok: false, reason: 'no-cache' };
  const { journalOps } = entry;
  if (journalOps === 0) return { ok: false, reason: 'no-journal', journalOps };
  if (!force && Date.now() - entry.lastSaveAt < IDLE_MS) return { ok: false, reason: 'not-idle', journalOps };
  // Files that another program has changed are left to the next save or load.
  if (!(await filesUnchanged(entry))) return { ok: false, reason: 'no-cache' };
  try {
    await untilAlone(async (isFirst) => {
      const own = isFirst ? entry : await entryToSave(projectPath, 'change');
      if (!own) return;
      await foldJournal(own, await appendLastChange(own, NO_CHANGE));
      await finishWriting(own);
    });
  } catch (failure) {
    if (failure instanceof Overtaken) return { ok: false, reason: 'no-cache' };
    throw failure;
  }
  return { ok: true, compacted: true, journalOps: 0 };
}

async function saveByCompaction(
  entry: CanvasCacheEntry,
  change: CanvasDiff,
  mode: 'compact' | 'full',
): Promise<CanvasSaved> {
  const before = entry.journalBytes;
  const text = await appendLastChange(entry, change);
  try {
    const bytes = await foldJournal(entry, text);
    return saved(entry, bytes, mode === 'full' ? { mode } : { mode, journalOps: 0 });
  } catch (failure) {
    if (failure instanceof Overtaken) throw failure;
    console.warn('[save] no new base file; the journal holds the change', failure);
    return saved(entry, entry.journalBytes - before, { mode: 'diff', journalOps: entry.journalOps });
  }
}

async function saved(entry: CanvasCacheEntry, bytes: number, how: CanvasSaveMode): Promise<CanvasSaved> {
  entry.journalWarning = '';
  entry.revision = newRevision();
  await finishWriting(entry);
  const { replaced, revision } = entry;
  delete entry.replaced;
  return { ok: true, ...how, bytes, revision, ...(replaced && { replaced }) };
}

function saving(projectPath: string, save: () => Promise<CanvasSaveResult>): Promise<CanvasSaveResult> {
  return withCanvasLock(projectPath, async () => {
    try {
      return await untilAlone(save);
    } catch (failure) {
      return { ok: false, msg: fileFailureText(failure) };
    }
  });
}

/** Writes once more when another computer has written into the same folder meanwhile: by then, its work has been read. */
async function untilAlone<Result>(write: (isFirst: boolean) => Promise<Result>): Promise<Result> {
  for (let tries = 1; ; tries++) {
    try {
      return await write(tries === 1);
    } catch (failure) {
      if (!(failure instanceof Overtaken) || tries === MOST_TRIES) throw failure;
      await pause(Math.random() * LONGEST_PAUSE);
    }
  }
}
