import type { Point } from '../../../canvas/stage/view/view';
import { emptyCanvas } from '../../../shell/workers/off-screen';
import { MARK_RED } from '../../drawing/paint-ops';
import type { Runs } from './wand';

/** Something that the user has selected in one go, in pixels of the picture that is shown: an outline, or single pixels. */
export type Area = readonly Point[] | Runs;

/** All that is selected. */
export interface Selected {
  areas: readonly Area[];
  /** Everything else is. */
  isInverted: boolean;
}

export const NOTHING: Selected = { areas: [], isInverted: false };

/** Opaque where something is selected. */
export function selectionOf({ areas, isInverted }: Selected, size: { width: number; height: number }): OffscreenCanvas {
  const { canvas, context } = emptyCanvas(size);
  context.fillStyle = '#ffffff';
  for (const area of areas) if (!(area instanceof Uint32Array)) fillOutline(context, area);
  const single = areas.filter((area) => area instanceof Uint32Array);
  if (single.length) {
    const pixels = context.getImageData(0, 0, size.width, size.height);
    const whole = new Uint32Array(pixels.data.buffer);
    for (const runs of single) {
      for (let at = 0; at < runs.length; at += 2) whole.fill(0xffffffff, runs[at], runs[at + 1]);
    }
    context.putImageData(pixels, 0, 0);
  }
  if (isInverted) fillWith(context, 'source-out');
  return canvas;
}

/** A selection in red, to be laid over the picture. */
export function tintOf(selection: OffscreenCanvas): OffscreenCanvas {
  const { canvas, context } = emptyCanvas(selection);
  context.drawImage(selection, 0, 0);
  context.fillStyle = MARK_RED;
  fillWith(context, 'source-in');
  return canvas;
}

/** Opaque where nothing is selected, as engines take it. */
export function keptOf(selection: OffscreenCanvas): OffscreenCanvas {
  const { canvas, context } = emptyCanvas(selection);
  context.drawImage(selection, 0, 0);
  context.fillStyle = '#ffffff';
  fillWith(context, 'source-out');
  return canvas;
}

function fillWith(context: OffscreenCanvasRenderingContext2D, how: GlobalCompositeOperation): void {
  context.globalCompositeOperation = how;
  context.fillRect(0, 0, context.canvas.width, context.canvas.height);
}

function fillOutline(context: OffscreenCanvasRenderingContext2D, outline: readonly Point[]): void {
  context.beginPath();
  for (const { x, y } of outline) context.lineTo(x, y);
  context.fill();
}
