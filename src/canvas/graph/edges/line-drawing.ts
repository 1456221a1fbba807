import { SELECT_BLUE } from '../../engine/constants';
import { type Curve, cubicPoint } from './curves';
import type { LineLook } from './edge-looks';

/** However far the view, a line is seen: it is never thinner than this, in pixels. */
const THINNEST = 1;

/** Where along its line an arrow stands, and where it points to. */
const ARROW_AT = 0.78;
const ARROW_TO = 0.82;

/** Draws a line between two nodes with its arrow. The pen goes by the world's units, which are `scale` pixels wide. */
export function drawLine(pen: CanvasRenderingContext2D, curve: Curve, look: LineLook, scale: number): void {
  pen.globalAlpha = look.opacity;
  pen.strokeStyle = SELECT_BLUE;
  pen.lineWidth = Math.max(look.width, THINNEST / scale);
  pen.shadowColor = look.blur ? SELECT_BLUE : 'transparent';
  pen.shadowBlur = look.blur * scale;
  pen.beginPath();
  traceCurve(pen, curve);
  pen.stroke();
  pen.shadowColor = 'transparent';
  drawEdgeArrow(pen, curve);
}

export function traceCurve(pen: CanvasRenderingContext2D, { x1, y1, c1x, c1y, c2x, c2y, x2, y2 }: Curve): void {
  pen.moveTo(x1, y1);
  pen.bezierCurveTo(c1x, c1y, c2x, c2y, x2, y2);
}

/** Draws the arrow that says which way a line leads. */
export function drawEdgeArrow(pen: CanvasRenderingContext2D, curve: Curve): void {
  const [at, to] = [cubicPoint(curve, ARROW_AT), cubicPoint(curve, ARROW_TO)];
  const length = Math.hypot(to.x - at.x, to.y - at.y) || 1;
  const [x, y] = [(to.x - at.x) / length, (to.y - at.y) / length];
  pen.fillStyle = SELECT_BLUE;
  pen.beginPath();
  pen.moveTo(at.x + 8 * x, at.y + 8 * y);
  pen.lineTo(at.x - 4 * x - 4.5 * y, at.y - 4 * y + 4.5 * x);
  pen.lineTo(at.x - 4 * x + 4.5 * y, at.y - 4 * y - 4.5 * x);
  pen.fill();
}
