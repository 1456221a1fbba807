import type { ProjectRecord } from '../../contract/projects';
import { say } from './say';

/**
 * One project, as long as the window is open: the same token whenever it is on the canvas. Whoever waits for a file, a
 * picture or an engine takes the token first and asks it afterwards, so that no result reaches another project.
 */
export interface ProjectScope {
  readonly project: ProjectRecord;
  /** Whether the project is on the canvas: still, or again. */
  isOpen(): boolean;
  /**
   * Ends once all that is stored of the project is on the canvas, or cannot be. Whoever adds something new waits for it:
   * the view is still to come, and with a load that fails everything leaves the canvas.
   */
  loaded: Promise<void>;
  /**
   * Aborted when the project leaves the canvas, also if it comes back at once: its nodes are others then. It is for
   * whoever holds the nodes themselves; work that lasts finds them by their ids.
   */
  readonly showing: AbortSignal;
}

/** A token for each project that anybody has asked for. They hold next to nothing. */
const scopes: ProjectScope[] = [];

let current: ProjectScope | null = null;
let showing = new AbortController();

/** The token of the project on the canvas; null without one. */
export function projectScope(): ProjectScope | null {
  return current;
}

/** The token of the project on the canvas, for what cannot be done without one: the user is told when there is none. */
export function requireProject(): ProjectScope | null {
  if (!current) say('请先打开项目', true);
  return current;
}

/** Ends once the project is on the canvas with all that is stored of it: when the user comes back to it, if they have left. */
export async function backOnCanvas(scope: ProjectScope): Promise<void> {
  while (!scope.isOpen()) {
    await new Promise<void>((resolve) => addEventListener('project-ready', () => resolve(), { once: true }));
  }
  await scope.loaded;
}

/** Puts a project on the canvas, or none. */
export function changeProject(project: ProjectRecord | null): ProjectScope | null {
  showing.abort();
  showing = new AbortController();
  // The record is that of its tab now, which a rename changes.
  current = project && Object.assign(scopeOf(project), { project, loaded: Promise.resolve(), showing: showing.signal });
  return current;
}

/** The token of any project, also of one that has not been on the canvas yet. */
export function scopeOf(project: ProjectRecord): ProjectScope {
  const known = scopes.find(({ project: { id, path } }) => id === project.id && path === project.path);
  if (known) return known;
  const scope: ProjectScope = {
    project,
    isOpen: () => current === scope,
    loaded: Promise.resolve(),
    showing: AbortSignal.abort(),
  };
  scopes.push(scope);
  return scope;
}
