import Konva from 'konva';
import type { CanvasNode } from '../../canvas/engine/node-kinds';
import { seenRect } from '../../canvas/engine/scene/hand';
import { layers } from '../../canvas/engine/stage';
import type { Box } from '../../canvas/engine/view/boxes';
import { followView } from '../../canvas/engine/view/view';
import { curveBetween } from '../../canvas/graph/edges/curves';
import { drawFlowingLine } from '../../canvas/graph/edges/flow-drawing';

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
    const by = line.isActive() ? offset : 0;
    drawFlowingLine(pen, curve, LINE, { dashes: by, dot: (by / WAY) % 1 }, scale);
  }
}
