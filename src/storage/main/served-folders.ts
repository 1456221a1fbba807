import { inBackground } from '../../desktop/main/background';
import { canvasCache } from './canvas/canvas-cache';
import { canvasFilePaths, canvasKey } from './canvas/canvas-paths';
import { exists } from './durable-files';
import { projectFilePath, readProjectFile } from './projects/project-file';

/** For what the page may keep, since it never changes under its name. */
export const FOR_GOOD = 'public, max-age=31536000, immutable';

/**
 * Whether the page may have files of a folder. A canvas opens without a readable project file, and must not open without
 * its pictures then.
 */
export async function holdsProject(folder: string): Promise<boolean> {
  // An open project's pictures come by the thousand. On a slow disk, its file would take as long as each of them.
  if (canvasCache.has(canvasKey(folder))) return true;
  return inBackground(folder, async () => {
    if (await readProjectFile(projectFilePath(folder))) return true;
    return exists(canvasFilePaths(folder).base);
  });
}
