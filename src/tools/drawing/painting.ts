import type Konva from 'konva';
import type { Point } from '../../canvas/stage/view/view';
import type { DrawOp } from './shapes';

/** The colour of all that is drawn on pictures, also for the engines that are shown it. */
export const MARK_RED = '#ff3b30';
const AREA = 'rgba(255, 59, 48, 0.3)';

/** In units of the card. */
const WIDTHS = { pen: 3.5, rect: 2.5, arrow: 3, lasso: 2 } as const;
const AREA_OUTLINE = 2;
const ARROW_HEAD = 3.5;

interface Paper {
  /** Leads from the parts of the picture to where it is drawn. */
  onto: Konva.Transform;
  /** How wide a unit of the card is there. */
  unit: number;
  /** What is drawn are areas. */
  isArea?: boolean;
}

/** Draws shapes over the picture that they were drawn on. */
export function paintOps(pen: CanvasRenderingContext2D, ops: readonly DrawOp[], paper: Paper): void {
  pen.save();
  Object.assign(pen, { strokeStyle: MARK_RED, fillStyle: MARK_RED, lineCap: 'round', lineJoin: 'round' });
  for (const { type, points } of ops) {
    const path = points.map((point) => paper.onto.point(point));
    const width = (paper.isArea ? AREA_OUTLINE : WIDTHS[type]) * paper.unit;
    pen.lineWidth = width;
    if (type === 'arrow') drawArrow(pen, path, width);
    else drawPath(pen, path, type !== 'pen', paper.isArea ? AREA : undefined);
  }
  pen.restore();
}

/** Lays the outline of an area down, to be filled or cut out. */
export function layArea(pen: CanvasRenderingContext2D, { points }: DrawOp, onto: Konva.Transform): void {
  layPath(
    pen,
    points.map((point) => onto.point(point)),
    true,
  );
}

function drawPath(pen: CanvasRenderingContext2D, path: readonly Point[], isClosed: boolean, fill?: string): void {
  layPath(pen, path, isClosed);
  if (fill) {
    pen.save();
    pen.fillStyle = fill;
    pen.fill();
    pen.restore();
  }
  pen.stroke();
}

function layPath(pen: CanvasRenderingContext2D, path: readonly Point[], isClosed: boolean): void {
  pen.beginPath();
  for (const { x, y } of path) pen.lineTo(x, y);
  if (isClosed) pen.closePath();
}

function drawArrow(pen: CanvasRenderingContext2D, [from, to]: readonly Point[], width: number): void {
  if (!from || !to) return;
  const head = ARROW_HEAD * width;
  const angle = Math.atan2(to.y - from.y, to.x - from.x);
  const side = (turn: number) => ({
    x: to.x - head * Math.cos(angle + turn),
    y: to.y - head * Math.sin(angle + turn),
  });
  // The line ends within the head: its round end would blunt the tip.
  const neck = { x: to.x - width * Math.cos(angle), y: to.y - width * Math.sin(angle) };
  drawPath(pen, [from, neck], false);
  layPath(pen, [to, side(Math.PI / 6), side(-Math.PI / 6)], true);
  pen.fill();
}
