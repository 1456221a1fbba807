import { keepCopy } from '../durable-files';
import { projectFilePath, readProjectFile } from '../projects/project-file';
import { type CanvasCacheEntry, canvasCache, filesUnchanged } from './canvas-cache';
import { canvasFilePaths, canvasKey, writtenFingerprint } from './canvas-paths';
import { stateText, wholeDiff } from './live-state';
import { readCanvas } from './read-canvas';
import { appendLastChange, foldJournal, startCanvas } from './write-canvas';

export const PROJECT_HAS_GONE = '项目文件夹已被移动、删除或替换，本次更改没有写入';

/**
 * The state that a change or a whole state is written over: what the window was last told, with files that say
 * the same. Null when there is none yet. Fails when the folder no longer holds the project. Needs the project's lock.
 */
export async function entryToSave(projectPath: string, by: 'change' | 'whole'): Promise<CanvasCacheEntry | null> {
  const known = canvasCache.get(canvasKey(projectPath));
  if (known && (await filesUnchanged(known))) return known;
  const entry = known ? await confirm(known) : await readCanvas(projectPath);
  if (typeof entry === 'string') return null;
  // The window has never seen this canvas: a synchronising program has brought it, or it is an older copy.
  if (!known && by === 'whole' && !isMoved(entry)) await keepReplaced(entry);
  canvasCache.set(canvasKey(projectPath), entry);
  return entry;
}

/** The files are not as they were left: touched only, changed by another program, or those of another project. */
async function confirm(known: CanvasCacheEntry): Promise<CanvasCacheEntry> {
  const { projectPath, projectId, state } = known;
  if (((await readProjectFile(projectFilePath(projectPath)))?.id ?? '') !== projectId) {
    throw new Error(PROJECT_HAS_GONE);
  }
  const found = await readCanvas(projectPath);
  if (typeof found === 'string') return (await startCanvas(projectPath, state)).entry;
  if (stateText(found.state) === stateText(state)) return found;

  console.warn(`[save] another program has changed the canvas in ${projectPath}; the open one goes on`);
  await keepReplaced(found);
  await foldJournal(found, await appendLastChange(found, wholeDiff(found.state, state)));
  found.fingerprint = writtenFingerprint(projectPath);
  return found;
}

/** Whether the project was last seen like this in another folder. */
function isMoved({ projectId, state }: CanvasCacheEntry): boolean {
  const text = stateText(state);
  return [...canvasCache.values()].some((other) => other.projectId === projectId && stateText(other.state) === text);
}

/** Leaves copies of the files that are about to say something else. */
async function keepReplaced(found: CanvasCacheEntry): Promise<void> {
  if (found.source !== 'primary') return;
  const { base, journal } = canvasFilePaths(found.projectPath);
  await keepCopy(base, 'replaced');
  if (found.journalOps > 0) await keepCopy(journal, 'replaced');
  found.replaced = true;
}
