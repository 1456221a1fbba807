import { mkdirSync, readFileSync, renameSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { app } from 'electron';
import { patientlySync } from './disk-troubles';
import { replaceWhole } from './whole-files';

/** The path of a file or folder in the user-data folder. */
export function userDataPath(...parts: string[]): string {
  return join(app.getPath('userData'), ...parts);
}

/** The path of a file or folder that belongs to the application itself. */
export function applicationPath(...parts: string[]): string {
  return join(app.getAppPath(), ...parts);
}

/** A JSON file's content; `fallback` when the file is missing or cannot be parsed. */
export function readJSON(path: string, fallback: unknown = null): unknown {
  try {
    return JSON.parse(patientlySync(() => readFileSync(path, 'utf8')));
  } catch {
    return fallback;
  }
}

/**
 * Writes a JSON file whole, indented by two spaces. The new text replaces the old in one step,
 * so a cut write leaves the old file. What stood there and could not be read is set aside first.
 */
export function writeJSON(path: string, value: unknown): void {
  setAsideIfUnreadable(path);
  writeWhole(path, JSON.stringify(value, null, 2));
}

/** The same for a content that is text or bytes already. */
export function writeWhole(path: string, content: string | Uint8Array): void {
  mkdirSync(dirname(path), { recursive: true });
  replaceWhole(path, content);
}

/** Moves a file out of the way under a name that says when; answers the new path. */
export function setAside(path: string): string {
  const stamp = new Date().toISOString().replace(/[:.]/g, '-');
  const kept = join(dirname(path), `${basename(path)}.unreadable-${stamp}`);
  patientlySync(() => renameSync(path, kept));
  console.warn(`[files] ${basename(path)} could not be read; kept as ${basename(kept)}`);
  return kept;
}

function setAsideIfUnreadable(path: string): void {
  let text: string;
  try {
    text = patientlySync(() => readFileSync(path, 'utf8'));
  } catch (failure) {
    if ((failure as NodeJS.ErrnoException).code === 'ENOENT') return;
    setAside(path);
    return;
  }
  try {
    JSON.parse(text);
  } catch {
    setAside(path);
  }
}
