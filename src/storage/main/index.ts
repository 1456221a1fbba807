import { registerCanvasRequests } from './canvas/canvas-requests';
import { registerImageRequests } from './images/image-requests';
import { registerProjectRequests } from './projects/project-requests';

export { startCanvasMaintenance } from './canvas/maintenance';
export { pictureRoute } from './images/picture-route';

export function registerStorageRequests(): void {
  registerProjectRequests();
  registerCanvasRequests();
  registerImageRequests();
}
