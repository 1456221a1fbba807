import { SELECT_BLUE } from '../../engine/constants';
import { isBeingDrawn } from '../../engine/scene/layer-drawing';
import { grownBox } from '../../engine/view/boxes';
import type { Point } from '../../engine/view/view';
import { type Curve, cubicPoint, directionAt, partOf } from './curves';
import type { LineLook } from './edge-looks';

/** However far the view, a line is seen: it is never thinner than this, in pixels. */
const THINNEST = 1;

/** Where along its line an arrow stands. */
const ARROW_AT = 0.78;
/** From there to its tip, to its back and to its sides. */
const ARROW = { tip: 8, back: 4, side: 4.5 };

/** How many times as wide as usual a line is drawn, to be seen from far away. */
export function growthOf(width: number, scale: number): number {
  return Math.max(1, THINNEST / (width * scale));
}

/** Draws a line between two nodes with its arrow. The pen goes by the world's units, which are `scale` pixels wide. */
export function drawLine(pen: CanvasRenderingContext2D, curve: Curve, look: LineLook, scale: number): void {
  const grown = growthOf(look.width, scale);
  pen.globalAlpha = look.opacity;
  pen.strokeStyle = pen.fillStyle = SELECT_BLUE;
  pen.lineWidth = look.width * grown;
  pen.shadowColor = look.blur ? SELECT_BLUE : 'transparent';
  pen.shadowBlur = look.blur * scale;

  pen.beginPath();
  const at = cubicPoint(curve, ARROW_AT);
  if (!isBeingDrawn(grownBox({ ...at, width: 0, height: 0 }, ARROW.tip * grown))) {
    traceCurve(pen, curve);
    pen.stroke();
    pen.shadowColor = 'transparent';
    return;
  }
  // Where both lay over one another, the line would show through its arrow.
  const towards = directionAt(curve, ARROW_AT);
  const unit = grown / (Math.hypot(towards.x, towards.y) || 1);
  traceCurve(pen, partOf(curve, 0, Math.max(0, ARROW_AT - ARROW.back * unit)));
  traceCurve(pen, partOf(curve, Math.min(1, ARROW_AT + ARROW.tip * unit), 1));
  pen.stroke();
  pen.shadowColor = 'transparent';
  drawEdgeArrow(pen, at, { x: unit * towards.x, y: unit * towards.y });
}

export function traceCurve(pen: CanvasRenderingContext2D, { x1, y1, c1x, c1y, c2x, c2y, x2, y2 }: Curve): void {
  pen.moveTo(x1, y1);
  pen.bezierCurveTo(c1x, c1y, c2x, c2y, x2, y2);
}

/** The arrow says which way a line leads: towards `x`, `y`, in steps of that length. */
function drawEdgeArrow(pen: CanvasRenderingContext2D, at: Point, { x, y }: Point): void {
  const { tip, back, side } = ARROW;
  pen.beginPath();
  pen.moveTo(at.x + tip * x, at.y + tip * y);
  pen.lineTo(at.x - back * x - side * y, at.y - back * y + side * x);
  pen.lineTo(at.x - back * x + side * y, at.y - back * y - side * x);
  pen.fill();
}
