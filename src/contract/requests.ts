import type { Account, AccountProfile, Credentials, ShellSettings } from './accounts';
import type { Call } from './call';
import type {
  CanvasCompactResult,
  CanvasDiff,
  CanvasLoadResult,
  CanvasSaveResult,
  CanvasState,
  NewRecords,
  PictureThumbs,
} from './canvas-state';
import type { DiagnosticsReport } from './diagnostics';
import type { EngineConfigs, EngineLoadAnswer, EngineSaveAnswer } from './engines';
import type { ImageServiceRequests } from './image-services';
import type { Asset, IncomingAsset, ListedAsset, StoredAsset } from './library';
import type { Available, Outcome } from './outcome';
import type { ProductRequests } from './products';
import type { ProjectFolder, ProjectRecord } from './projects';
import type { ServiceRequests } from './services';
import type { Turned } from './turned';
import type { UpdateRequests, UpdateSnapshot } from './updates';
import type { CanvasVersionMeta, CreatedVersion, RestoredVersion } from './versions';

/** A part of the page in its pixels. Without a width or a height it reaches to the page's edge. */
export interface PageRegion {
  x: number;
  y: number;
  width?: number;
  height?: number;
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
  'account:saveAvatar': Call<{ accountId: string; dataURL: string; official?: true }, boolean>;
}

interface SupportRequests {
  'proxy:set': Call<{ mode: string; custom?: string }, Outcome<{ rules: string; bypass: string }>>;
  /** The stored key of an engine, for a user who wants to see it. */
  'engines:readKey': Call<string, string>;
  'diagnostics:read': Call<undefined, DiagnosticsReport>;
  'diagnostics:openFolder': Call<undefined, Outcome>;
}

interface ProjectRequests {
  'project:list': Call<string, ProjectRecord[]>;
  'project:create': Call<{ accountId: string; name: string }, Outcome<{ project: ProjectRecord }>>;
  'project:rename': Call<
    { accountId: string; projectId: string; projectPath: string; name?: string },
    Outcome<{ project: ProjectRecord }>
  >;
  'project:open': Call<string, Outcome<{ project: ProjectRecord; projects: ProjectRecord[]; skipped: string[] }>>;
  'project:touch': Call<{ accountId: string; projectId: string; projectPath: string }, undefined>;
  /** The text that `project:keepTabs` has left for the account. */
  'project:keptTabs': Call<string, string | null>;
  /** Whether a project is in this folder, as far as can be said now. */
  'project:isThere': Call<{ projectId: string; projectPath: string }, boolean>;
  /**
   * `earlier` is the name under which a guide that has been set aside for a newer one is in the account's list. While it is
   * on the canvas, it stays as it is.
   */
  'project:guide': Call<
    { accountId: string; isOpen: boolean },
    Outcome<{ project: ProjectRecord; exists: boolean; earlier?: string }>
  >;
  'project:cover': Call<
    { projectPath: string },
    Available<{ dataURL: string; width: number; height: number; name: string; cached: true }>
  >;
}

/** With the project's id, a save or a restore is refused when another project lies in the folder. */
interface SaveTarget {
  projectPath: string;
  projectId?: string;
}

interface CanvasRequests {
  'canvas:apiVersion': Call<undefined, number>;
  'canvas:load': Call<ProjectFolder, CanvasLoadResult>;
  /** Loads a canvas for which nobody waits. */
  'canvas:readAhead': Call<ProjectFolder, CanvasLoadResult>;
  /** Whether the files still hold the state that a load or a save has answered with this revision. */
  'canvas:isCurrent': Call<{ projectPath: string; revision: number }, boolean>;
  'canvas:save': Call<SaveTarget & { state: CanvasState }, CanvasSaveResult>;
  /** With `replaces`, something of another computer's gives way: what the files hold becomes a version first. */
  'canvas:saveDiff': Call<
    SaveTarget & { diff?: CanvasDiff; fullState?: CanvasState; replaces?: boolean },
    CanvasSaveResult
  >;
  /** Adds to the files of a project that is not on the canvas. */
  'canvas:add': Call<SaveTarget & NewRecords, CanvasSaveResult>;
  'canvas:compact': Call<ProjectFolder, CanvasCompactResult>;
  /** A project has been closed: nothing of its canvas needs to stay in memory. */
  'canvas:forget': Call<ProjectFolder, void>;
}

