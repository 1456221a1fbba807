import { inject } from 'vitest';
import type { CanvasState } from '../../contract/canvas-state';
import type { ProjectRecord } from '../../contract/projects';
import { answerSync } from '../../shell/test-desktop';

/** For tests: the main process's own code, with a real disk. */
export interface RealDisk {
  /** Runs before a request is carried out, and before the window hears of it: it can wait or fail. */
  before(name: string): unknown;
  after(name: string): unknown;
  /** A new project with this canvas. */
  project(name: string, canvas: CanvasState): Promise<ProjectRecord>;
  /** A project's canvas as another process would read it now. */
  read(project: ProjectRecord): Promise<CanvasState>;
  /** Another computer writes a project's canvas. */
  replace(project: ProjectRecord, canvas: CanvasState): Promise<void>;
  /** The main process begins anew, and knows nothing of the project any more. */
  forget(project: ProjectRecord): Promise<void>;
}

/** Lets the page speak to the main process's own code. */
export function openRealDisk(): RealDisk {
  const address = inject('mainProcess');
  // Pictures and uploads stand beside the page.
  document.head.append(Object.assign(document.createElement('base'), { href: address }));
  const ask = async (path: string, payload?: unknown) =>
    (
      await fetch(`${address}${path}`, { method: 'POST', body: payload === undefined ? '' : JSON.stringify(payload) })
    ).json();
  const disk: RealDisk = {
    before: () => {},
    after: () => {},
    async project(name, canvas) {
      // Other pages have the same main process.
      const ownName = `${name} ${crypto.randomUUID()}`;
      const { project } = (await ask('requests/project:create', { accountId: 'designer', name: ownName })).answer;
      await ask('requests/canvas:save', { projectPath: project.path, state: canvas });
      return project;
    },
    read: ({ path }) => ask(`disk/${encodeURIComponent(path)}`),
    replace: ({ path }, canvas) => ask(`replace/${encodeURIComponent(path)}`, canvas),
    forget: ({ path }) => ask(`forget/${encodeURIComponent(path)}`),
  };
  window.desktop = {
    async request(name, payload) {
      await disk.before(name);
      const answer = await ask(`requests/${name}`, payload);
      await disk.after(name);
      return answer;
    },
    requestSync: answerSync,
    tell: () => {},
    listen: () => () => {},
  };
  return disk;
}
