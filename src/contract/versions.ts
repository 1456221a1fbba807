import type { CanvasState } from './canvas-state';

/**
 * Saved by the user, by the application from time to time, by a restore before it replaces the canvas, or because it gave
 * way when two computers had changed the project.
 */
export type VersionKind = 'manual' | 'auto' | 'restore' | 'replaced';

/** What the list shows of a stored canvas. */
export interface CanvasVersionMeta {
  id: string;
  createdAt: number;
  label: string;
  kind: VersionKind;
  stats: { nodes: number; edges: number };
  /** The size of its file. */
  bytes: number;
}

export interface CreatedVersion extends CanvasVersionMeta {
  hash: string;
  /** The canvas was the same as in the newest version of this kind, which stands for the new one. */
  unchanged?: true;
}

export interface RestoredVersion {
  /** What the project's canvas holds from now on. */
  state: CanvasState;
  /** By which the main process knows this state. */
  revision: number;
  /** The size of the canvas file. */
  bytes: number;
  meta: Pick<CanvasVersionMeta, 'id' | 'label' | 'createdAt' | 'stats'>;
}
