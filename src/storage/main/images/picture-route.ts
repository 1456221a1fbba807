import { inBackground } from '../../../desktop/main/background';
import { fileResponse, type PageRoute } from '../../../desktop/main/page-protocol';
import { contentPath, imageType, isBareFileName } from '../file-names';
import { FOR_GOOD, holdsProject } from '../served-folders';

/** Serves the stored pictures of project folders to the page: `<folder>/<name>`, and nothing else of the disk. */
export const pictureRoute: PageRoute = async ([projectPath = '', name = '', ...more]) => {
  if (more.length > 0 || !isBareFileName(name) || !(await holdsProject(projectPath))) {
    return new Response(null, { status: 404 });
  }
  // Whatever a foreign project brings along, the page gets it as a picture only.
  const headers = { 'cache-control': FOR_GOOD, 'content-type': imageType(name) };
  return inBackground(projectPath, () => fileResponse(contentPath(projectPath, name), headers));
};
