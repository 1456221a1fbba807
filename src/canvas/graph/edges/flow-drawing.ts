import { SELECT_BLUE } from '../../stage/constants';
import { screenRatio } from '../../stage/stage';
import { drawLines, growthOf, type LineLook, traceRoute } from './line-drawing';
import { pointAlong, type Route } from './routes';

/** How far what flows along a line has come. */
export interface Flow {
  /** The dashes, in world units. */
  dashes: number;
  /** The dot, from 0 at the line's beginning to 1 at its end. */
  dot: number;
}

const DASH = [7, 12];
const WIDTH = 2.2;
const HALO = 7;
const DOT = 3.2;

/** Draws a line along which something flows. The pen goes by the world's units, which are `scale` pixels wide. */
export function drawFlowingLine(
  pen: CanvasRenderingContext2D,
  route: Route,
  look: LineLook,
  { dashes, dot }: Flow,
  scale: number,
): void {
  const grown = growthOf(scale);
  const glow = grown * scale * screenRatio();
  const stroke = (opacity: number, color: string, width: number, blur: number) => {
    Object.assign(pen, { globalAlpha: opacity, strokeStyle: color, lineWidth: width * grown });
    Object.assign(pen, { shadowColor: SELECT_BLUE, shadowBlur: blur * glow });
    pen.beginPath();
    traceRoute(pen, route);
    pen.stroke();
  };
  pen.save();
  stroke(0.22, SELECT_BLUE, HALO, 18);
  drawLines(pen, [route], look, scale);
  pen.setLineDash(DASH.map((length) => length * grown));
  pen.lineDashOffset = -dashes * grown;
  stroke(0.95, '#DCEBF3', WIDTH, 10);

  const { x, y } = pointAlong(route, dot);
  pen.shadowBlur = 14 * glow;
  pen.fillStyle = '#F1F8FB';
  pen.beginPath();
  pen.arc(x, y, DOT * grown, 0, 2 * Math.PI);
  pen.fill();
  pen.restore();
}
