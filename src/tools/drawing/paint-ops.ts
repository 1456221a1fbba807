import type { Point } from '../../canvas/stage/view/view';
import type { DrawOp } from './shapes';

/** The colour of all that is drawn on pictures, unless the user chooses another. Engines are told of nothing but red marks. */
export const MARK_RED = '#ff3b30';
const AREA = 'rgba(255, 59, 48, 0.3)';

/** In units of the card. */
const WIDTHS = { pen: 3.5, rect: 2.5, arrow: 3, lasso: 2 } as const;
const AREA_OUTLINE = 2;
/** How long an arrow's head is: so many times its width, and at least this part of the picture's longer side. */
const ARROW_HEAD = 3.5;
const LEAST_HEAD = 12 / 2048;

type Pen = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;

/** Leads from the parts of a picture to where it is drawn. */
interface Onto {
  point(part: Point): Point;
}

interface Paper {
  onto: Onto;
  /** How wide a unit of the card is there. */
  unit: number;
  /** What is drawn are areas. */
  isArea?: boolean;
  /** Whatever colours have been chosen. */
  isAllRed?: boolean;
}

/** Draws shapes over the picture that they were drawn on. */
export function paintOps(pen: Pen, ops: readonly DrawOp[], paper: Paper): void {
  pen.save();
  Object.assign(pen, { lineCap: 'round', lineJoin: 'round' });
  const longer = longerSide(paper.onto);
  for (const { type, points, color, width: chosen } of ops) {
    const path = points.map((point) => paper.onto.point(point));
    const usual = (paper.isArea ? AREA_OUTLINE : WIDTHS[type]) * paper.unit;
    const width = typeof chosen === 'number' && chosen > 0 ? chosen * longer : usual;
    Object.assign(pen, { strokeStyle: MARK_RED, fillStyle: MARK_RED, lineWidth: width });
    // What is no colour changes nothing.
    if (color && !paper.isAllRed) Object.assign(pen, { strokeStyle: color, fillStyle: color });
    if (type === 'arrow') drawArrow(pen, path, width, Math.max(ARROW_HEAD * width, LEAST_HEAD * longer));
    else drawPath(pen, path, type !== 'pen', paper.isArea ? AREA : undefined);
  }
  pen.restore();
}

function longerSide(onto: Onto): number {
  const [corner, across, down] = [onto.point({ x: 0, y: 0 }), onto.point({ x: 1, y: 0 }), onto.point({ x: 0, y: 1 })];
  return Math.max(
    Math.hypot(across.x - corner.x, across.y - corner.y),
    Math.hypot(down.x - corner.x, down.y - corner.y),
  );
}

/** Lays the outline of an area down, to be filled or cut out. */
export function layArea(pen: Pen, { points }: DrawOp, onto: Onto): void {
  layPath(
    pen,
    points.map((point) => onto.point(point)),
    true,
  );
}

function drawPath(pen: Pen, path: readonly Point[], isClosed: boolean, fill?: string): void {
  layPath(pen, path, isClosed);
  if (fill) {
    pen.save();
    pen.fillStyle = fill;
    pen.fill();
    pen.restore();
  }
  pen.stroke();
}

function layPath(pen: Pen, path: readonly Point[], isClosed: boolean): void {
  pen.beginPath();
  for (const { x, y } of path) pen.lineTo(x, y);
  if (isClosed) pen.closePath();
}

function drawArrow(pen: Pen, [from, to]: readonly Point[], width: number, head: number): void {
  if (!from || !to) return;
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
