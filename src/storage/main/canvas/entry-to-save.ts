import { keepCopy } from '../durable-files';
import { projectFilePath, readProjectFile } from '../projects/project-file';
import { type CanvasCacheEntry, canvasCache, filesUnchanged } from './canvas-cache';
import { canvasFilePaths, canvasKey } from './canvas-paths';
import { stateText, wholeDiff } from './live-state';
import { readCanvas } from './read-canvas';
import { appendLastChange, foldJournal, startCanvas } from './write-canvas';

/**
 * The state that a change is written over: what the window was last told, with files that say the same.
 * Null when there is none yet. Fails when the folder no longer holds the project. Needs the project's lock.
 */
export async function entryToSave(projectPath: string): Promise<CanvasCacheEntry | null> {
  const known = canvasCache.get(canvasKey(projectPath));
  if (known && (await filesUnchanged(known))) return known;
  const entry = known ? await confirm(known) : await readCanvas(projectPath);
  if (typeof entry === 'string') return null;
  canvasCache.set(canvasKey(projectPath), entry);
  return entry;
}

/** The files are not as they were left: touched only, changed by another program, or those of another project. */
async function confirm(known: CanvasCacheEntry): Promise<CanvasCacheEntry> {
  const { projectPath, projectId, state } = known;
  if (((await readProjectFile(projectFilePath(projectPath)))?.id ?? '') !== projectId) {
    throw new Error('项目文件夹已被移动、删除或替换，本次更改没有写入');
  }
  const found = await readCanvas(projectPath);
  if (typeof found === 'string') return (await startCanvas(projectPath, state)).entry;
  if (stateText(found.state) === stateText(state)) return found;

  console.warn(`[save] another program has changed the canvas in ${projectPath}; the open one goes on`);
  const { base, journal } = canvasFilePaths(projectPath);
  if (found.source === 'primary') await keepCopy(base, 'replaced');
  if (found.journalOps > 0) await keepCopy(journal, 'replaced');
  await foldJournal(found, await appendLastChange(found, wholeDiff(found.state, state)));
  return found;
}
