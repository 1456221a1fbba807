import { extname, posix, win32 } from 'node:path';
import { placeIn } from '../../desktop/main/links';

/** For what the page may keep, since it never changes under its name. */
export const FOR_GOOD = 'public, max-age=31536000, immutable';

/** Where a project's pictures lie. A stored file is never changed. */
export function contentPath(projectPath: string, name = ''): Promise<string> {
  return placeIn(projectPath, 'Content', name);
}

/** Whether a name from outside names a file in a folder, and nothing outside of it, on every platform. */
export function isBareFileName(name: string): boolean {
  if (!name || name === '.' || name === '..' || name.includes('\0')) return false;
  return posix.basename(name) === name && win32.basename(name) === name;
}

/** The image type that a file's extension stands for, as in `image/jpeg`. */
export function imageType(name: string): string {
  const extension = extname(name).slice(1).toLowerCase();
  return `image/${extension === 'jpg' ? 'jpeg' : extension}`;
}

export function imageDataURL(name: string, bytes: Buffer): string {
  return `data:${imageType(name)};base64,${bytes.toString('base64')}`;
}
