import { followStageSize, mount, screenRatio, stage, updateDiag } from '../stage';
import { cssVar } from '../theme-colors';
import { followView, isMoving, isPreview, previewTransform, shownView, view } from './view';

/** The distance between two points of the grid in world units; every fifth is a major one. */
const SPACING = 22;
const EVERY = 5;

let canvas: HTMLCanvasElement | undefined;
let row: HTMLCanvasElement | undefined;
let queued = false;

/** Lays the grid's own canvas behind the stage, so that no pan redraws it through the scene graph. */
export function startGrid(): void {
  canvas = document.createElement('canvas');
  canvas.className = 'canvas-grid';
  mount().before(canvas);
  followStageSize(drawGrid);
  followView('preview', () => {
    // While the canvas is panned over it, it stays where it is.
    if (isPreview() || (isMoving() && !canvas?.style.transform)) return;
    if (canvas) Object.assign(canvas.style, { transform: '', imageRendering: '' });
    drawGridThrottled();
  });
  drawGrid();
}

/**
 * Moves the drawn grid along with the drawn canvas, for a zoom in progress. Enlarged points are sharp without smoothing,
 * and take less time.
 */
export function moveGridAlong(): void {
  const imageRendering = shownView().scale > view().scale ? 'pixelated' : '';
  if (canvas) Object.assign(canvas.style, { transform: previewTransform(), imageRendering });
}

/** Draws the grid in the next frame; asked for several times, once. */
function drawGridThrottled(): void {
  if (queued) return;
  queued = true;
  requestAnimationFrame(() => {
    queued = false;
    drawGrid();
  });
}

/** Draws the grid of the current view in the colours of the current theme. */
export function drawGrid(): void {
  // What lies behind need not be laid under it in every frame of a moving view.
  const context = canvas?.getContext('2d', { alpha: false });
  if (!canvas || !context) return;
  updateDiag();
  const { width, height } = stage().size();
  // It has no size before its screen is shown.
  if (!width || !height) return;
  const ratio = screenRatio();
  const [across, down] = [Math.round(width * ratio), Math.round(height * ratio)];
  if (canvas.width !== across) canvas.width = across;
  if (canvas.height !== down) canvas.height = down;
  Object.assign(canvas.style, { width: `${width}px`, height: `${height}px` });
  context.setTransform(ratio, 0, 0, ratio, 0, 0);
  context.fillStyle = cssVar('--bg');
  context.fillRect(0, 0, across, down);

  const { scale } = view();
  if (scale < 0.08) return;
  const light = cssVar('--bg').includes('f6');
  // From far away, the major points are the minor ones of a wider grid: closer together, they would be a pattern of crosses.
  const spacing = scale < 0.25 ? EVERY * SPACING : SPACING;
  const minor = { half: Math.max(1.6, 2.6 * scale), color: cssVar('--line', '#2b2b29'), opacity: light ? 0.54 : 0.36 };
  const major = { half: Math.max(3, 4.2 * scale), color: cssVar('--sub', '#9a958f'), opacity: light ? 0.32 : 0.25 };
  drawPoints(context, { ...minor, step: spacing * scale });
  drawPoints(context, { ...major, step: EVERY * spacing * scale });
}

interface Points {
  step: number;
  /** Half the length of the two strokes that make a point. */
  half: number;
  color: string;
  opacity: number;
}

/** One row of points is drawn and laid down again and again: a far view has tens of thousands of them. */
function drawPoints(context: CanvasRenderingContext2D, { step, half, color, opacity }: Points): void {
  const ratio = screenRatio();
  const [width, height] = [context.canvas.width / ratio, context.canvas.height / ratio];
  const { x, y } = view();
  const middle = Math.ceil(half) + 0.5;
  // Between two pixels, the strokes would be blurred, and laying down a row takes four times as long.
  const onPixels = (place: number) => Math.round(place * ratio) / ratio;
  row ??= document.createElement('canvas');
  row.width = context.canvas.width;
  row.height = Math.ceil(2 * middle * ratio);
  const pen = row.getContext('2d');
  if (!pen) return;
  pen.scale(ratio, ratio);
  pen.strokeStyle = color;
  for (let left = firstPoint(x, step); left <= width; left += step) {
    const centre = onPixels(left - 0.5) + 0.5;
    pen.moveTo(centre - half, middle);
    pen.lineTo(centre + half, middle);
    pen.moveTo(centre, middle - half);
    pen.lineTo(centre, middle + half);
  }
  pen.stroke();
  context.globalAlpha = opacity;
  for (let top = firstPoint(y, step); top <= height; top += step) {
    context.drawImage(row, 0, onPixels(top - middle), row.width / ratio, row.height / ratio);
  }
  context.globalAlpha = 1;
}

/** The first point right of the stage's left edge, or below its top, for a world origin at `origin`. */
function firstPoint(origin: number, step: number): number {
  return ((origin % step) + step) % step;
}
