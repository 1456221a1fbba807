import type { ProjectRecord } from '../../contract/projects';
import { say } from './say';

/**
 * The token of one open project. Whoever waits for a file, a picture or an engine takes the token
 * first and asks it afterwards: once the project has gone, the result must not reach another.
 */
export interface ProjectScope {
  readonly project: ProjectRecord;
  /** Whether this project is still the one on the canvas. */
  isOpen(): boolean;
  /**
   * Ends once all that is stored of the project is on the canvas, or cannot be. Whoever adds something new waits for it:
   * the view is still to come, and with a load that fails everything leaves the canvas.
   */
  loaded: Promise<void>;
}

let current: ProjectScope | null = null;

/** The token of the project on the canvas; null without one. */
export function projectScope(): ProjectScope | null {
  return current;
}

/** The same for what cannot be done without a project: the user is told when there is none. */
export function requireProject(): ProjectScope | null {
  if (!current) say('请先打开项目', true);
  return current;
}

/** Puts a project on the canvas, or none; every earlier token ends. */
export function changeProject(project: ProjectRecord | null): ProjectScope | null {
  if (!project) {
    current = null;
    return null;
  }
  const scope: ProjectScope = { project, isOpen: () => current === scope, loaded: Promise.resolve() };
  current = scope;
  return scope;
}
