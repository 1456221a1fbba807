import { registerAccountRequests } from './shell/main/account-requests';
import { receiveBootLog } from './shell/main/logs';
import { startApplication } from './shell/main/start-up';
import { registerWindowRequests } from './shell/main/window-requests';
import { pictureRoute, registerStorageRequests, startCanvasMaintenance } from './storage/main';

/** Puts the main process together: one line for each thing that a subsystem adds. */
await startApplication({
  requests: [receiveBootLog, registerWindowRequests, registerAccountRequests, registerStorageRequests],
  routes: { pictures: pictureRoute },
  startSteps: [startCanvasMaintenance],
  quitSteps: [],
});
