import { createHash } from 'node:crypto';
import { lstat } from 'node:fs/promises';
import { join } from 'node:path';
import { placeIn } from '../../../desktop/main/links';
import { contentPath, isBareFileName } from '../file-names';

/** The tiers that are written. The others are read where an earlier version has left them. */
export type StoredTier = 32 | 256 | 1024;

interface ThumbnailPlace {
  /** The path of the thumbnail's files without their extensions. */
  base: string;
  size: StoredTier;
  fingerprint: string;
}

/** Where a project's thumbnails lie. Whatever is missing there is made again. */
export function thumbsPath(projectPath: string, name = ''): Promise<string> {
  return placeIn(projectPath, 'cache', 'thumbs', name);
}

/** Where the thumbnail of a stored picture belongs; null for a name that is none. Fails when there is no such picture. */
export async function thumbCacheInfo(projectPath: string, name: string, edge?: number): Promise<ThumbnailPlace | null> {
  if (!projectPath || !isBareFileName(name)) return null;
  const fingerprint = fingerprintOf(name, await lstat(await contentPath(projectPath, name)));
  const size = storedTier(edge);
  return { base: join(await thumbsPath(projectPath), `${fingerprint}-${size}`), size, fingerprint };
}

/** Another one for every picture, and for a picture that has been changed or replaced. */
export function fingerprintOf(name: string, { size, mtimeMs }: { size: number; mtimeMs: number }): string {
  return createHash('sha1')
    .update(`${name}\0${size}\0${Math.round(mtimeMs)}`)
    .digest('hex')
    .slice(0, 20);
}

/** The page's address of a thumbnail. */
export function thumbnailAddress(projectPath: string, file = ''): string {
  return `thumbnails/${encodeURIComponent(projectPath)}/${file}`;
}

function storedTier(edge?: number): StoredTier {
  const wanted = Math.round(edge || 256);
  if (wanted <= 64) return 32;
  return wanted <= 256 ? 256 : 1024;
}
