import './styles/index.css';
import { offerNewNodes } from '../canvas/editing/making/offer-new-nodes';
import { startGraph } from '../canvas/graph/start-graph';
import { startStage } from '../canvas/stage/start-stage';
import { startNodes } from '../canvas/start-nodes';
import { startGeneration } from '../generation/start-generation';
import { startProviders } from '../providers/start-providers';
import { showPublished } from '../shell/publishing';
import { startShell } from '../shell/start-shell';
import { startStorage } from '../storage/start-storage';

// The window's parts in the order in which they stand on each other. The first screens come first, so
// that they work whatever happens after them.
startShell();
startProviders();
startStage();
startGraph();
startNodes();
startGeneration();
startStorage();
// New kinds come after what the features themselves have brought into the menus.
offerNewNodes();
showPublished();
