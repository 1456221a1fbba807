import { inBackground } from '../../../desktop/main/background';
import { patiently } from '../../../desktop/main/disk-troubles';
import { readUnlinked } from '../../../desktop/main/links';
import type { PageRoute } from '../../../desktop/main/page-protocol';
import { contentPath, FOR_GOOD, imageType, isBareFileName } from '../file-names';
import { isProjectFolder } from '../projects/known-folders';

/** Serves the stored pictures of project folders to the page: `<folder>/<name>`, and nothing else of the disk. */
export const pictureRoute: PageRoute = async ([projectPath = '', name = '', ...more]) => {
  if (more.length > 0 || !isBareFileName(name) || !(await isProjectFolder(projectPath))) {
    return new Response(null, { status: 404 });
  }
  // Whatever a foreign project brings along, the page gets it as a picture only.
  const headers = { 'cache-control': FOR_GOOD, 'content-type': imageType(name), 'x-content-type-options': 'nosniff' };
  return inBackground(projectPath, async () => {
    const path = await contentPath(projectPath, name);
    return new Response(await patiently(() => readUnlinked(path)), { headers });
  });
};
