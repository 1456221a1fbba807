import { startEdgeDrawing } from './edge-drawing';
import { startEdgeMarks } from './edge-marks';

/** Draws the lines between nodes. */
export function startLines(): void {
  startEdgeMarks();
  startEdgeDrawing();
}
