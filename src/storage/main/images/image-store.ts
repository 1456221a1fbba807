/*
 * Reads, deletes, lists and copies the pictures in a project's content folder. Names are checked
 * before a path is made of them, and failures come back as answers instead of being thrown. A copy
 * is written under a fresh name, and its thumbnails are made once the file is in place.
 */
import { randomUUID } from 'node:crypto';
import { readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { PictureThumbs } from '../../../contract/canvas-state';
import type { Available, Outcome } from '../../../contract/outcome';
import { fileFailureText } from '../../../desktop/main/disk-troubles';
import { copyFlushed, exists, flushFolder, makeFolder } from '../../../desktop/main/durable-files';
import { readUnlinked } from '../../../desktop/main/links';
import { contentPath, imageDataURL, isBareFileName } from '../file-names';
import { makeThumbnails } from '../thumbnails/make-thumbnails';
import { pictureEnding } from './picture-ending';

export async function readImage(projectPath: string, name: string): Promise<Available<{ dataURL: string }>> {
  if (!isBareFileName(name)) return { ok: false };
  try {
    return { ok: true, dataURL: imageDataURL(name, await readUnlinked(await contentPath(projectPath, name))) };
  } catch {
    return { ok: false };
  }
}

export async function deleteImage(projectPath: string, name: string): Promise<{ ok: boolean; msg?: string }> {
  if (!isBareFileName(name)) return { ok: false };
  try {
    // With force, a file that is already gone counts as deleted.
    await rm(await contentPath(projectPath, name), { force: true });
    return { ok: true };
  } catch (failure) {
    return { ok: false, msg: fileFailureText(failure) };
  }
}

export async function listImages(projectPath: string): Promise<{ names: string[] }> {
  // A folder that cannot be read, as in a project without pictures, gives an empty list.
  const names = await contentPath(projectPath)
    .then((folder) => readdir(folder))
    .catch(() => []);
  // Files that got there under other names are left out.
  return { names: names.filter((name) => name.startsWith('content-')) };
}

/** Stores another project's picture in this one, under a name of its own. */
export async function copyImage(
  from: string,
  sourceName: string,
  to: string,
): Promise<Outcome<{ name: string; thumbs?: PictureThumbs }>> {
  if (!isBareFileName(sourceName) || !from || !to) return { ok: false, msg: '图片复制参数无效' };
  // A path that cannot be made and a file that cannot be looked up both end as a missing source.
  const source = await contentPath(from, sourceName).catch(() => '');
  if (!source || !(await exists(source).catch(() => false))) return { ok: false, msg: '源项目图片不存在' };
  try {
    const ending = await pictureEnding(source);
    if (!ending) return { ok: false, msg: '源项目中的这个文件不是图片' };
    const name = `content-${randomUUID()}${ending}`;
    const folder = await contentPath(to);
    await makeFolder(folder);
    await copyFlushed(source, join(folder, name));
    // The new file's entry in the folder is flushed too, before its name is given out.
    await flushFolder(folder);
    return { ok: true, name, thumbs: await makeThumbnails(to, name) };
  } catch (failure) {
    return { ok: false, msg: `复制项目图片失败：${fileFailureText(failure)}` };
  }
}
