import Konva from 'konva';
import { SELECT_BLUE } from '../../canvas/engine/constants';
import type { CanvasNode } from '../../canvas/engine/node-kinds';
import { seenRect } from '../../canvas/engine/scene/hand';
import { layers } from '../../canvas/engine/stage';
import type { Box } from '../../canvas/engine/view/boxes';
import { followView } from '../../canvas/engine/view/view';
import { type Curve, cubicPoint, curveBetween } from '../../canvas/graph/edges/curves';
import { drawLine, traceCurve } from '../../canvas/graph/edges/line-drawing';

/** A line from a node to where its result will be. */
export interface PendingLine {
  /** Undefined while it is not on the canvas. */
  source(): CanvasNode | undefined;
  end(): Box;
  /** Something comes along it. */
  isActive(): boolean;
}

const STEP_MS = 50;
/** How far the dashes move with each step, in world units. */
const STEP = 1.4;
const DASH = [7, 12];
/** The dot is at the end when the dashes have come so far. */
const WAY = 90;

const LINE = { opacity: 0.92, width: 2.1, blur: 10 };

const lines = new Set<PendingLine>();
const shape = new Konva.Shape({ listening: false, sceneFunc: ({ _context: pen }) => draw(pen) });

let offset = 0;
let timer: number | undefined;

/** Below all cards. */
export function startPendingLines(): void {
  layers().flow.add(shape);
  followView('frame', () => lines.size > 0 && redraw());
}

/** Answers the function that takes the line away. */
export function addPendingLine(line: PendingLine): () => void {
  lines.add(line);
  timer ??= window.setInterval(move, STEP_MS);
  redraw();
  return () => {
    lines.delete(line);
    redraw();
  };
}

function move(): void {
  if (lines.size === 0) {
    clearInterval(timer);
    timer = undefined;
  } else if ([...lines].some((line) => line.isActive())) {
    offset += STEP;
    redraw();
  }
}

function redraw(): void {
  layers().flow.batchDraw();
}

function draw(pen: CanvasRenderingContext2D): void {
  const scale = pen.getTransform().a;
  for (const line of lines) {
    const source = line.source();
    if (!source) continue;
    const curve = curveBetween(seenRect(source), line.end());
    pen.save();
    drawLine(pen, curve, LINE, scale);
    drawFlow(pen, curve, line.isActive() ? offset : 0, scale);
    pen.restore();
  }
}

/** Dashes and a dot that go towards the end. */
function drawFlow(pen: CanvasRenderingContext2D, curve: Curve, by: number, scale: number): void {
  pen.globalAlpha = 0.9;
  pen.strokeStyle = '#DCEBF3';
  pen.lineWidth = 2.2;
  pen.shadowColor = SELECT_BLUE;
  pen.shadowBlur = 8 * scale;
  pen.setLineDash(DASH);
  pen.lineDashOffset = -by;
  pen.beginPath();
  traceCurve(pen, curve);
  pen.stroke();
  const { x, y } = cubicPoint(curve, (by / WAY) % 1);
  pen.shadowBlur = 14 * scale;
  pen.fillStyle = '#F1F8FB';
  pen.beginPath();
  pen.arc(x, y, 3.2, 0, 2 * Math.PI);
  pen.fill();
}
