import './styles/index.css';
import { startEngine } from '../canvas/engine/start';
import { startGraph } from '../canvas/graph/start';
import { startNodes } from '../canvas/nodes/start';
import { startGeneration } from '../generation/start';
import { startProviders } from '../providers/start';
import { startShell } from '../shell/start';
import { startStorage } from '../storage/start';
import { publishWindowObjects } from './window-objects';

// The window's parts in the order in which they stand on each other. The first screens come first, so
// that they work whatever happens after them.
const canvasParts = [startShell, startProviders, startEngine, startGraph, startNodes, startGeneration];
const failed = canvasParts.filter((start) => !started(start));
// What a canvas with a part missing doesn't know would be missing from what it saves: no project is opened on it.
if (failed.length === 0) started(startStorage);
publishWindowObjects();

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
