import { win32 } from 'node:path';

/** Where macOS and Linux show other disks, network folders and online storages. */
const OTHER_DISK =
  /^\/(?:Volumes|mnt|net|media\/[^/]+|run\/media\/[^/]+|run\/user\/\d+\/gvfs|Users\/[^/]+\/Library\/CloudStorage)\/[^/]+/;

/**
 * The drive of a folder as far as its path tells; else the folder itself, which can lead to any other disk. Asking could take
 * for ever.
 */
export function driveOf(folder: string): string {
  if (process.platform === 'win32') return win32.parse(folder).root.toLowerCase();
  return OTHER_DISK.exec(folder)?.[0] ?? folder;
}
