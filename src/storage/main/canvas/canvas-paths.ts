import { type Stats, statSync } from 'node:fs';
import { stat } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { isMissing } from '../durable-files';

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

/** Changes whenever the canvas files change, also when another project's stand in their place. */
export async function canvasStateFingerprint(projectPath: string): Promise<string> {
  const { base, journal } = canvasFilePaths(projectPath);
  return fingerprintOf(await Promise.all([base, journal].map(statIfThere)));
}

/**
 * The same without waiting, for files that have just been written. Anywhere else a network folder
 * that does not answer would hold up the whole application.
 */
export function writtenFingerprint(projectPath: string): string {
  const { base, journal } = canvasFilePaths(projectPath);
  return fingerprintOf([base, journal].map((path) => statSync(path, { throwIfNoEntry: false })));
}

function fingerprintOf(files: Array<Stats | undefined>): string {
  return files.map((file) => (file ? `${Math.round(file.mtimeMs)}:${file.size}` : '0:0')).join('|');
}

async function statIfThere(path: string): Promise<Stats | undefined> {
  try {
    return await stat(path);
  } catch (failure) {
    if (isMissing(failure)) return undefined;
    throw failure;
  }
}
