/*
 * Joins the storage areas of the main process behind one module, so that other code need not reach
 * into their folders. Requests from the page are registered through a single call, while routes,
 * maintenance starters and helpers are only passed on under their own names. The picture path
 * crosses it both ways: `uploadRoute` and `writeImageBytes` put pictures into a project, and
 * `pictureRoute` serves them back.
 */
import { registerBackupRequests } from './backups/backup-requests';
import { registerCanvasRequests } from './canvas/canvas-requests';
import { registerDraftRequests } from './drafts/draft-requests';
import { registerExportRequests } from './export/export-requests';
import { registerImageFileRequests } from './image-files/image-file-requests';
import { registerImageRequests } from './images/image-requests';
import { registerProjectRequests } from './projects/project-requests';
import { registerThumbnailRequests } from './thumbnails/thumbnail-requests';
import { registerVersionRequests } from './versions/version-requests';

export { removeUnfinishedCopies } from './backups/unfinished-copies';
export { prepareFileThread } from './canvas/file-threads';
export { startCanvasMaintenance } from './canvas/maintenance';
export { miniature } from './decoding/decoder';
export { chooseFile, writeChosenFiles } from './export/chosen-file';
export { imageType } from './file-names';
export { settleArrivals } from './images/asset-arrivals';
export {
  assetPath,
  assetRoute,
  copyToAssets,
  deleteAssetImage,
  isAssetName,
  saveAssetImage,
  saveForeignPicture,
} from './images/asset-images';
export { writeImageBytes } from './images/new-images';
export { pictureRoute } from './images/picture-route';
export { uploadRoute } from './images/upload-route';
export { askForPaths } from './open-dialog';
export { projectFolder } from './projects/known-folders';
export { thumbnailRoute } from './thumbnails/thumbnail-route';
export { startAutomaticVersions } from './versions/automatic-versions';

/**
 * Calls the areas one after another and waits for nothing. If one of them throws, those below it
 * stay unregistered. A new area needs its import and its call here.
 */
export function registerStorageRequests(): void {
  registerProjectRequests();
  registerCanvasRequests();
  registerVersionRequests();
  registerDraftRequests();
  registerBackupRequests();
  registerImageRequests();
  registerImageFileRequests();
  registerThumbnailRequests();
  registerExportRequests();
}