interface VersionRequests {
  'version:create': Call<SaveTarget & { label: string }, Outcome<{ meta: CreatedVersion }>>;
  'version:list': Call<ProjectFolder, CanvasVersionMeta[]>;
  'version:restore': Call<SaveTarget & { id: string }, Outcome<RestoredVersion>>;
}

/** What is being edited on a node, as a text of its editor's own. */
interface DraftRequests {
  'draft:read': Call<{ projectPath: string; nodeId: string }, string | null>;
  /** Null takes it away. */
  'draft:write': Call<{ projectPath: string; nodeId: string; text: string | null }, true>;
}

interface BackupRequests {
  /** Whether a folder was made by `project:backup`. */
  'project:isBackup': Call<ProjectFolder, boolean>;
  'project:backup': Call<{ projectPath: string }, Outcome<{ path: string; bytes: number }>>;
  'project:restoreBackup': Call<{ accountId: string }, Outcome<{ project: ProjectRecord; bytes: number }>>;
}

/** Each answers the path of the file that was written, or null when the user chose none. */
interface ExportRequests {
  /** Also null when the picture could not be saved, which the user has been told. */
  'export:png': Call<string | { dataURL: string; name?: string }, string | null>;
  /** `parts` stands in the text for what has come before at an address. Or nobody wants it. */
  'export:dropWebPage': Call<undefined, undefined>;
  'export:webPage': Call<{ parts: string; html: string; title?: string }, string | null>;
  'export:list': Call<{ text: string; title: string; extension: 'csv' | 'json' }, string | null>;
  /** The pages of a book have come one by one, at an address. Or nobody wants them. */
  'export:dropPDF': Call<undefined, undefined>;
  'export:pdf': Call<{ book: string; aspect: string; title?: string }, string | null>;
}

interface CaptureRequests {
  'page:capture': Call<{ rect: PageRegion }, Outcome<{ dataURL: string }>>;
}

/** A file that the user has chosen; `img:writeChosen` stores it by its place. */
export interface ChosenImage {
  name: string;
  place: number;
  /** Upright; null for what is no picture. */
  size: { width: number; height: number } | null;
}

/** A new file of the project's pictures. */
export interface StoredPicture {
  name: string;
  /** As it lies in the file; 0 where that is not known. */
  w: number;
  h: number;
  /** Missing where the picture could not be decoded. */
  thumbs?: PictureThumbs;
}

interface ImageRequests {
  /** `thumbsLater`: the page has the picture already, and asks for its thumbnails when nobody waits any more. */
  'img:write': Call<{ projectPath: string; dataURL: string; thumbsLater?: boolean }, Outcome<StoredPicture>>;
  'img:read': Call<{ projectPath: string; name: string }, Available<{ dataURL: string }>>;
  'img:delete': Call<{ projectPath: string; name: string }, { ok: boolean; msg?: string }>;
  'img:list': Call<{ projectPath: string }, { names: string[] }>;
  'img:copy': Call<
    { sourceProjectPath: string; sourceName: string; targetProjectPath: string },
    Outcome<{ name: string; thumbs?: PictureThumbs }>
  >;
  'dialog:importImages': Call<undefined, Array<{ name: string; dataURL: string }>>;
  'dialog:chooseImages': Call<undefined, ChosenImage[]>;
  'img:writeChosen': Call<{ projectPath: string; place: number }, Outcome<StoredPicture>>;
  'asset:saveImage': Call<{ dataURL: string; label?: string }, Outcome<StoredAsset>>;
  /** Stores a picture of a project in the asset library; null where there is none. */
  'asset:copyImage': Call<{ projectPath: string; name: string; label?: string }, StoredAsset | null>;
  'asset:readImage': Call<string, Outcome<{ dataURL: string }>>;
}

/** The entries of the asset library, which belongs to no project and no account. */
interface LibraryRequests {
  /** With the ids of files that hold no entry any more, and how many others cannot be read at the moment. */
  'library:list': Call<undefined, { assets: ListedAsset[]; damaged: string[]; unreadable: number }>;
  /** Fails where there is no such entry. */
  'library:read': Call<string, Asset>;
  /** Replaces the entry with the same id. */
  'library:save': Call<Asset, ListedAsset>;
  'library:delete': Call<string, undefined>;
  /** Pictures that were stored for an entry which does not come. Those that any entry names stay. */
  'library:release': Call<string[], undefined>;
  /** Answers how many entries have been written; null when the user chose no file. */
  'library:export': Call<undefined, number | null>;
  /**
   * What the files that the user chooses bring, which are read once the window is told how many they are. Each entry is still
   * to be saved, or its pictures to be released.
   */
  'library:import': Call<undefined, IncomingAsset[] | null, number>;
}

