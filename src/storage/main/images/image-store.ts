import { randomUUID } from 'node:crypto';
import { access, readdir, readFile, rm } from 'node:fs/promises';
import { extname } from 'node:path';
import type { PictureThumbs } from '../../../contract/canvas-state';
import type { Available, Outcome } from '../../../contract/outcome';
import { fileFailureText } from '../../../desktop/main/disk-troubles';
import { flushFolder, makeFolder } from '../durable-files';
import { contentPath, imageDataURL, isBareFileName } from '../file-names';
import { makeThumbnails } from '../thumbnails/make-thumbnails';
import { copyFlushed } from './plain-pictures';

export async function readImage(projectPath: string, name: string): Promise<Available<{ dataURL: string }>> {
  if (!isBareFileName(name)) return { ok: false };
  try {
    return { ok: true, dataURL: imageDataURL(name, await readFile(contentPath(projectPath, name))) };
  } catch {
    return { ok: false };
  }
}

export async function deleteImage(projectPath: string, name: string): Promise<{ ok: boolean; msg?: string }> {
  if (!isBareFileName(name)) return { ok: false };
  try {
    await rm(contentPath(projectPath, name), { force: true });
    return { ok: true };
  } catch (failure) {
    return { ok: false, msg: fileFailureText(failure) };
  }
}

export async function listImages(projectPath: string): Promise<{ names: string[] }> {
  const names = await readdir(contentPath(projectPath)).catch(() => []);
  return { names: names.filter((name) => name.startsWith('content-')) };
}

/** Stores another project's picture in this one, under a name of its own. */
export async function copyImage(
  from: string,
  sourceName: string,
  to: string,
): Promise<Outcome<{ name: string; thumbs?: PictureThumbs }>> {
  if (!isBareFileName(sourceName) || !from || !to) return { ok: false, msg: '图片复制参数无效' };
  const source = contentPath(from, sourceName);
  try {
    await access(source);
  } catch {
    return { ok: false, msg: '源项目图片不存在' };
  }
  try {
    const name = `content-${randomUUID()}${extname(sourceName)}`;
    await makeFolder(contentPath(to));
    await copyFlushed(source, contentPath(to, name));
    await flushFolder(contentPath(to));
    return { ok: true, name, thumbs: await makeThumbnails(to, name) };
  } catch (failure) {
    return { ok: false, msg: `复制项目图片失败：${fileFailureText(failure)}` };
  }
}
