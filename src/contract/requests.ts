import type { Account, AccountProfile, Credentials, ShellSettings } from './accounts';
import type { CanvasCompactResult, CanvasDiff, CanvasLoadResult, CanvasSaveResult, CanvasState } from './canvas-state';
import type { Available, Outcome } from './outcome';
import type { ProjectRecord } from './projects';

/** One request: what the window sends (`undefined` for nothing), and what the main process answers. */
interface Call<Payload, Answer> {
  payload: Payload;
  answer: Answer;
}

interface WindowRequests {
  'window:minimize': Call<undefined, true>;
  'window:toggle-maximize': Call<undefined, boolean>;
  'window:maximized-state': Call<undefined, boolean>;
  'window:set-fullscreen': Call<unknown, boolean>;
  'window:fullscreen-state': Call<undefined, boolean>;
  'window:close': Call<undefined, true>;
  'window:force-close': Call<undefined, boolean>;
  'app:openExternal': Call<string, Outcome>;
}

interface AccountRequests {
  'eula:check': Call<undefined, boolean>;
  'eula:accept': Call<undefined, true>;
  'settings:read': Call<undefined, ShellSettings>;
  'account:register': Call<Credentials, Outcome<{ account: Account }>>;
  'account:login': Call<Credentials, Outcome<{ account: Account }>>;
  'account:session': Call<undefined, Available<{ account: Account }>>;
  'account:logout': Call<undefined, true>;
  'account:list': Call<undefined, Account[]>;
  'account:profile': Call<string, AccountProfile | null>;
  'account:saveAvatar': Call<{ accountId: string; dataURL: string }, boolean>;
}

interface ProjectRequests {
  'project:list': Call<string, ProjectRecord[]>;
  'project:create': Call<{ accountId: string; name: string }, Outcome<{ project: ProjectRecord }>>;
  'project:rename': Call<{ accountId: string; projectId: string; name?: string }, Outcome<{ project: ProjectRecord }>>;
  'project:open': Call<string, Outcome<{ project: ProjectRecord; projects: ProjectRecord[]; skipped: string[] }>>;
  'project:touch': Call<{ accountId: string; projectId: string }, undefined>;
  'project:guide': Call<undefined, Outcome<{ project: ProjectRecord; exists: boolean }>>;
  'project:cover': Call<
    { projectPath: string },
    Available<{ dataURL: string; width: number; height: number; name: string; cached: true }>
  >;
}

interface CanvasRequests {
  'canvas:apiVersion': Call<undefined, number>;
  'canvas:load': Call<string, CanvasLoadResult>;
  'canvas:save': Call<{ projectPath: string; state: CanvasState }, CanvasSaveResult>;
  'canvas:saveDiff': Call<{ projectPath: string; diff?: CanvasDiff; fullState?: CanvasState }, CanvasSaveResult>;
  'canvas:compact': Call<string, CanvasCompactResult>;
}

interface ImageRequests {
  'img:write': Call<{ projectPath: string; dataURL: string }, Outcome<{ name: string; w: number; h: number }>>;
  'img:read': Call<{ projectPath: string; name: string }, Available<{ dataURL: string }>>;
  'img:delete': Call<{ projectPath: string; name: string }, { ok: boolean; msg?: string }>;
  'img:list': Call<{ projectPath: string }, { names: string[] }>;
  'img:copy': Call<
    { sourceProjectPath: string; sourceName: string; targetProjectPath: string },
    Outcome<{ name: string }>
  >;
  'dialog:importImages': Call<undefined, Array<{ name: string; dataURL: string }>>;
  'asset:saveImage': Call<
    { dataURL: string; label?: string },
    Outcome<{ name: string; thumb: string; width: number; height: number; label: string }>
  >;
  'asset:readImage': Call<string, Outcome<{ dataURL: string }>>;
  'asset:deleteImage': Call<string, { ok: boolean }>;
}

/** Everything that the window can ask of the main process. */
export interface Requests extends WindowRequests, AccountRequests, ProjectRequests, CanvasRequests, ImageRequests {}

/** The few requests for which the page's script waits. */
export interface SyncRequests {
  'app:version': Call<undefined, string>;
}

/** One-way messages from the window. */
export interface Messages {
  bootlog: string;
  /** The page has taken the close request and will answer it. */
  'window:close-taken': undefined;
}

/** One-way events from the main process. */
export interface Events {
  'window:maximized-state': boolean;
  'window:fullscreen-state': boolean;
  'window:close-request': undefined;
  /** This run draws without hardware acceleration, because earlier ones failed with it. */
  'window:safe-render-mode': undefined;
}
