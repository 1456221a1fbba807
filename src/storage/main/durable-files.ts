import { constants } from 'node:fs';
import { copyFile, type FileHandle, lstat, mkdir, open, readdir, rename, rm, rmdir } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { isRecord } from '../../contract/plain';
import { cannotFlush, errorCode, isMissing, LONG_DELAYS, patiently } from '../../desktop/main/disk-troubles';
import { lookAt, WRITE } from '../../desktop/main/links';

/** Writes a file and makes its content last. What was written of it is removed when that fails. */
export async function writeFlushed(path: string, content: string | Uint8Array, flags?: 'wx'): Promise<void> {
  await lookAt(path);
  const file = await patiently(() => open(path, flags ?? WRITE));
  try {
    try {
      await file.writeFile(content);
      await flush(file);
    } finally {
      await file.close();
    }
  } catch (failure) {
    await rm(path, { force: true }).catch(() => {});
    throw failure;
  }
}

/** Puts new content in a file's place in one step. */
export async function replaceFile(path: string, content: string | Uint8Array): Promise<void> {
  const temporary = `${path}.tmp`;
  await writeFlushed(temporary, content);
  try {
    await moveFile(temporary, path);
  } catch (failure) {
    await rm(temporary, { force: true }).catch(() => {});
    throw failure;
  }
}

/** Renames within one folder and makes the new name last. */
export async function moveFile(from: string, to: string): Promise<void> {
  await patiently(() => rename(from, to));
  await flushFolder(dirname(to));
}

/** The same for a folder that has just been filled. */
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
export async function flush(file: FileHandle): Promise<void> {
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
  console.warn(`[storage] a copy was kept as ${basename(kept)}`);
}

/** Leaves a copy of a file that cannot be read whole beside it. */
export async function keepCopy(path: string): Promise<void> {
  const copy = asideName(path, 'unreadable');
  await copyFile(path, copy, constants.COPYFILE_FICLONE);
  console.warn(`[storage] ${basename(path)} was kept as ${basename(copy)}`);
}

/** Moves a file that cannot be read out of the way of the next one. */
export async function setAside(path: string): Promise<void> {
  await putAside(path, 'unreadable');
}

/** Gives a file that is to be kept a name that says why and when. */
export async function putAside(path: string, why: 'unreadable' | 'replaced'): Promise<void> {
  const kept = asideName(path, why);
  await patiently(() => rename(path, kept));
  console.warn(`[storage] ${basename(path)} was kept as ${basename(kept)}`);
}

/**
 * Why something could not be made in a folder, for the user. Where Windows keeps programs that it doesn't know out of the
 * user's own folders, it says that what they make is missing.
 */
export async function refusalIn(folder: string, failure: unknown): Promise<unknown> {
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