interface ThumbRequests {
  'thumb:read': Call<
    { projectPath: string; name: string; edge?: number },
    Available<{ url?: string; mime?: string; dataURL?: string; width: number; height: number }>
  >;
  /** Makes them from the picture; undefined where only the page can. */
  'thumb:make': Call<{ projectPath: string; name: string }, PictureThumbs | undefined>;
  'thumb:write': Call<
    { projectPath: string; name: string; edge: number; payload: { dataURL: string; width: number; height: number } },
    { ok: true; url: string } | { ok: false; msg?: string }
  >;
}

/** What lies on the system's clipboard. */
export interface ClipboardContent {
  /** The names of the forms that it comes in, with `files` for copied files. */
  formats: string[];
  /** Its picture; empty without one, and for one that the page has already. */
  dataURL: string;
  /** Differs for every other picture; empty without one. */
  mark: string;
}

/** A stored picture that is copied for the user, under a name that says something, as it is seen. */
export interface PictureToCopy {
  /** The stored file. */
  name: string;
  /** What the user calls the picture. */
  label: string;
  turned?: Turned;
}

interface ImageFileRequests {
  'project:exportImages': Call<
    { projectPath: string; items: PictureToCopy[] },
    Outcome<{ dir: string; copied: number; skipped: number }>
  >;
  'project:openFolder': Call<{ projectPath: string; sub?: string }, Outcome<{ path: string }>>;
  'project:revealImage': Call<{ projectPath: string; name: string }, Outcome<{ path: string }>>;
  /** `mark` tells this picture from all others that can lie there later. */
  'clipboard:writeImage': Call<string, Outcome<{ mark: string }>>;
  /** Sends no picture with this mark, which the page has already. */
  'clipboard:read': Call<string, ClipboardContent>;
  'clipboard:paste': Call<undefined, boolean>;
  'clipboard:clear': Call<undefined, void>;
}

interface ConversationRequests {
  /** What `conversations:keep` has left of the assistant's conversations. */
  'conversations:kept': Call<undefined, string | null>;
}

/** Everything that the window can ask of the main process. */
export interface Requests
  extends WindowRequests,
    AccountRequests,
    SupportRequests,
    ProjectRequests,
    CanvasRequests,
    VersionRequests,
    DraftRequests,
    BackupRequests,
    ExportRequests,
    CaptureRequests,
    ImageRequests,
    LibraryRequests,
    ThumbRequests,
    ImageFileRequests,
    ProductRequests,
    ConversationRequests,
    ServiceRequests,
    ImageServiceRequests,
    UpdateRequests {}

/** The few requests for which the page's script waits. */
export interface SyncRequests {
  'app:version': Call<undefined, string>;
  'engines:loadSync': Call<undefined, EngineLoadAnswer>;
  'engines:saveSync': Call<EngineConfigs, EngineSaveAnswer>;
}

/** One-way messages from the window. */
export interface Messages {
  bootlog: string;
  'project:keepTabs': { accountId: string; text: string };
  'bought:keep': string;
  'conversations:keep': string;
  /** The page has taken the close request and will answer it. */
  'window:close-taken': undefined;
  /** Brings the window to the front, for a question that the user does not expect where they are. */
  'window:show': undefined;
  /** Whether the open canvas has changes that no finished save has carried. */
  'project:unsaved': boolean;
  /** The page begins to build the canvas of the project in this folder, or to draw it, or has ended both. Meanwhile it answers nobody. */
  'canvas:building': { path: string; isOver: boolean };
  /** The page no longer wants what it has asked for with this call's id. */
  'request:cancel': string;
}

/** One-way events from the main process. */
export interface Events {
  /** News of a request that is still under way, under its call's id. */
  'request:progress': { call: string; progress: unknown };
  'window:maximized-state': boolean;
  'window:fullscreen-state': boolean;
  'window:close-request': undefined;
  /** This run draws without hardware acceleration, because earlier ones failed with it. */
  'window:safe-render-mode': undefined;
  /** There are stored engine settings, and they cannot be read now. */
  'engines:unreadable': undefined;
  'update:changed': UpdateSnapshot;
}
