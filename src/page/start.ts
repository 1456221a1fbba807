import './styles/index.css';
import { offerNewNodes } from '../canvas/editing/making/offer-new-nodes';
import { startGraph } from '../canvas/graph/start-graph';
import { startStage } from '../canvas/stage/start-stage';
import { startNodes } from '../canvas/start-nodes';
import { startCopilot } from '../copilot/start-copilot';
import { startDeliverables } from '../deliverables/start-deliverables';
import { startGeneration } from '../generation/start-generation';
import { startLibrary } from '../library/start-library';
import { startMaterials } from '../materials/start-materials';
import { startOrders } from '../orders/start-orders';
import { startProviders } from '../providers/start-providers';
import { showPublished } from '../shell/publishing';
import { startShell } from '../shell/start-shell';
import { startStorage } from '../storage/start-storage';
import { startTools } from '../tools/start-tools';
import { startUpdates } from '../update-service/start-updates';

// The window's parts in the order in which they stand on each other. The first screens come first, so
// that they work whatever happens after them.
// New kinds of nodes come after what the features themselves have brought into the menus.
const canvasParts = [
  startShell,
  startProviders,
  startStage,
  startGraph,
  startNodes,
  startOrders,
  startGeneration,
  startMaterials,
  startTools,
  startDeliverables,
  startLibrary,
  startCopilot,
  startUpdates,
  offerNewNodes,
];
const failed = canvasParts.filter((start) => !started(start));
// What a canvas with a part missing doesn't know would be missing from what it saves: no project is opened on it.
if (failed.length === 0) started(startStorage);
showPublished();

/** A part that fails keeps no other from starting, nor from telling what is wrong with it. */
function started(start: () => void): boolean {
  try {
    start();
    return true;
  } catch (failure) {
    reportError(failure);
    return false;
  }
}
