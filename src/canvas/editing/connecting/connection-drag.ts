import { addsToSelection } from '../../../shell/keys/pressed';
import { tellIfLinesHidden } from '../../graph/edges/line-visibility';
import { offerPorts } from '../../graph/ports/port-drawing';
import { type GraphPort, graphPortNearWorldPoint, graphPortPoint, type PortSide } from '../../graph/ports/ports';
import type { CanvasNode } from '../../stage/canvas-node';
import { PORT_SCREEN_H, PORT_SCREEN_W } from '../../stage/constants';
import { claimPress, isDragged, registerGesture, suppressNextStageClick } from '../../stage/input/input';
import { canvasNodes } from '../../stage/node-list';
import { say } from '../../stage/say';
import { nodeAtClientPoint } from '../../stage/scene/hit-testing';
import { selection } from '../../stage/selection';
import { stage } from '../../stage/stage';
import { clientToWorld, followView, type Point, zoom } from '../../stage/view/view';
import { glowAsOffered } from '../selection/glow';
import { isComparableNode } from '../selection/selection';
import { clearPreview, type Landing, showPreview } from './connection-preview';
import { type Beginning, canEnd, connectAll } from './pairs';
import { connectAtPanel, markPanelInput, panelInputAt, panelNodeAt } from './panel-inputs';

interface GraphDrag extends Beginning {
  /** Where the press was on the page, and where the pointer is. */
  pressed: Point;
  pointer: Point;
  /** The port itself was pressed, or the pointer has been dragged: without either, this is a click beside a port. */
  isMeant: boolean;
}

/** What to say to whoever ends an edge at the wrong port of a node, or at none. */
const MISSED: Record<PortSide, { port: string; body: string }> = {
  out: { port: '请连接到目标节点的左侧输入端', body: '落点无效，请落在左侧输入端点' },
  in: { port: '请连接到来源节点的右侧输出端', body: '落点无效，请落在右侧输出端点' },
};

/** Opens the menu of nodes that could be made at the end of an edge that leads to nowhere yet. */
type OpenMenu = (clientX: number, clientY: number, from: CanvasNode, at: Point) => void;

/** Of more selected nodes than these, one of each kind says which others shine: all would take too long to ask. */
const MOST_ASKED = 20;

let drag: GraphDrag | null = null;
let frame = 0;
let menus: Record<PortSide, OpenMenu>;

/** An edge is drawn from the port of one node to that of another, or to where a new node is to be. */
export function startConnectionDrag(open: Record<PortSide, OpenMenu>): void {
  menus = open;
  claimPress('connect', ({ event, world }) => {
    // With a key held, the press is for the node: it selects more, or copies.
    const isPlain = event.button === 0 && !event.altKey && !addsToSelection(event);
    const port = isPlain && graphPortNearWorldPoint(world.x, world.y);
    if (port) startGraphDrag(port.node, port.side, event, isOn(port, world));
    return !!port;
  });
  registerGesture({ state: () => ({ graphDrag: drag !== null }), cancel: () => finishGraphDrag() });
  followView('preview', refreshSoon);
}

/**
 * Begins an edge at a port that was pressed, or at one `isMeant` only if a drag follows. When its node is selected, all
 * that is selected takes part.
 */
export function startGraphDrag(from: CanvasNode, side: PortSide, press: MouseEvent, isMeant = true): void {
  finishGraphDrag();
  const selected = selection();
  const batch = selected.includes(from) ? [from, ...selected.filter((node) => node !== from)] : [from];
  const pressed = { x: press.clientX, y: press.clientY };
  drag = { nodes: batch, side, pressed, pointer: pressed, isMeant: false };
  if (isMeant) showEdge(drag);
  // Whatever the pointer comes over, the drag goes on.
  addEventListener('pointermove', follow, { capture: true });
  addEventListener('pointerup', release, { capture: true });
  addEventListener('pointercancel', giveUp, { capture: true });
  addEventListener('keydown', giveUpByKey, { capture: true });
}

/** From here on the press means an edge, and no click on what lies there. */
function showEdge(meant: GraphDrag): void {
  meant.isMeant = true;
  suppressNextStageClick();
  const { nodes: batch, side } = meant;
  const asked = batch.length > MOST_ASKED ? oneOfEachKind(batch) : batch;
  const ends = canvasNodes().filter((end) => canEndAnywhere(asked, end, side));
  offerPorts(ends, opposite(side));
  glowAsOffered(ends);
  refresh();
}

