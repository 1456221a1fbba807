import { startLines } from './edges/start';
import { startOpenGraph } from './open-graph';

/** Connects the nodes of the open canvas, and shows how. */
export function startGraph(): void {
  startOpenGraph();
  startLines();
}
