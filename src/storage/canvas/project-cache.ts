import { forgetHistoryOf } from '../../canvas/stage/history/history';
import { forgetImageRuntime } from '../../canvas/stage/media/runtimes';
import type { CanvasLoadResult, CanvasState } from '../../contract/canvas-state';
import type { ProjectRecord } from '../../contract/projects';
import { thumbIndexes } from './thumb-indexes';

type Loaded = Extract<CanvasLoadResult, { ok: true }>;

/** What is known of a project's files without asking the main process. */
export interface ProjectStateEntry {
  /** The state that the main process holds. Its records are private: whoever changes them copies them first. */
  state: CanvasState;
  /** Where the state was read from, and what was wrong with it, until a save has put it right. */
  source: Loaded['source'];
  journalWarning: Loaded['journalWarning'];
  /** By which the main process knows the state. */
  revision: number;
}

const PROJECT_STATE_CACHE_LIMIT = 6;

/** By project folder, the least recently used first. */
const projectStateCache = new Map<string, ProjectStateEntry>();

export function rememberProjectState({ path }: Pick<ProjectRecord, 'path'>, entry: ProjectStateEntry): void {
  projectStateCache.delete(path);
  projectStateCache.set(path, entry);
  for (const oldest of projectStateCache.keys()) {
    if (projectStateCache.size <= PROJECT_STATE_CACHE_LIMIT) break;
    projectStateCache.delete(oldest);
  }
}

export function cachedProjectState(project: Pick<ProjectRecord, 'path'>): ProjectStateEntry | undefined {
  const entry = projectStateCache.get(project.path);
  if (entry) rememberProjectState(project, entry);
  return entry;
}

/** Nobody knows any more what the files say; the next load asks the main process. */
export function doubtProjectState({ path }: Pick<ProjectRecord, 'path'>): void {
  projectStateCache.delete(path);
}

/** Forgets all that the window holds of a project, its pictures and undo steps included. */
export function forgetProjectState(project: Pick<ProjectRecord, 'path'> | string): void {
  const path = typeof project === 'string' ? project : project.path;
  projectStateCache.delete(path);
  thumbIndexes.delete(path);
  forgetImageRuntime(path);
  forgetHistoryOf(path);
}

export function forgetAllProjectStates(): void {
  for (const path of new Set([...projectStateCache.keys(), ...thumbIndexes.keys()])) forgetProjectState(path);
}