/** Ends the drag at a point of the page, or without one where nothing is connected. */
function finishGraphDrag(at?: Point): void {
  if (!drag) return;
  const ended = drag;
  drag = null;
  cancelAnimationFrame(frame);
  frame = 0;
  removeEventListener('pointermove', follow, { capture: true });
  removeEventListener('pointerup', release, { capture: true });
  removeEventListener('pointercancel', giveUp, { capture: true });
  removeEventListener('keydown', giveUpByKey, { capture: true });
  offerPorts();
  glowAsOffered();
  clearPreview();
  markPanelInput();
  stage().container().style.cursor = '';
  if (at) land(ended, at);
}

function land(ended: GraphDrag, at: Point): void {
  const { nodes: batch, side } = ended;
  const [from] = batch;
  const { input, port, node } = landingAt(ended, at);
  if (!from) return;
  tellIfLinesHidden();
  if (input) connectAtPanel(batch, input);
  else if (port && port !== opposite(side)) say(MISSED[side].port, true);
  else if (node && node !== from && port) connectAll(ended, node);
  else if (node && node !== from) say(MISSED[side].body, true);
  else menus[side](at.x, at.y, from, clientToWorld(at.x, at.y));
}

/** What lies under the pointer: an input of a panel, the port that the edge would end at, any other port, or a node. */
function landingAt({ nodes: batch, side }: Beginning, { x, y }: Point): Landing {
  const input = side === 'out' ? panelInputAt(x, y) : undefined;
  if (input) return { input, node: input.target, fits: batch.some(isComparableNode) };
  const world = clientToWorld(x, y);
  const far = (port: Point) => Math.hypot(port.x - world.x, port.y - world.y);
  const end = graphPortNearWorldPoint(world.x, world.y, opposite(side));
  // Seen from afar, the neighbour's port can be within reach before the pointer has gone anywhere.
  const isReached = end && batch[0] && far(end) < far(graphPortPoint(batch[0], side));
  const port = isReached ? end : graphPortNearWorldPoint(world.x, world.y);
  const node = port?.node ?? panelNodeAt(x, y) ?? nodeAtClientPoint(x, y)?.sceneNode;
  const fits = !!port && port.side !== side && canEndAnywhere(batch, port.node, side);
  return { port: port?.side, node, fits };
}

function refresh(): void {
  frame = 0;
  if (!drag) return;
  const { x, y } = drag.pointer;
  const landing = landingAt(drag, drag.pointer);
  markPanelInput(landing.fits ? landing.input : undefined);
  showPreview(drag, clientToWorld(x, y), landing);
  stage().container().style.cursor = landing.fits ? 'copy' : landing.node ? 'not-allowed' : 'crosshair';
}

function refreshSoon(): void {
  if (drag?.isMeant && !frame) frame = requestAnimationFrame(refresh);
}

function follow({ buttons, clientX, clientY }: PointerEvent): void {
  if (!drag) return;
  drag.pointer = { x: clientX, y: clientY };
  if (!drag.isMeant && isDragged(drag.pressed, drag.pointer)) showEdge(drag);
  // The button was let go where no event of it came from.
  if (buttons & 1) refreshSoon();
  else finishGraphDrag();
}

/** Only a drag connects. */
function release({ clientX, clientY }: PointerEvent): void {
  if (!drag) return;
  const { pressed, side, isMeant } = drag;
  const at = { x: clientX, y: clientY };
  const isDrawn = isDragged(pressed, at);
  finishGraphDrag(isDrawn ? at : undefined);
  if (isDrawn) suppressNextStageClick();
  else if (isMeant) say(MISSED[side].port, true);
}

/** Whether a point of the world lies on the port as it is drawn. */
function isOn(port: GraphPort, { x, y }: Point): boolean {
  const half = port.size / zoom() / 2;
  return Math.abs(port.x - x) <= PORT_SCREEN_W * half && Math.abs(port.y - y) <= PORT_SCREEN_H * half;
}

function giveUp(): void {
  finishGraphDrag();
}

function giveUpByKey(event: KeyboardEvent): void {
  if (event.key !== 'Escape') return;
  // It means this drag, and not the selection.
  event.preventDefault();
  finishGraphDrag();
}

function canEndAnywhere(batch: readonly CanvasNode[], end: CanvasNode, side: PortSide): boolean {
  return end !== batch[0] && batch.some((node) => canEnd(node, end, side));
}

function oneOfEachKind(batch: readonly CanvasNode[]): CanvasNode[] {
  const isLike = (one: CanvasNode, other: CanvasNode) =>
    one.vdType === other.vdType && one.vdToolKind === other.vdToolKind;
  return batch.filter((node) => batch.find((other) => isLike(node, other)) === node);
}

function opposite(side: PortSide): PortSide {
  return side === 'in' ? 'out' : 'in';
}
