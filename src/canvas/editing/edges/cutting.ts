import Konva from 'konva';
import { registerCommand } from '../../../shell/keys/commands';
import { removeEdges } from '../../graph/edge-changes';
import { markEdges, markedEdges } from '../../graph/edges/edge-marks';
import { edgeHitAtWorldPoint, edgesAcross } from '../../graph/edges/edges-on-canvas';
import { tellIfLinesHidden } from '../../graph/edges/line-visibility';
import { afterMutation } from '../../stage/after-mutation';
import { SELECT_BLUE } from '../../stage/constants';
import { claimPress, registerGesture, suppressNextStageClick } from '../../stage/input/input';
import { layers, stage } from '../../stage/stage';
import { clientToWorld, type Point, zoom } from '../../stage/view/view';
import { clearEdgeSelection } from './edge-selection';

/** The trail goes on once the pointer has moved so many pixels. */
const LEAST_STEP = 1.5;

interface Cut {
  trail: Konva.Line;
  /** How far the trail has come, and where the pointer is, in the world. */
  end: Point;
  pointer: Point;
}

let cut: Cut | null = null;
let frame = 0;

/** With Alt and the right button, a line is drawn that disconnects every edge which it crosses. */
export function startCutting(): void {
  claimPress('cut', ({ event, world }) => {
    if (event.button !== 2 || !event.altKey) return false;
    begin(world);
    return true;
  });
  addEventListener('mousemove', ({ buttons, clientX, clientY }) => {
    if (!cut) return;
    // The button was let go where no event of it came from.
    if (!(buttons & 2)) {
      end();
      return;
    }
    cut.pointer = clientToWorld(clientX, clientY);
    frame ||= requestAnimationFrame(extend);
  });
  addEventListener('mouseup', ({ button, clientX, clientY }) => {
    if (button === 2) finish(clientToWorld(clientX, clientY));
  });
  registerGesture({ state: () => ({ connectionCut: cut !== null }), cancel: end });
  // Alt is usually held still.
  const keys = ['Escape', 'Alt+Escape'];
  registerCommand({ id: 'drop-cut', label: '取消切割', keys, when: () => cut !== null, run: end });
}

function begin(at: Point): void {
  end();
  suppressNextStageClick();
  clearEdgeSelection();
  const trail = new Konva.Line({
    points: [at.x, at.y],
    stroke: SELECT_BLUE,
    strokeWidth: 2,
    dash: [8, 6],
    strokeScaleEnabled: false,
    lineCap: 'round',
    lineJoin: 'round',
    opacity: 0.95,
    listening: false,
  });
  layers().marquee.add(trail);
  cut = { trail, end: at, pointer: at };
  stage().container().style.cursor = 'crosshair';
  const pressed = edgeHitAtWorldPoint(at.x, at.y);
  if (pressed) markEdges('cut', [pressed.id]);
}

function extend(): void {
  frame = 0;
  if (!cut) return;
  const { trail, end, pointer } = cut;
  if (Math.hypot(pointer.x - end.x, pointer.y - end.y) * zoom() < LEAST_STEP) return;
  trail.points([...trail.points(), pointer.x, pointer.y]);
  layers().marquee.batchDraw();
  const crossed = edgesAcross(end, pointer);
  if (crossed.length > 0) markEdges('cut', [...markedEdges('cut'), ...crossed]);
  cut.end = pointer;
}

function finish(pointer: Point): void {
  if (!cut) return;
  cut.pointer = pointer;
  extend();
  const ids = markedEdges('cut');
  end();
  const count = ids.size && removeEdges(({ id }) => ids.has(id));
  if (count) afterMutation(`已用切割工具断开 ${count} 条连线`);
  else tellIfLinesHidden();
}

/** Ends the cut without disconnecting anything. */
function end(): void {
  if (!cut) return;
  cancelAnimationFrame(frame);
  frame = 0;
  cut.trail.destroy();
  cut = null;
  markEdges('cut');
  stage().container().style.cursor = '';
  layers().marquee.batchDraw();
}
