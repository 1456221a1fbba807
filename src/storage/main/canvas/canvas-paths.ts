import { join, resolve } from 'node:path';

export interface CanvasFilePaths {
  /** The whole state as of the last compaction. */
  base: string;
  /** The base before that. */
  backup: string;
  /** The base being written; it stays only after an interrupted write. */
  temp: string;
  /** The changes since the base was written, one line a save. */
  journal: string;
}

export function canvasFilePaths(projectPath: string): CanvasFilePaths {
  const base = join(canvasFolder(projectPath), 'canvas.json');
  return {
    base,
    backup: `${base}.bak`,
    temp: `${base}.tmp`,
    journal: join(canvasFolder(projectPath), 'canvas.journal.jsonl'),
  };
}

export function canvasFolder(projectPath: string): string {
  return join(projectPath, 'Config');
}

/** Under this key a project's state is cached and its writes wait for each other. */
export function canvasKey(projectPath: string): string {
  return resolve(projectPath);
}
