import { access, realpath, statfs } from 'node:fs/promises';
import { isAbsolute, relative, resolve, sep } from 'node:path';
import { withoutDevice } from '../../../contract/file-names';

const MB = 1024 ** 2;
/** What has to stay free beside a copy. */
const SPARE_BYTES = 64 * MB;

/** A name as part of a folder's name, on every platform. */
export function safeName(name: string): string {
  const safe = name
    .trim()
    .replace(/[\\/:*?"<>|\p{Cc}]/gu, '_')
    .slice(0, 72)
    // The cut may have gone through the middle of a character.
    .replace(/[\ud800-\udbff]$/, '');
  return withoutDevice(safe) || '项目';
}

/** The local time as 20240305-090702. */
export function timestamp(time: number): string {
  const date = new Date(time);
  const digits = (...parts: number[]) => parts.map((part) => String(part).padStart(2, '0')).join('');
  const day = digits(date.getFullYear(), date.getMonth() + 1, date.getDate());
  return `${day}-${digits(date.getHours(), date.getMinutes(), date.getSeconds())}`;
}

/** Where a folder really lies, whatever links lead to it. Fails with `otherwise` when it cannot be reached. */
export async function realFolder(path: string, otherwise: string): Promise<string> {
  try {
    return await realPath(path);
  } catch {
    throw new Error(otherwise);
  }
}

/** Whether one of two places, the first an existing folder, lies inside the other. */
export async function areNested(folder: string, realPlace: string): Promise<boolean> {
  const realOne = await realPath(folder);
  return liesIn(realPlace, realOne) || liesIn(realOne, realPlace);
}

/** Fails when a disk has no room for a copy of this size. Some disks cannot say how much they have. */
export async function assertDiskSpace(folder: string, bytes: number): Promise<void> {
  const free = await statfs(folder).then(
    ({ bavail, bsize }) => bavail * bsize,
    () => Number.NaN,
  );
  const missing = bytes + SPARE_BYTES - free;
  if (missing > 0) throw new Error(`目标磁盘可用空间不足，至少还需要约 ${Math.ceil(missing / MB)} MB`);
}

/** Windows does not know this of virtual drives, such as those that show an online storage: there, links count as folders. */
async function realPath(path: string): Promise<string> {
  return realpath(path).catch(async () => {
    await access(path);
    return resolve(path);
  });
}

function liesIn(path: string, folder: string): boolean {
  const way = relative(folder, path);
  return way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way);
}
