import { randomUUID } from 'node:crypto';
import { constants } from 'node:fs';
import { access, copyFile, readdir, readFile, rm } from 'node:fs/promises';
import { extname, join } from 'node:path';
import { imageSizeFromHeader, MAX_SIDE } from '../../../contract/image-header';
import type { Available, Outcome } from '../../../contract/outcome';
import { fileFailureText } from '../../../desktop/main/disk-troubles';
import { download, receivedPicture } from '../../../providers/main';
import { flushFolder, makeFolder, writeFlushed } from '../durable-files';
import { imageDataURL, isBareFileName } from '../file-names';
import {
  type DetectedPayload,
  decodeBase64Image,
  detectImagePayload,
  validateImageFile,
  validateImagePayload,
} from './image-payload';

const DOWNLOAD_LIMIT = 10 * 60_000;
const LINE_ENDS = ['\n', '\r', '\u2028', '\u2029'];

type Written = Outcome<{ name: string; w: number; h: number }>;

/** Where a project's pictures lie. A stored file is never changed. */
export function contentPath(projectPath: string, name = ''): string {
  return join(projectPath, 'Content', name);
}

/** Stores the picture that a data URL holds, a web address leads to, or a service has sent. */
export async function writeImage(projectPath: string, source: string): Promise<Written> {
  try {
    const received = receivedPicture(source);
    if (received) return await storeWhole(projectPath, received);
    return await (source.startsWith('http') ? storeDownload(projectPath, source) : storeDataURL(projectPath, source));
  } catch (failure) {
    return cannotStore(failure);
  }
}

/** Stores a picture file of the user's own, which can be anything. */
export async function writeImageFile(projectPath: string, bytes: Buffer): Promise<Written> {
  try {
    const detected = detectImagePayload(bytes);
    const written = detected && (await store(projectPath, bytes, detected, validateImageFile));
    return written ?? { ok: false, msg: whyNot(bytes, detected) };
  } catch (failure) {
    return cannotStore(failure);
  }
}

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
export async function copyImage(from: string, sourceName: string, to: string): Promise<Outcome<{ name: string }>> {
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
    await copyFile(source, contentPath(to, name), constants.COPYFILE_EXCL | constants.COPYFILE_FICLONE);
    await flushFolder(contentPath(to));
    return { ok: true, name };
  } catch (failure) {
    return { ok: false, msg: `复制项目图片失败：${fileFailureText(failure)}` };
  }
}

async function storeDataURL(projectPath: string, dataURL: string): Promise<Written> {
  const head = /^data:image\/(?:png|jpg|jpeg|webp|gif|avif);base64,(?=.)/.exec(dataURL)?.[0];
  if (!head || LINE_ENDS.some((end) => dataURL.includes(end))) {
    return { ok: false, msg: `图片格式不支持（前缀 ${dataURL.slice(0, 40)}）` };
  }
  const bytes = decodeBase64Image(dataURL.slice(head.length));
  const detected = detectImagePayload(bytes);
  if (!detected) {
    const preview = bytes.subarray(0, 40).toString().replace(/\s+/g, ' ').slice(0, 60);
    return { ok: false, msg: `生成结果不完整或格式不支持（${bytes.length} 字节，内容：${preview}）` };
  }
  return (
    (await store(projectPath, bytes, detected)) ?? {
      ok: false,
      msg: `图片无法解码，可能没有保存完整（格式 ${detected.format}，${bytes.length} 字节）`,
    }
  );
}

async function storeDownload(projectPath: string, address: string): Promise<Written> {
  const { status, body: bytes } = await download({ url: address, limit: DOWNLOAD_LIMIT });
  if (status >= 300) return { ok: false, msg: `下载图片失败：${status} ${address.slice(0, 60)}` };
  return storeWhole(projectPath, bytes);
}

async function storeWhole(projectPath: string, bytes: Buffer): Promise<Written> {
  const detected = detectImagePayload(bytes);
  if (!detected) return { ok: false, msg: '下载的图片不完整或格式不支持，请重试' };
  return (await store(projectPath, bytes, detected)) ?? { ok: false, msg: '图片无法解码，可能没有保存完整，请重试' };
}

function cannotStore(failure: unknown): Written {
  return { ok: false, msg: `保存失败：${fileFailureText(failure)}（请检查项目目录权限）` };
}

/** Why a file cannot be stored as a picture, in words that help whoever has it. */
function whyNot(bytes: Buffer, detected: DetectedPayload | null): string {
  const size = detected && imageSizeFromHeader(bytes.subarray(detected.start), detected.format);
  if (size && Math.max(size.w, size.h) > MAX_SIDE) {
    return `图片过大（${size.w}×${size.h}），边长不能超过 ${MAX_SIDE} 像素`;
  }
  return '图片无法解码，可能没有保存完整，或格式不支持';
}

/** Writes the picture found in the data. Null when it cannot be shown. */
async function store(
  projectPath: string,
  bytes: Buffer,
  detected: DetectedPayload,
  validate = validateImagePayload,
): Promise<Written | null> {
  const valid = await validate(bytes, detected);
  if (!valid) return null;
  const name = `content-${randomUUID()}.${detected.format}`;
  await makeFolder(contentPath(projectPath));
  await writeFlushed(contentPath(projectPath, name), valid.payload, 'wx');
  await flushFolder(contentPath(projectPath));
  return { ok: true, name, w: valid.w, h: valid.h };
}
