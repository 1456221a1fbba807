/*
 * Starts the marks, the drawing and the flow of edges, then applies the chosen line style, and
 * applies it again with a redraw of the main layer whenever it changes.
 */
import { followLineStyle, lineStyle } from '../../../shell/settings/line-style';
import { layers } from '../../stage/stage';
import { drawStraightLines } from './curves';
import { startEdgeDrawing } from './edge-drawing';
import { startEdgeMarks } from './edge-marks';
import { startFlow } from './flow';

/** Draws the lines between nodes. */
export function startLines(): void {
  startEdgeMarks();
  startEdgeDrawing();
  startFlow();
  drawStraightLines(lineStyle() === 'straight');
  followLineStyle(() => {
    drawStraightLines(lineStyle() === 'straight');
    layers().main.batchDraw();
  });
}
