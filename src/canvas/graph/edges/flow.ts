import Konva from 'konva';
import { workOnCanvas } from '../../stage/node-work/node-work';
import { addOccasional, layers } from '../../stage/stage';
import { followView, isMoving, zoom } from '../../stage/view/view';
import { edgeLooks, isEdgeRunning, isInHand, PLAIN } from './edge-looks';
import { edgesOfNodes } from './edges-on-canvas';
import { drawFlowingLine, type Flow } from './flow-drawing';
import { linesGloballyHidden } from './line-visibility';
import type { Route } from './routes';

/** In milliseconds: the dashes for one world unit, the dot for its whole way. */
const DASHES_PER_UNIT = 38;
const DOT_WAY = 1400;
const STILL: Flow = { dashes: 0, dot: 0 };

/** A line to something that is still being made, which is no edge yet. */
export interface ComingLine {
  route: Route;
  /** Nothing flows along it before its turn has come. */
  isFlowing: boolean;
}

const coming: (() => readonly ComingLine[])[] = [];

let frame = 0;

/** Whoever shows what is being made tells here which lines lead there. */
export function registerComingLines(lines: () => readonly ComingLine[]): void {
  coming.push(lines);
}

/** While something works for a node, what it works with flows along the edges. Below the cards, and apart from their layer. */
export function startFlow(): void {
  const { flow } = layers();
  addOccasional(flow, new Konva.Shape({ name: 'vd-flow-overlay', listening: false, sceneFunc: draw }), isAnythingMade);
  const step = () => {
    // A pan or a zoom that is under way moves what is drawn already.
    if (!isMoving()) flow.draw();
    // Once more after the last one has ended.
    frame = isAnythingMade() ? requestAnimationFrame(step) : 0;
  };
  followView('frame', () => {
    if (!frame && isAnythingMade()) step();
  });
}

function isAnythingMade(): boolean {
  return workOnCanvas().length > 0 || coming.some((lines) => lines().length > 0);
}

function draw({ _context: pen }: Konva.Context): void {
  if (linesGloballyHidden()) return;
  const [now, scale, look] = [performance.now(), zoom(), edgeLooks()];
  const flow = { dashes: now / DASHES_PER_UNIT, dot: (now / DOT_WAY) % 1 };
  for (const edge of edgesOfNodes(new Set(workOnCanvas().flatMap((work) => work.node() ?? [])))) {
    if (isEdgeRunning(edge) && !isInHand(edge)) drawFlowingLine(pen, edge.route, look(edge), flow, scale);
  }
  for (const { route, isFlowing } of coming.flatMap((lines) => lines())) {
    drawFlowingLine(pen, route, PLAIN, isFlowing ? flow : STILL, scale);
  }
}
