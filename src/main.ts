import { ASSET_PICTURES, ASSET_PREVIEWS } from './contract/library';
import { RECEIVED } from './contract/services';
import { RELEASE_PICTURES } from './contract/updates';
import { registerCopilotRequests } from './copilot/main';
import {
  bookPageRoute,
  flushTaobaoLogin,
  registerDeliverableRequests,
  TAOBAO_QUIT_FLUSH_TIMEOUT_MS,
  webPartRoute,
} from './deliverables/main';
import { receiveCancels } from './desktop/main/seam';
import { assetPreviewRoute, registerLibraryRequests } from './library/main';
import { endLocalRepairs, receivedRoute, registerServiceRequests, removeLeftRepairs } from './providers/main';
import { registerAccountRequests } from './shell/main/account-requests';
import { receiveBootLog } from './shell/main/logs';
import { startApplication } from './shell/main/start-up';
import { registerSupportRequests } from './shell/main/support-requests';
import { registerWindowRequests } from './shell/main/window-requests';
import {
  assetRoute,
  pictureRoute,
  prepareFileThread,
  registerStorageRequests,
  removeUnfinishedCopies,
  startAutomaticVersions,
  startCanvasMaintenance,
  thumbnailRoute,
  uploadRoute,
} from './storage/main';
import { endUpdates, registerUpdateRequests, releasePictureRoute, startUpdateService } from './update-service/main';

/** Puts the main process together: one line for each thing that a subsystem adds. */
await startApplication({
  requests: [
    receiveCancels,
    receiveBootLog,
    registerWindowRequests,
    registerAccountRequests,
    registerSupportRequests,
    registerServiceRequests,
    registerStorageRequests,
    registerDeliverableRequests,
    registerLibraryRequests,
    registerCopilotRequests,
    registerUpdateRequests,
  ],
  routes: {
    pictures: pictureRoute,
    thumbnails: thumbnailRoute,
    uploads: uploadRoute,
    'book-pages': bookPageRoute,
    'web-parts': webPartRoute,
    [RECEIVED]: receivedRoute,
    [ASSET_PICTURES]: assetRoute,
    [ASSET_PREVIEWS]: assetPreviewRoute,
    [RELEASE_PICTURES]: releasePictureRoute,
  },
  startSteps: [
    prepareFileThread,
    startCanvasMaintenance,
    startAutomaticVersions,
    removeUnfinishedCopies,
    removeLeftRepairs,
    startUpdateService,
  ],
  quitSteps: [
    { name: 'marketplace login', limit: TAOBAO_QUIT_FLUSH_TIMEOUT_MS, run: flushTaobaoLogin },
    { name: 'local repairs', limit: 1500, run: endLocalRepairs },
    endUpdates,
  ],
});
