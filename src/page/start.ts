import './styles/index.css';
import { startEngine } from '../canvas/engine/start';
import { startGraph } from '../canvas/graph/start';
import { startNodes } from '../canvas/nodes/start';
import { startGeneration } from '../generation/start';
import { startProviders } from '../providers/start';
import { showPublished } from '../shell/publishing';
import { startShell } from '../shell/start';
import { startStorage } from '../storage/start';

// The window's parts in the order in which they stand on each other. The first screens come first, so
// that they work whatever happens after them.
startShell();
startProviders();
startEngine();
startGraph();
startNodes();
startGeneration();
startStorage();
showPublished();
