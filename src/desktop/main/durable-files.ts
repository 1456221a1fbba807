import { constants } from 'node:fs';
import {
  chmod,
  copyFile,
  type FileHandle,
  lstat,
  mkdir,
  open,
  readdir,
  rename,
  rm,
  rmdir,
  stat,
} from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { isRecord } from '../../contract/plain';
import { cannotFlush, errorCode, isMissing, LONG_DELAYS, patiently } from './disk-troubles';
import { lookAt, WRITE } from './links';

interface Putting {
  /** Tells those apart who may write the same file at once. */
  by?: string;
  /** For what is made again when a power cut takes it. */
  isPassing?: boolean;
  /** How long to wait for the new file while another program looks at it. */
  delays?: number[];
  /** Ends that wait. */
  signal?: AbortSignal | undefined;
}

/**
 * Has a file written beside its place, and puts it there in one step when it is whole. When anything fails, what was there
 * stays, and nothing of the new file does: on a full disk, others need the room.
 */
export async function putInPlace<Result>(
  path: string,
  write: (temporary: string) => Promise<Result>,
  { by, isPassing = false, delays, signal }: Putting = {},
): Promise<Result> {
  const temporary = by ? `${path}.${by}.tmp` : `${path}.tmp`;
  // What a crash has left, or a link to another file.
  await patiently(() => rm(temporary, { force: true }));
  try {
    const result = await write(temporary);
    await patiently(() => {
      signal?.throwIfAborted();
      return rename(temporary, path);
    }, delays);
    if (!isPassing) await flushFolder(dirname(path));
    return result;
  } catch (failure) {
    await patiently(() => rm(temporary, { force: true })).catch(() => {});
    throw failure;
  }
}

/** Puts new content in a file's place in one step. */
export function replaceFile(path: string, content: string | Uint8Array): Promise<void> {
  return putInPlace(path, (temporary) => writeFlushed(temporary, content, 'wx'));
}

/** Writes a file and makes its content last. What was written of it is removed when that fails. */
export async function writeFlushed(path: string, content: string | Uint8Array, flags?: 'wx'): Promise<void> {
  await lookAt(path);
  await writeParts(path, (file) => file.writeFile(content), flags ?? WRITE);
}

/** Writes a new file part by part, and makes its content last. What was written of it is removed when that fails. */
export async function writeParts<Result>(
  path: string,
  write: (file: FileHandle) => Promise<Result>,
  flags: 'wx' | number = 'wx',
): Promise<Result> {
  const file = await patiently(() => open(path, flags));
  try {
    try {
      const result = await write(file);
      await flush(file);
      return result;
    } finally {
      await file.close();
    }
  } catch (failure) {
    await rm(path, { force: true }).catch(() => {});
    throw failure;
  }
}

/** Copies a file without holding it in memory, and makes the copy last. It is as open to others as its folder, and not as the first. */
export async function copyFlushed(from: string, to: string): Promise<void> {
  await copyFile(from, to, constants.COPYFILE_EXCL | constants.COPYFILE_FICLONE);
  try {
    // Some network folders know no permissions.
    const { mode } = await stat(dirname(to));
    await chmod(to, (mode & 0o666) | 0o600).catch(() => {});
    const copy = await patiently(() => open(to, 'r+'));
    await flush(copy).finally(() => copy.close());
  } catch (failure) {
    await rm(to, { force: true }).catch(() => {});
    throw failure;
  }
}

/** Renames within one folder and makes the new name last. */
export async function moveFile(from: string, to: string): Promise<void> {
  await patiently(() => rename(from, to));
  await flushFolder(dirname(to));
}

/** Renames a folder that has just been filled, and makes the new name last. */
export async function moveFolder(from: string, to: string): Promise<void> {
  await patiently(() => rename(from, to), LONG_DELAYS);
  await flushFolder(dirname(to));
}

/** Makes a folder where there is none, but not its parents: a project folder that has gone is not made again. */
export async function makeFolder(path: string): Promise<void> {
  try {
    await mkdir(path);
    await flushFolder(dirname(path));
  } catch (failure) {
    if (errorCode(failure) !== 'EEXIST') throw failure;
  }
}

/** Makes new names in a folder last. Windows keeps them without being asked, and refuses to be. */
export async function flushFolder(folder: string): Promise<void> {
  if (process.platform === 'win32') return;
  const handle = await open(folder, 'r');
  try {
    await flush(handle);
  } finally {
    await handle.close();
  }
}

/** Makes what is open last, where its disk can do that. */
async function flush(file: FileHandle): Promise<void> {
  try {
    await file.sync();
  } catch (failure) {
    if (!cannotFlush(failure)) throw failure;
  }
}

/** Removes a folder and what it holds, one file after another: the platform's own way takes all threads for it. */
export async function removeFolder(path: string): Promise<void> {
  for (const name of await readdir(path)) {
    const inside = join(path, name);
    await ((await lstat(inside)).isDirectory() ? removeFolder(inside) : rm(inside, { force: true }));
  }
  await patiently(() => rmdir(path));
}

/** Writes something that is to be kept beside a file, under a name that says why and when. */
export async function writeBeside(path: string, why: 'replaced', content: string): Promise<void> {
  const kept = asideName(path, why);
  await writeFlushed(kept, content);
  console.warn(`[files] a copy was kept as ${basename(kept)}`);
}

/** Leaves a copy of a file that cannot be read whole beside it. */
export async function keepCopy(path: string): Promise<void> {
  const copy = asideName(path, 'unreadable');
  await copyFile(path, copy, constants.COPYFILE_FICLONE);
  console.warn(`[files] ${basename(path)} was kept as ${basename(copy)}`);
}

/** Moves a file that is to be kept out of the way, under a name that says why and when. Answers its new path. */
export async function setAside(path: string, why: 'unreadable' | 'replaced' = 'unreadable'): Promise<string> {
  const kept = asideName(path, why);
  await patiently(() => rename(path, kept));
  console.warn(`[files] ${basename(path)} was kept as ${basename(kept)}`);
  return kept;
}

/**
 * Why something could not be made in a folder, for the user. Where Windows keeps programs that it doesn't know out of the
 * user's own folders, it says that what they make is missing.
 */
export async function whyNotMadeIn(folder: string, failure: unknown): Promise<unknown> {
  const isNew = isRecord(failure) && failure.code === 'ENOENT' && dirname(String(failure.path)) === folder;
  if (!isNew || !(await exists(folder).catch(() => false))) return failure;
  return new Error('安全软件不允许在这里新建文件。请换一个位置，或在安全软件中允许本应用写入');
}

/** Whether there is such a file or folder, or a link. Fails when that cannot be said now. */
export async function exists(path: string): Promise<boolean> {
  return (await fileSize(path)) !== null;
}

/** A file's size, or null when there is no such file. */
export async function fileSize(path: string): Promise<number | null> {
  try {
    return (await lstat(path)).size;
  } catch (failure) {
    if (isMissing(failure)) return null;
    throw failure;
  }
}

function asideName(path: string, why: string): string {
  return `${path}.${why}-${new Date().toISOString().replace(/[:.]/g, '-')}`;
}
