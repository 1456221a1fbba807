import { closeSync, constants, fstatSync, fsyncSync, openSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { cannotFlush, patientlySync } from './disk-troubles';
import { lookAtSync, WRITE } from './links';

/*
 * These wait for the disk where they are called: for small files of the application's own, and for threads that have
 * nothing else to do.
 */

interface Replacing {
  /** Runs when the new content is on the disk. When it fails, the old one stays. */
  prepare?: () => void;
  /** Who may read and write the new file; as the system has it without. */
  mode?: number;
  /** Takes the steps that fail while another program holds the file. */
  take?: <Result>(step: () => Result) => Result;
}

/**
 * Replaces a file's content in one step and makes it last. Fails when another computer writes the same file of a shared
 * folder at the same moment: both call their new content by the same name.
 */
export function replaceWhole(
  path: string,
  content: string | Uint8Array,
  { prepare, mode, take = patientlySync }: Replacing = {},
): void {
  const temporary = `${path}.tmp`;
  lookAtSync(temporary);
  rmSync(temporary, { force: true });
  const file = take(() => openSync(temporary, WRITE | constants.O_EXCL, mode));
  let number = 0;
  const isOwn = () => lookAtSync(temporary)?.ino === number;
  try {
    try {
      writeFileSync(file, content);
      flush(file, fsyncSync);
    } finally {
      number = closeNumbered(file);
    }
    prepare?.();
    if (!isOwn()) throw Object.assign(new Error(`another program writes ${path}`), { code: 'EBUSY' });
    take(() => renameSync(temporary, path));
  } catch (failure) {
    if (isOwn()) rmSync(temporary, { force: true });
    throw failure;
  }
  flushFolder(dirname(path));
}

/**
 * Closes a file that has its content, and answers its number on the disk. On macOS, memory cards and the like number files by
 * where their content lies: an empty one has another number.
 */
function closeNumbered(file: number): number {
  try {
    return fstatSync(file).ino;
  } finally {
    closeSync(file);
  }
}

/** Makes renames and new names in a folder last. Windows keeps them without being asked, and refuses to be. */
export function flushFolder(folder: string): void {
  if (process.platform === 'win32') return;
  const handle = openSync(folder, 'r');
  try {
    flush(handle, fsyncSync);
  } finally {
    closeSync(handle);
  }
}

/** Makes what is open last, where its disk can do that. */
export function flush(file: number, step: (file: number) => void): void {
  try {
    step(file);
  } catch (failure) {
    if (!cannotFlush(failure)) throw failure;
  }
}
