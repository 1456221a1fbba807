import { projectIdIn } from '../projects/project-file';
import { type CanvasCacheEntry, canvasCache, filesUnchanged } from './canvas-cache';
import { canvasKey } from './canvas-paths';
import { holdsAll, keepReplaced } from './giving-way';
import { stateText, wholeDiff } from './live-state';
import { readCanvas } from './read-canvas';
import { appendLastChange, foldJournal, startCanvas } from './write-canvas';

const PROJECT_HAS_GONE = '项目文件夹已被移动、删除或替换，本次更改没有写入';

/**
 * The state that a change or a whole state is written over: what the window was last told, with files that say
 * the same. Null when there is none yet. Fails when the folder no longer holds the project, which is the one with
 * this id where the caller knows it. Needs the project's lock.
 */
export async function entryToSave(
  projectPath: string,
  by: 'change' | 'whole',
  wantedId = '',
): Promise<CanvasCacheEntry | null> {
  const known = canvasCache.get(canvasKey(projectPath));
  const isUnchanged = known && (await filesUnchanged(known));
  const projectId = isUnchanged ? known.projectId : await projectIdIn(projectPath);
  if (wantedId && projectId && projectId !== wantedId) throw new Error(PROJECT_HAS_GONE);
  if (isUnchanged) return known;
  // Where the project file could not be read at first, a synchronising program may have brought it since.
  if (known?.projectId && known.projectId !== projectId) throw new Error(PROJECT_HAS_GONE);
  const entry = known ? await confirm(known) : await readCanvas(projectPath);
  if (typeof entry === 'string') return null;
  // The window has never seen this canvas: a synchronising program has brought it, or it is an older copy.
  if (!known && by === 'whole' && !isMoved(entry)) await keepTheirs(entry);
  canvasCache.set(canvasKey(projectPath), entry);
  return entry;
}

/** The project's files are not as they were left: touched only, or changed by another program. */
async function confirm({ projectPath, state }: CanvasCacheEntry): Promise<CanvasCacheEntry> {
  const found = await readCanvas(projectPath);
  if (typeof found === 'string') return (await startCanvas(projectPath, state)).entry;
  if (stateText(found.state) === stateText(state)) return found;

  console.warn(`[save] another program has changed the canvas in ${projectPath}; the open one goes on`);
  if (!holdsAll(state, found.state)) await keepTheirs(found);
  await foldJournal(found, await appendLastChange(found, wholeDiff(found.state, state)));
  return found;
}

/** Whether the project was last seen like this in another folder. */
function isMoved({ projectId, state }: CanvasCacheEntry): boolean {
  const text = stateText(state);
  return [...canvasCache.values()].some((other) => other.projectId === projectId && stateText(other.state) === text);
}

/** What the files hold is about to give way. An older copy that was read in their place stays where it is. */
export async function keepTheirs(found: CanvasCacheEntry): Promise<void> {
  if (found.source !== 'primary') return;
  await keepReplaced(found, 'theirs');
  found.replaced = true;
}
