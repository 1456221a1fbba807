import { inBackground } from '../../../desktop/main/background';
import { fileResponse, type PageRoute } from '../../../desktop/main/page-protocol';
import { canvasCache } from '../canvas/canvas-cache';
import { canvasFilePaths, canvasKey } from '../canvas/canvas-paths';
import { fileSize } from '../durable-files';
import { imageType, isBareFileName } from '../file-names';
import { projectFilePath, readProjectFile } from '../projects/project-file';
import { contentPath } from './image-store';

/** For what never changes under its name. */
export const FOR_GOOD = 'public, max-age=31536000, immutable';

/** Serves the stored pictures of project folders to the page: `<folder>/<name>`, and nothing else of the disk. */
export const pictureRoute: PageRoute = async ([projectPath = '', name = '', ...more]) => {
  if (more.length > 0 || !isBareFileName(name) || !(await holdsProject(projectPath))) {
    return new Response(null, { status: 404 });
  }
  // Whatever a foreign project brings along, the page gets it as a picture only.
  const headers = { 'cache-control': FOR_GOOD, 'content-type': imageType(name) };
  return inBackground(projectPath, () => fileResponse(contentPath(projectPath, name), headers));
};

/** A canvas opens without a readable project file, and must not open without its pictures then. */
export async function holdsProject(folder: string): Promise<boolean> {
  // An open project's pictures come by the thousand. On a slow disk, its file would take as long as each of them.
  if (canvasCache.has(canvasKey(folder))) return true;
  return inBackground(folder, async () => {
    if (await readProjectFile(projectFilePath(folder))) return true;
    return (await fileSize(canvasFilePaths(folder).base)) !== null;
  });
}
