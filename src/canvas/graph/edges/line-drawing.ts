import { PORT_SCREEN_W, SELECT_BLUE } from '../../stage/constants';
import { isBeingDrawn } from '../../stage/scene/layer-drawing';
import { screenRatio } from '../../stage/stage';
import { grownBox } from '../../stage/view/boxes';
import type { Point } from '../../stage/view/view';
import { type Curve, cubicPoint, partOf } from './curves';
import type { Route } from './routes';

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

/** An arrow ends its line: so long and, to each side, so wide. */
const ARROW = { length: 12, side: 4.5 };

/** It says which way a line leads: `unit` is one step of the arrow's own size that way. */
interface Arrow {
  /** The middle of its back. */
  at: Point;
  unit: Point;
}

/** How many times as large as usual lines are drawn: to be seen from far away, and no thicker from near by. */
export function growthOf(scale: number): number {
  return scale > 1 ? 1 / scale : Math.max(1, FAR / scale);
}

/**
 * Draws lines between nodes with their arrows, all that look alike in one go: where they cross, they are no darker. The pen
 * goes by the world's units, which are `scale` pixels wide.
 */
export function drawLines(
  pen: CanvasRenderingContext2D,
  routes: readonly Route[],
  { opacity, width, blur }: LineLook,
  scale: number,
): void {
  const grown = growthOf(scale);
  // The port lies over the end of the line.
  const beforeEnd = PORT_SCREEN_W / 2 / scale + ARROW.length * grown;
  const arrows: Arrow[] = [];
  pen.beginPath();
  for (const route of routes) {
    const last = route.at(-1) ?? route[0];
    const end = { x: last.x2 - beforeEnd, y: last.y2, width: beforeEnd, height: 0 };
    if (!isBeingDrawn(grownBox(end, ARROW.length * grown))) {
      traceRoute(pen, route);
      continue;
    }
    // Where both lay over one another, the line would show through its arrow.
    const back = whereLeft(last, beforeEnd);
    for (const curve of route) if (curve !== last) traceCurve(pen, curve);
    traceCurve(pen, partOf(last, 0, back));
    const at = cubicPoint(last, back);
    const way = { x: last.x2 - at.x, y: last.y2 - at.y };
    const unit = grown / (Math.hypot(way.x, way.y) || 1);
    arrows.push({ at, unit: { x: unit * way.x, y: unit * way.y } });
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

/** Where along a curve so much of the way is left, as the crow flies. */
function whereLeft(curve: Curve, distance: number): number {
  let [from, to] = [0.5, 1];
  for (let step = 0; step < 8; step += 1) {
    const middle = (from + to) / 2;
    const { x, y } = cubicPoint(curve, middle);
    if (Math.hypot(curve.x2 - x, curve.y2 - y) > distance) from = middle;
    else to = middle;
  }
  return from;
}

export function traceRoute(pen: CanvasRenderingContext2D, route: Route): void {
  for (const curve of route) traceCurve(pen, curve);
}

export function traceCurve(pen: CanvasRenderingContext2D, { x1, y1, c1x, c1y, c2x, c2y, x2, y2 }: Curve): void {
  pen.moveTo(x1, y1);
  pen.bezierCurveTo(c1x, c1y, c2x, c2y, x2, y2);
}

function traceArrow(pen: CanvasRenderingContext2D, { at, unit: { x, y } }: Arrow): void {
  const { length, side } = ARROW;
  pen.moveTo(at.x + length * x, at.y + length * y);
  pen.lineTo(at.x - side * y, at.y + side * x);
  pen.lineTo(at.x + side * y, at.y - side * x);
}
