import type { CanvasLoadResult, CanvasState, ThumbIndex } from '../../contract/canvas-state';
import type { ProjectRecord } from '../../contract/projects';

type Loaded = Extract<CanvasLoadResult, { ok: true }>;

/** What is known of a project's files without asking the main process. */
export interface ProjectStateEntry {
  /** The state that the main process holds. Its records are private: whoever changes them copies them first. */
  state: CanvasState;
  thumbnailIndex: ThumbIndex;
  /** Where the state was read from, and what was wrong with it, until a save has put it right. */
  source: Loaded['source'];
  journalWarning: Loaded['journalWarning'];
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

/** Forgets what is known of a project; the next load asks the main process. */
export function forgetProjectState(project: Pick<ProjectRecord, 'path'> | string): void {
  projectStateCache.delete(typeof project === 'string' ? project : project.path);
}

export function forgetAllProjectStates(): void {
  projectStateCache.clear();
}
