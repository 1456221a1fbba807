/*
 * Connects panoramas to the rest of the program at its start: it publishes the pole functions, and
 * registers the finish of repairs, their retry, the tool and its editor.
 */
import { registerRetry } from '../../orders/retrying/retry';
import { publish } from '../../shell/publishing';
import { isToolNode } from '../tool-node';
import { registerTool, registerToolEditor } from '../tools';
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
import { openPanoramaRepair } from './repair/repair-dialog';
import { isFailedRepair, startPoleRepairs } from './repair/run-poles';
import { openPanorama } from './viewer/open-panorama';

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

/**
 * Lets typed code reach the published object under its name.
 */
declare global {
  interface WindowObjects {
    VDPanoramaRuntime: Readonly<typeof VDPanoramaRuntime>;
  }
}

/** Lets the user look around in panoramas, and repair them. */
export function startPanoramas(): void {
  publish({ VDPanoramaRuntime });
  startPoleRepairs();
  // Null leaves a failed card to others. For a repair, retrying opens the dialog again with that
  // card instead of repeating the order at once, so the user can choose anew.
  registerRetry((failed, card) => {
    if (!isToolNode(card) || !isFailedRepair(failed)) return null;
    return () => openPanoramaRepair(card, failed);
  });
  registerTool(panoramaTool);
  registerToolEditor(panoramaTool.kind, (_, source) => openPanorama(source));
}
