import type { CanvasSource } from '../../../contract/canvas-state';
import { inFileThread } from './file-threads';
import type { LiveState } from './live-state';

/** What the main process knows of one project's canvas. */
export interface CanvasCacheEntry {
  projectPath: string;
  /** The id in the project file when the canvas was read; empty without a readable project file. */
  projectId: string;
  state: LiveState;
  /** The file that the state was read from; the base file since the last save. */
  source: Exclude<CanvasSource, 'cache'>;
  /** Changes in the journal since the last compaction. */
  journalOps: number;
  /** How much of the journal is sound; all of it unless `needsFull`. */
  journalBytes: number;
  /** The files have to be put in order before the next write, which is a compaction. */
  needsFull: boolean;
  journalWarning: '' | 'trailing' | 'corrupt';
  /** Another number for every state that was read or saved; the window knows the state by it. */
  revision: number;
  /** Of the canvas files as they were read or left. */
  fingerprint: string;
  lastSaveAt: number;
  /** It holds what was saved from here in this run. */
  isOwn?: true;
  /** Another program's changes gave way to this state, which the window has still to learn. */
  replaced?: true;
}

/** By `canvasKey`. Changed only under the project's lock. */
export const canvasCache = new Map<string, CanvasCacheEntry>();

let revisions = 0;

export function newRevision(): number {
  revisions += 1;
  return revisions;
}

/** Whether a project's files are still as this entry left or read them. */
export async function filesUnchanged(entry: CanvasCacheEntry): Promise<boolean> {
  return entry.fingerprint === (await inFileThread('canvasStateFingerprint', entry.projectPath));
}
