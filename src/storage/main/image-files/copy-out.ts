import { randomUUID } from 'node:crypto';
import { rm, writeFile } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';
import { asFileName } from '../../../contract/file-names';
import type { Outcome } from '../../../contract/outcome';
import type { PictureToCopy } from '../../../contract/requests';
import type { Turned } from '../../../contract/turned';
import { errorCode, fileFailureText, isMissing, patiently } from '../../../desktop/main/disk-troubles';
import { copyFlushed, exists, fileSize, makeFolder, putInPlace } from '../../../desktop/main/durable-files';
import { placeIn, readUnlinked } from '../../../desktop/main/links';
import { turnedPicture } from '../decoding/decoder';
import { contentPath, isBareFileName } from '../file-names';
import { pictureEnding } from '../images/picture-ending';

const LONGEST_NAME = 70;

/**
 * Copies stored pictures into a folder of the project, under names that say something to the user. What lies there already
 * stays as it is: the user may have worked on it.
 */
export async function exportImages(
  projectPath: string,
  items: PictureToCopy[],
): Promise<Outcome<{ dir: string; copied: number; skipped: number }>> {
  if (items.length === 0) return { ok: false, msg: '没有可导出的图片' };
  const taken = new Set<string>();
  let dir: string;
  try {
    dir = await placeIn(projectPath, '导出图片');
    await makeFolder(dir);
    for (const { name, label, turned } of items) {
      const picture = isBareFileName(name) && (await storedPicture(projectPath, name));
      if (!picture) continue;
      // Of the other types, a turned one becomes a PNG.
      if (turned && !['.jpg', '.webp'].includes(picture.ending)) picture.ending = '.png';
      const names = namesFor(name, label, picture.ending);
      if (turned) await copyTurned(picture, turned, dir, names, taken);
      else await copyOnce(picture.path, dir, names, taken);
    }
  } catch (failure) {
    return { ok: false, msg: `导出失败：${fileFailureText(failure)}` };
  }
  return { ok: true, dir, copied: taken.size, skipped: items.length - taken.size };
}

/** Null for what is no picture, or lies elsewhere. */
async function storedPicture(projectPath: string, name: string): Promise<{ path: string; ending: string } | null> {
  try {
    const path = await contentPath(projectPath, name);
    const ending = await patiently(() => pictureEnding(path));
    return ending ? { path, ending } : null;
  } catch (failure) {
    if (isMissing(failure) || errorCode(failure) === 'ELOOP') return null;
    throw failure;
  }
}

/** A picture that cannot be turned is left out: as it is stored, it would show something else than the canvas. */
async function copyTurned(
  { path, ending }: { path: string; ending: string },
  turned: Turned,
  folder: string,
  names: Iterable<string>,
  taken: Set<string>,
): Promise<void> {
  const bytes = await turnedPicture(path, ending, turned);
  if (!bytes) return;
  const made = join(folder, `${randomUUID()}.tmp`);
  try {
    await writeFile(made, bytes, { flag: 'wx' });
    await copyOnce(made, folder, names, taken);
  } finally {
    await rm(made, { force: true }).catch(() => {});
  }
}

/** What the copy can be called, the best name first. */
function* namesFor(name: string, label: string, extension: string): Iterable<string> {
  const base = asFileName((label || basename(name, extname(name))).replace(/\s+/g, ' '), LONGEST_NAME) || '图片';
  yield `${base}${extension}`;
  for (let count = 2; ; count += 1) yield `${base}-${count}${extension}`;
}

/** Takes the first name under which nothing else lies. */
async function copyOnce(from: string, folder: string, names: Iterable<string>, taken: Set<string>): Promise<void> {
  for (const name of names) {
    if (taken.has(sameName(name))) continue;
    const to = join(folder, name);
    const isFree = !(await exists(to));
    if (!isFree && !(await haveSameContent(from, to))) continue;
    // One that is cut off leaves nothing that looks like a picture.
    if (isFree) await putInPlace(to, (temporary) => copyFlushed(from, temporary));
    taken.add(sameName(name));
    return;
  }
}

/** Some disks take names for the same that are written in other letters, or in other forms of one. */
function sameName(name: string): string {
  return name.normalize('NFC').toLowerCase();
}

async function haveSameContent(one: string, other: string): Promise<boolean> {
  return (
    (await fileSize(one)) === (await fileSize(other)) && (await readUnlinked(one)).equals(await readUnlinked(other))
  );
}
