import { publish } from '../../shell/publishing';
import { registerTool } from '../tools';
import { panoramaTool } from './panorama-tool';
import {
  compositePole,
  compositePoleSheet,
  createPoleMask,
  createPoleRepairSheet,
  DEFAULT_FOV,
  DEFAULT_RADIUS,
  poleCoordinates,
  projectPole,
  splitRepairSheet,
} from './repair/poles';
import { startPoleRepairs } from './repair/run-poles';

const VDPanoramaRuntime = {
  DEFAULT_FOV,
  DEFAULT_RADIUS,
  poleCoordinates,
  createPoleMask,
  projectPole,
  createPoleRepairSheet,
  splitRepairSheet,
  compositePole,
  compositePoleSheet,
};

declare global {
  interface WindowObjects {
    VDPanoramaRuntime: Readonly<typeof VDPanoramaRuntime>;
  }
}

/** Lets the user look around in panoramas, and repair them. */
export function startPanoramas(): void {
  publish({ VDPanoramaRuntime });
  startPoleRepairs();
  registerTool(panoramaTool);
}
