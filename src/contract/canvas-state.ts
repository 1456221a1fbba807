import type { OrderChange } from './record-order';

/** The version of CanvasState that this application writes. */
export const SCHEMA_VERSION = 3;

/** One node as it is stored. Every kind adds its own fields, in a fixed order. */
export interface NodeRecord {
  id: string;
  type: string;
  x?: number;
  y?: number;
  rotation?: number;
  sx?: number;
  sy?: number;
  [field: string]: unknown;
}

/** One connection of the node graph, from a node's output to a named input of another. */
export interface EdgeRecord {
  id: string;
  from: string;
  to: string;
  port: string;
  role: string;
}

/** The screen offset of the world's origin in pixels, and the zoom. */
export interface StageView {
  x: number;
  y: number;
  scale: number;
}

/** A project's canvas as one record. Keys stand in the order in which they are written. */
export interface CanvasState {
  version: number;
  anchor?: string | null;
  rooms: Record<string, unknown>;
  materials: Record<string, unknown>;
  currentRoom?: string;
  stage: StageView;
  edges: EdgeRecord[];
  nodes: NodeRecord[];
}

/** What has been made for a canvas and is not on it yet. */
export interface NewRecords {
  nodes: NodeRecord[];
  edges: EdgeRecord[];
}

/** The part of CanvasState beside nodes and edges; a difference carries only what changed. */
export type CanvasMeta = Partial<Omit<CanvasState, 'nodes' | 'edges'>>;

/**
 * What one save changes. Deletes are applied before upserts: a record that is there keeps its place, a new one comes
 * last. An order is given where that would not be the canvas's own.
 */
export interface CanvasDiff {
  nodeUpserts: NodeRecord[];
  nodeDeletes: string[];
  edgeUpserts: EdgeRecord[];
  edgeDeletes: string[];
  meta: CanvasMeta;
  nodeOrder?: OrderChange;
  edgeOrder?: OrderChange;
}

export type CanvasSource = 'cache' | 'primary' | 'backup' | 'temp';

/** The longer sides that thumbnails come in, from the smallest to the largest. */
export const THUMB_TIERS = [32, 256, 512, 768, 1024] as const;

export type ThumbTier = (typeof THUMB_TIERS)[number];

/** A thumbnail on the disk. */
export interface StoredThumb {
  ok: true;
  /** Where the page finds it. */
  url: string;
  /** The thumbnail itself, where it is small enough to come along. */
  dataURL?: string;
  /** The full size of the picture; 0 where that is not known. */
  width: number;
  height: number;
}

/** The stored thumbnails of one picture by size. */
export type PictureThumbs = Partial<Record<ThumbTier, StoredThumb>>;

/**
 * The stored thumbnails of a project by size, and by the name of the picture. The other way round, thousands of
 * small objects with numbers for keys would take the page 12 KB each.
 */
export type ThumbIndex = Partial<Record<ThumbTier, Record<string, StoredThumb>>>;

/**
 * The answer to a load.
 * `source` "none" with `ok` false is a new project: a valid project folder without any canvas file.
 * `source` "error" says in `msg` why an existing canvas could not be read; it must not be saved over.
 */
export type CanvasLoadResult =
  | {
      ok: true;
      state: CanvasState;
      /** Of the project that lies in the folder; empty when its project file cannot be read. */
      projectId: string;
      source: CanvasSource;
      journalOps: number;
      journalWarning: '' | 'trailing' | 'corrupt';
      revision: number;
      /** What was known of the project before is not all in it, and has become a version. */
      replaced?: true;
    }
  | { ok: false; state: null; source: 'none'; projectId: string }
  | { ok: false; state: null; source: 'error'; msg: string };

export type CanvasSaveResult = CanvasSaved | { ok: false; msg: string };

export type CanvasSaved = {
  ok: true;
  bytes: number;
  /** Stands for this state of the canvas as long as the main process runs: `canvas:isCurrent` asks by it. */
  revision: number;
  /** Another program's changes had to give way to this canvas; they are kept in a copy beside it. */
  replaced?: true;
} & CanvasSaveMode;

/** How a canvas was written: whole, whole with an emptied journal, or as one more line of the journal. */
export type CanvasSaveMode =
  { mode: 'full'; path?: string } | { mode: 'compact'; journalOps: 0 } | { mode: 'diff'; journalOps: number };

export type CanvasCompactResult =
  | { ok: true; compacted: true; journalOps: 0 }
  | { ok: false; reason: 'no-cache' | 'invalid-state' | 'no-journal' | 'not-idle'; journalOps?: number };
