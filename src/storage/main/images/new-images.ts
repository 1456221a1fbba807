import { randomUUID } from 'node:crypto';
import { readFile, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { type ImageFormat, imageSizeFromHeader, MAX_SIDE } from '../../../contract/image-header';
import { imageTypeOf } from '../../../contract/image-type';
import type { Outcome } from '../../../contract/outcome';
import type { StoredPicture } from '../../../contract/requests';
import { turnsByKey, turnsByWeight } from '../../../contract/turns';
import { fileFailureText, isRefused } from '../../../desktop/main/disk-troubles';
import { driveOf } from '../../../desktop/main/drives';
import { copyFlushed, flushFolder, makeFolder, replaceFile, writeFlushed } from '../../../desktop/main/durable-files';
import { download, projectPictureRoad, receivedPicture } from '../../../providers/main';
import { settledPicture } from '../decoding/decoder';
import { contentPath } from '../file-names';
import { makeThumbnails } from '../thumbnails/make-thumbnails';
import { assetFileAt } from './asset-images';
import {
  type DetectedPayload,
  decodeBase64Image,
  detectImagePayload,
  fits,
  validateImageFile,
  validateImagePayload,
} from './image-payload';
import { type PlainPicture, plainPicture } from './plain-pictures';

const DOWNLOAD_LIMIT = 10 * 60_000;
const LINE_ENDS = ['\n', '\r', '\u2028', '\u2029'];

type Stored = Outcome<StoredPicture>;

/** Runs what has a picture's file in its hands. Many photographs fit in there at once, but few files of 500 MB. */
export const inHand = turnsByWeight(2 ** 29);

/** Many photographs come at once. On a drive that goes silent meanwhile, they would keep every thread that works with files. */
const { inTurn } = turnsByKey();

/** What is told of data in which no picture is found, and of a picture that cannot be shown. */
interface Refusals {
  missing: string;
  broken(format: ImageFormat): string;
}

/** Stores the picture that a data URL holds, a web address leads to, a service has sent, or the library has. */
export async function writeImage(projectPath: string, source: string, withThumbs = true): Promise<Stored> {
  const received = receivedPicture(source);
  if (received) return writeImageBytes(projectPath, received, { withThumbs });
  const asset = assetFileAt(source);
  if (asset) return copyImageFile(projectPath, asset).catch(cannotStore);
  if (!source.startsWith('http')) return writeDataURL(projectPath, source);
  try {
    const { status, body } = await download({ url: source, limit: DOWNLOAD_LIMIT, road: projectPictureRoad });
    if (status >= 300) return { ok: false, msg: `下载图片失败：${status} ${source.slice(0, 60)}` };
    return await writeImageBytes(projectPath, body);
  } catch (failure) {
    return cannotStore(failure);
  }
}

interface Storing {
  withThumbs?: boolean;
  /** Stands in the file's name, for what comes from a place of its own. */
  origin?: string;
}

/** Stores a picture that has come from outside. */
export async function writeImageBytes(projectPath: string, bytes: Buffer, storing: Storing = {}): Promise<Stored> {
  const refusals: Refusals = {
    missing: '下载的图片不完整或格式不支持，请重试',
    broken: () => '图片无法解码，可能没有保存完整，请重试',
  };
  return store(projectPath, bytes, refusals, storing).catch(cannotStore);
}

/** Stores a picture file of the user's own by its path. Nearly all are copied as they are; the others are looked through. */
export async function copyImageFile(projectPath: string, path: string): Promise<Stored> {
  const from = driveOf(dirname(path));
  const { plain, size } = await inTurn(from, async () => ({
    plain: await plainPicture(path),
    size: (await stat(path)).size,
  }));
  const isPlain = plain && fits(plain);
  if (isPlain && from === driveOf(projectPath)) {
    return add(projectPath, plain, (copy) => copyFlushed(path, copy)).catch(cannotStore);
  }
  // Between two drives it is read first: whichever goes silent keeps only its own pictures waiting.
  return inHand(size, async () => {
    const bytes = await inTurn(from, () => readFile(path));
    if (!isPlain) return writeImageFile(projectPath, bytes);
    return add(projectPath, plain, (copy) => writeFlushed(copy, bytes, 'wx')).catch(cannotStore);
  });
}

/** Stores a picture file of the user's own, which can be anything. */
export async function writeImageFile(projectPath: string, bytes: Buffer): Promise<Stored> {
  const unreadable = '图片无法解码，可能没有保存完整，或格式不支持';
  const refusals: Refusals = { missing: unreadable, broken: () => unreadable };
  return store(projectPath, bytes, refusals, { validate: validateImageFile }).catch(cannotStore);
}

async function writeDataURL(projectPath: string, dataURL: string): Promise<Stored> {
  const head = /^data:image\/(?:png|jpg|jpeg|webp|gif|avif);base64,(?=.)/.exec(dataURL)?.[0];
  if (!head || LINE_ENDS.some((end) => dataURL.includes(end))) {
    return { ok: false, msg: `图片格式不支持（前缀 ${dataURL.slice(0, 40)}）` };
  }
  const bytes = decodeBase64Image(dataURL.slice(head.length));
  const preview = bytes.subarray(0, 40).toString().replace(/\s+/g, ' ').slice(0, 60);
  return store(projectPath, bytes, {
    missing: `生成结果不完整或格式不支持（${bytes.length} 字节，内容：${preview}）`,
    broken: (format) => `图片无法解码，可能没有保存完整（格式 ${format}，${bytes.length} 字节）`,
  }).catch(cannotStore);
}

/** Writes the picture that is found in the data. */
async function store(
  projectPath: string,
  bytes: Buffer,
  { missing, broken }: Refusals,
  { validate = validateImagePayload, ...storing }: Storing & { validate?: typeof validateImagePayload } = {},
): Promise<Stored> {
  // The small picture inside of it must not be taken for the photograph.
  if (imageTypeOf(bytes) === 'image/heic') return { ok: false, msg: '这是 HEIC 照片，请先转换为 JPG 或 PNG' };
  const detected = detectImagePayload(bytes);
  if (!detected) return { ok: false, msg: missing };
  const valid = await validate(bytes, detected);
  if (!valid) return { ok: false, msg: tooLarge(bytes, detected) ?? broken(detected.format) };
  return add(projectPath, { ...valid, ...detected }, (path) => writeFlushed(path, valid.payload, 'wx'), storing);
}

/** Adds the file that `write` makes to the project's pictures. */
async function add(
  projectPath: string,
  { format, w, h }: PlainPicture,
  write: (path: string) => Promise<void>,
  { withThumbs = true, origin = '' }: Storing = {},
): Promise<Stored> {
  const name = `content-${origin}${randomUUID()}.${format}`;
  const path = await inTurn(driveOf(projectPath), async () => {
    const folder = await contentPath(projectPath);
    await makeFolder(folder);
    await write(join(folder, name));
    await flushFolder(folder);
    return join(folder, name);
  });
  // The page has decoded it already. Nothing holds up what a service has been paid for.
  if (!withThumbs) return { ok: true, name, w, h };
  const settled = await settledPicture(path);
  if (settled) await inTurn(driveOf(projectPath), () => replaceFile(path, settled));
  const size = (settled && imageSizeFromHeader(settled, format)) ?? { w, h };
  return { ok: true, name, ...size, thumbs: await makeThumbnails(projectPath, name) };
}

/** A picture that is too large is whole, and must not be called broken. */
function tooLarge(bytes: Buffer, { format, start }: DetectedPayload): string | null {
  const size = imageSizeFromHeader(bytes.subarray(start), format);
  if (!size || Math.max(size.w, size.h) <= MAX_SIDE) return null;
  return `图片过大（${size.w}×${size.h}），边长不能超过 ${MAX_SIDE} 像素`;
}

/** A disk that is full, or has gone, is no matter of permissions. */
function cannotStore(failure: unknown): Stored {
  const advice = isRefused(failure) ? '（请检查项目目录权限）' : '';
  return { ok: false, msg: `保存失败：${fileFailureText(failure)}${advice}` };
}
