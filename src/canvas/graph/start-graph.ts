import { startLines } from './edges/start-lines';
import { startOpenGraph } from './open-graph';
import { startPorts } from './ports/port-drawing';
import { publishGraph } from './window-objects';

/** Connects the nodes of the open canvas, and shows how. */
export function startGraph(): void {
  startOpenGraph();
  startLines();
  startPorts();
  publishGraph();
}
