import { constants, lstat, lstatSync, readFile, type Stats } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';

/*
 * A project can come from anybody, and a link in it can lead anywhere on the computer, or to a stranger's server. So none
 * is followed, to read, to write or to delete. The project's own folder may lie behind one, as synchronised ones do.
 */

// With thousands of small files, these take a third of the time of their namesakes in `fs/promises`.
const look = promisify(lstat);
// Its types know only the names of flags.
const read = promisify(readFile) as unknown as (path: string, how: { flag: number }) => Promise<Buffer<ArrayBuffer>>;

/** Between a look and the opening, a link can still take a file's place. Windows has no such flag. */
const UNLINKED = constants.O_NOFOLLOW ?? 0;
export const READ = constants.O_RDONLY | UNLINKED;
export const WRITE = constants.O_WRONLY | constants.O_CREAT | constants.O_TRUNC | UNLINKED;
export const APPEND = constants.O_WRONLY | constants.O_CREAT | constants.O_APPEND | UNLINKED;

/**
 * The path of a file or folder in a project, which need not be there. Fails where a link lies, or one of the folders on
 * the way is one. Whatever is done with the files of a project begins here.
 */
export async function placeIn(projectPath: string, ...parts: string[]): Promise<string> {
  let path = projectPath;
  for (const part of parts.filter(Boolean)) {
    path = join(path, part);
    await lookAt(path);
  }
  return path;
}

/** What lies at a path; null for nothing. Fails for a link. */
export async function lookAt(path: string): Promise<Stats | null> {
  return unlinked(await look(path).catch(nothingThere));
}

/** What lies at a path, for threads that wait for the disk; null for nothing. Fails for a link. */
export function lookAtSync(path: string): Stats | null {
  return unlinked(lstatSync(path, { throwIfNoEntry: false }) ?? null);
}

/** What a file holds. Fails for a link, and with a `SyntaxError` for one of more than `most` bytes. */
export async function readUnlinked(path: string, most = Number.POSITIVE_INFINITY): Promise<Buffer<ArrayBuffer>> {
  const found = await lookAt(path);
  if (found && found.size > most) throw new SyntaxError('文件内容过大');
  return read(path, { flag: READ });
}

function unlinked(found: Stats | null): Stats | null {
  if (found?.isSymbolicLink()) throw Object.assign(new Error('a link lies there'), { code: 'ELOOP' });
  return found;
}

function nothingThere(failure: NodeJS.ErrnoException): null {
  if (failure.code === 'ENOENT' || failure.code === 'ENOTDIR') return null;
  throw failure;
}
