import Konva from 'konva';
import { registerCommand } from '../../../shell/keys/commands';
import { addsToSelection } from '../../../shell/keys/pressed';
import { edgesInWorldBox } from '../../graph/edges/edges-on-canvas';
import type { CanvasNode } from '../../stage/canvas-node';
import { SELECT_BLUE } from '../../stage/constants';
import { claimPress, isDragged, registerGesture, suppressNextStageClick } from '../../stage/input/input';
import { nodeKind } from '../../stage/node-kinds';
import { canvasNodes } from '../../stage/node-list';
import { say } from '../../stage/say';
import { selection } from '../../stage/selection';
import { layers, stage, wrap } from '../../stage/stage';
import { colorWithAlpha } from '../../stage/theme-colors';
import { type Box, boxBetween, fastVisualNodeRect, grownBox, isWithin, rectIntersects } from '../../stage/view/boxes';
import { clientToWorld, followView, type Point, zoom } from '../../stage/view/view';
import { selectEdges, selectedEdges } from '../edges/edge-selection';
import { setSelection } from './selection';

/** Where a marquee is drawn to says what it selects, and it looks accordingly. */
interface Way {
  dash: number[];
  fill: string;
  rule: string;
}

const WAYS: Record<'forward' | 'reverse', Way> = {
  /** To the right: what lies wholly inside. */
  forward: { dash: [5, 4], fill: colorWithAlpha(SELECT_BLUE, 0.1), rule: '完整框选' },
  /** To the left: whatever it touches. */
  reverse: { dash: [2, 4], fill: colorWithAlpha(SELECT_BLUE, 0.055), rule: '碰到即选' },
};

/** How far a node may stick out of a marquee that is to enclose it, in pixels. */
const TOLERANCE = 0.75;

interface Marquee {
  shape: Konva.Rect;
  /** In the world: the view may move meanwhile. */
  start: Point;
  /** On the page. */
  pressed: Point;
  pointer: Point;
  /** Ctrl or Shift was held at the press: what is caught is added to the selection. */
  isAdditive: boolean;
  /** The pointer has moved far enough for this to be more than a click. */
  isOpen: boolean;
}

let marquee: Marquee | null = null;
let frame = 0;

/** A drag over the empty canvas selects what it frames. */
export function startMarquee(): void {
  claimPress('marquee', ({ event, world, target }) => {
    if (event.button !== 0 || target !== stage()) return false;
    const pointer = { x: event.clientX, y: event.clientY };
    const shape = new Konva.Rect({ stroke: SELECT_BLUE, strokeWidth: 1.25, strokeScaleEnabled: false });
    marquee = { shape, start: world, pressed: pointer, pointer, isAdditive: addsToSelection(event), isOpen: false };
    return true;
  });
  addEventListener('pointermove', ({ button, buttons, clientX, clientY }) => {
    if (buttons & 1) extend({ x: clientX, y: clientY });
    // Another button that is still held keeps the release of this one from being a `pointerup`.
    else if (button === 0) finish();
    // The button was let go where no event of it came from.
    else drop();
  });
  addEventListener('pointerup', ({ button }) => button === 0 && finish());
  addEventListener('pointercancel', drop);
  wrap().addEventListener('mouseleave', drop);
  registerGesture({ state: () => ({ marquee: marquee !== null }), cancel: drop });
  registerCommand({
    id: 'drop-marquee',
    label: '取消框选',
    keys: ['Escape'],
    when: () => !!marquee?.isOpen,
    run: drop,
  });
  followView('preview', queueFrame);
}

function extend(pointer: Point): void {
  if (!marquee) return;
  marquee.pointer = pointer;
  const { pressed, shape } = marquee;
  if (!marquee.isOpen) {
    if (!isDragged(pressed, pointer)) return;
    marquee.isOpen = true;
    suppressNextStageClick();
    layers().marquee.add(shape);
  }
  queueFrame();
}

/** The rectangle is drawn anew once a frame, however often the pointer moves. */
function queueFrame(): void {
  if (!marquee?.isOpen) return;
  cancelAnimationFrame(frame);
  frame = requestAnimationFrame(() => {
    if (!marquee) return;
    const { box, way } = framed(marquee);
    marquee.shape.setAttrs({ ...box, dash: way.dash, fill: way.fill });
    layers().marquee.draw();
  });
}

function finish(): void {
  const ended = marquee;
  drop();
  if (!ended?.isOpen) return;
  const { box, way } = framed(ended);
  const caught = caughtBy(box, way === WAYS.forward);
  const edges = edgesInWorldBox(box, way === WAYS.forward);
  const isEmpty = caught.length + edges.length === 0;
  if (ended.isAdditive && isEmpty) return;
  const [nodesBefore, edgesBefore] = ended.isAdditive ? [selection(), selectedEdges()] : [[], []];
  setSelection([...nodesBefore, ...caught], ended.isAdditive);
  if (edges.length > 0) {
    selectEdges([...edgesBefore, ...edges], caught.length > 0);
    const beside = caught.length > 0 ? ` 和 ${caught.length} 个节点` : '';
    say(`已框选 ${selectedEdges().length} 条连线${beside} · 按 Delete 断开连线`);
  } else if (caught.length > 0) {
    const [called = '', ...others] = new Set(caught.map(({ vdType }) => nodeKind(vdType)?.words?.framed));
    say(`已框选 ${caught.length} 个${(!others.length && called) || `对象 · ${way.rule}`}`);
  }
}

/** Ends the marquee without selecting anything. */
function drop(): void {
  if (!marquee) return;
  cancelAnimationFrame(frame);
  marquee.shape.destroy();
  marquee = null;
  layers().marquee.batchDraw();
}

/** What the marquee frames in the world, and by which rule. */
function framed({ start, pointer }: Marquee): { box: Box; way: Way } {
  const end = clientToWorld(pointer.x, pointer.y);
  return { box: boxBetween(start, end), way: end.x < start.x ? WAYS.reverse : WAYS.forward };
}

function caughtBy(box: Box, isWhole: boolean): CanvasNode[] {
  const around = grownBox(box, TOLERANCE / zoom());
  const isCaught = (node: Box) => (isWhole ? isWithin(node, around) : rectIntersects(node, box));
  return canvasNodes().filter((node) => isCaught(fastVisualNodeRect(node)));
}
