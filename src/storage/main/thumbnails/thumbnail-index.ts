import { lstat } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { promisify } from 'node:util';
import { THUMB_TIERS, type ThumbIndex, type ThumbTier } from '../../../contract/canvas-state';
import { inBackground } from '../../../desktop/main/background';
import { contentPath } from '../file-names';
import { forEach } from './for-each';
import { convertOlderThumbnail } from './older-thumbnails';
import { fingerprintOf, thumbnailAddress, thumbsPath } from './thumbnail-files';
import { readTinyThumbnails } from './tiny-thumbnails';

// With thousands of files, this takes a third of the time of its namesake in `fs/promises`.
const look = promisify(lstat);

/** A file with a thumbnail, of the stored picture `source`. */
interface Found {
  source: string;
  tier: ThumbTier;
  file: string;
}

const EXTENSIONS = ['.webp', '.jpg', '.png', '.jpeg', '.gif', '.avif'];
const PICTURE = /\.(png|jpe?g|webp|gif|avif)$/i;

/** By project folder; the signature says whether the folders are still as they were read. */
const thumbIndexCache = new Map<string, { signature: string; index: ThumbIndex }>();

/** The builds that are under way, by project folder. */
const running = new Map<string, Promise<ThumbIndex>>();

/** The thumbnails of a project's pictures as they are now. Empty when they cannot be listed: each is asked for then. */
export function buildThumbIndex(projectPath: string): Promise<ThumbIndex> {
  const key = resolve(projectPath);
  const build =
    running.get(key) ??
    currentIndex(key)
      .catch((failure) => {
        console.warn('[thumbnails] not listed', failure);
        return {};
      })
      .finally(() => running.delete(key));
  running.set(key, build);
  return build;
}

/** Lets go of the index of a project that has been closed. */
export function forgetThumbIndex(projectPath: string): void {
  thumbIndexCache.delete(resolve(projectPath));
}

async function currentIndex(projectPath: string): Promise<ThumbIndex> {
  const signature = await inBackground(projectPath, () => foldersToken(projectPath));
  const cached = thumbIndexCache.get(projectPath);
  if (cached?.signature === signature) return cached.index;
  const index = await listThumbnails(projectPath);
  thumbIndexCache.set(projectPath, { signature, index });
  return index;
}

async function foldersToken(projectPath: string): Promise<string> {
  let token = '';
  for (const folder of [await contentPath(projectPath), await thumbsPath(projectPath)]) {
    const { mtimeMs, size } = await look(folder).catch(() => ({ mtimeMs: 0, size: 0 }));
    token += `${Math.round(mtimeMs)}:${size}|`;
  }
  return token;
}

async function listThumbnails(projectPath: string): Promise<ThumbIndex> {
  const { found, older } = await findThumbnails(projectPath);
  if (!found.length && !older.length) return {};
  const index: Required<ThumbIndex> = { 32: {}, 256: {}, 512: {}, 768: {}, 1024: {} };
  const tiny = await readTinyThumbnails(
    projectPath,
    found.flatMap(({ tier, file }) => (tier === 32 ? file : [])),
  );
  const folder = thumbnailAddress(projectPath);
  for (const { source, tier, file } of found) {
    const dataURL = tiny.get(file);
    if (tier === 32 && !dataURL) continue;
    index[tier][source] = { ok: true, url: folder + file, ...(dataURL && { dataURL }), width: 0, height: 0 };
  }
  await forEach(projectPath, older, async ({ source, tier, file }) => {
    const converted = await convertOlderThumbnail(projectPath, file, source, tier);
    if (converted) index[tier][source] = converted;
  });
  return index;
}

/** The thumbnails of the stored pictures; those that earlier versions have written stand apart. */
async function findThumbnails(projectPath: string): Promise<{ found: Found[]; older: Found[] }> {
  const [found, older]: [Found[], Found[]] = [[], []];
  const list = async () => readdir(await thumbsPath(projectPath));
  const files = new Set(await inBackground(projectPath, list).catch(() => []));
  if (files.size === 0) return { found, older };
  for (const [fingerprint, source] of await picturesByFingerprint(projectPath)) {
    for (const tier of THUMB_TIERS) {
      const name = `${fingerprint}-${tier}`;
      if (files.has(`${name}.meta.json`)) {
        const extension = EXTENSIONS.find((known) => files.has(name + known));
        if (extension) found.push({ source, tier, file: name + extension });
      } else if (files.has(`${name}.json`)) {
        older.push({ source, tier, file: `${name}.json` });
      }
    }
  }
  return { found, older };
}

/** The names of the stored pictures. One that cannot be looked at has no thumbnails. */
async function picturesByFingerprint(projectPath: string): Promise<Map<string, string>> {
  const { folder, names } = await inBackground(projectPath, async () => {
    const folder = await contentPath(projectPath);
    return { folder, names: await readdir(folder) };
  });
  const found = new Map<string, string>();
  await forEach(projectPath, names, async (name) => {
    if (!PICTURE.test(name)) return;
    const file = await look(join(folder, name)).catch(() => null);
    if (file?.isFile()) found.set(fingerprintOf(name, file), name);
  });
  return found;
}
