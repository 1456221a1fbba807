import type { ProjectRecord } from '../../contract/projects';

/** What the project tabs and the canvas tell each other through the window. */
interface ProjectEvents {
  /** The canvas is to show this project now. The canvas keeps the very object, so a later rename reaches it. */
  'project-opened': ProjectRecord;
  /** The project stands on the canvas. */
  'project-ready': Pick<ProjectRecord, 'id' | 'name' | 'path'>;
  /** The project could not be loaded; the canvas says why and offers to try again. */
  'project-failed': Pick<ProjectRecord, 'id' | 'name' | 'path'>;
  /** The project has been taken off the canvas, ready or not, and none is in its place. */
  'project-closed': Pick<ProjectRecord, 'id' | 'name' | 'path'>;
  /** The open project has another name. */
  'project-renamed': ProjectRecord;
  'canvas-dirty-state': { dirty: boolean; projectId: string | null };
}

declare global {
  interface WindowEventMap {
    'project-opened': CustomEvent<ProjectEvents['project-opened']>;
    'project-ready': CustomEvent<ProjectEvents['project-ready']>;
    'project-failed': CustomEvent<ProjectEvents['project-failed']>;
    'project-closed': CustomEvent<ProjectEvents['project-closed']>;
    'project-renamed': CustomEvent<ProjectEvents['project-renamed']>;
    'canvas-dirty-state': CustomEvent<ProjectEvents['canvas-dirty-state']>;
  }
}

export function announce<Name extends keyof ProjectEvents>(name: Name, detail: ProjectEvents[Name]): void {
  window.dispatchEvent(new CustomEvent(name, { detail }));
}
