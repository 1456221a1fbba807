import { SELECT_BLUE } from '../../stage/constants';
import { isBeingDrawn } from '../../stage/scene/layer-drawing';
import { screenRatio } from '../../stage/stage';
import { grownBox } from '../../stage/view/boxes';
import type { Point } from '../../stage/view/view';
import { type Curve, cubicPoint, directionAt, partOf } from './curves';

/** How a line between two nodes is drawn; sizes in world units. */
export interface LineLook {
  opacity: number;
  width: number;
  /** How far it glows. */
  blur: number;
}

/**
 * From further away, lines are as wide on the screen as from here: nearly a pixel, and more where one stands out. Thousands
 * that were any wider would take half as long again to draw.
 */
const FAR = 0.47;

/** Where along its line an arrow stands. */
const ARROW_AT = 0.78;
/** From there to its tip, to its back and to its sides. */
const ARROW = { tip: 8, back: 4, side: 4.5 };

/** It says which way a line leads: `unit` is one step of the arrow's own size that way. */
interface Arrow {
  at: Point;
  unit: Point;
}

/** How many times as large as usual lines are drawn, to be seen from far away. */
export function growthOf(scale: number): number {
  return Math.max(1, FAR / scale);
}

/**
 * Draws lines between nodes with their arrows, all that look alike in one go: where they cross, they are no darker. The pen
 * goes by the world's units, which are `scale` pixels wide.
 */
export function drawLines(
  pen: CanvasRenderingContext2D,
  curves: readonly Curve[],
  { opacity, width, blur }: LineLook,
  scale: number,
): void {
  const grown = growthOf(scale);
  const arrows: Arrow[] = [];
  pen.beginPath();
  for (const curve of curves) {
    const at = cubicPoint(curve, ARROW_AT);
    if (!isBeingDrawn(grownBox({ ...at, width: 0, height: 0 }, ARROW.tip * grown))) {
      traceCurve(pen, curve);
      continue;
    }
    // Where both lay over one another, the line would show through its arrow.
    const { x, y } = directionAt(curve, ARROW_AT);
    const unit = grown / (Math.hypot(x, y) || 1);
    traceCurve(pen, partOf(curve, 0, Math.max(0, ARROW_AT - ARROW.back * unit)));
    traceCurve(pen, partOf(curve, Math.min(1, ARROW_AT + ARROW.tip * unit), 1));
    arrows.push({ at, unit: { x: unit * x, y: unit * y } });
  }
  pen.globalAlpha = opacity;
  pen.strokeStyle = pen.fillStyle = SELECT_BLUE;
  pen.lineWidth = width * grown;
  pen.shadowColor = blur ? SELECT_BLUE : 'transparent';
  // Unlike all else, it goes by the screen's own pixels.
  pen.shadowBlur = blur * grown * scale * screenRatio();
  pen.stroke();
  pen.shadowColor = 'transparent';
  pen.beginPath();
  for (const arrow of arrows) traceArrow(pen, arrow);
  pen.fill();
}

export function traceCurve(pen: CanvasRenderingContext2D, { x1, y1, c1x, c1y, c2x, c2y, x2, y2 }: Curve): void {
  pen.moveTo(x1, y1);
  pen.bezierCurveTo(c1x, c1y, c2x, c2y, x2, y2);
}

function traceArrow(pen: CanvasRenderingContext2D, { at, unit: { x, y } }: Arrow): void {
  const { tip, back, side } = ARROW;
  pen.moveTo(at.x + tip * x, at.y + tip * y);
  pen.lineTo(at.x - back * x - side * y, at.y - back * y + side * x);
  pen.lineTo(at.x - back * x + side * y, at.y - back * y - side * x);
}
