import type { ProjectRecord } from '../../contract/projects';

/** News of the open project, for whoever follows it through the window. Nobody has to answer. */
interface ProjectEvents {
  /** The canvas is empty for this project, which is being loaded. A later rename changes this very object. */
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
