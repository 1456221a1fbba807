import './strokes.css';
import type Konva from 'konva';
import { isLegible } from '../../canvas/cards/paint-pieces';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { DRAG_THRESHOLD } from '../../canvas/stage/constants';
import { claimPress, registerGesture, suppressNextStageClick } from '../../canvas/stage/input/input';
import { nodeFromTarget } from '../../canvas/stage/node-kinds';
import { projectScope } from '../../canvas/stage/project-scope';
import { redrawParts } from '../../canvas/stage/scene/redrawing';
import { redrawNodes } from '../../canvas/stage/scene/redrawing-nodes';
import { stage, wrap } from '../../canvas/stage/stage';
import { cardPictures, pictureTransform } from '../../canvas/stage/textures/card-pictures';
import { type Box, contains, grownBox } from '../../canvas/stage/view/boxes';
import { clientToWorld, type Point } from '../../canvas/stage/view/view';
import { clamp } from '../../contract/numbers';
import { registerCommand } from '../../shell/keys/commands';
import { isToolNode, type ToolNode } from '../tool-node';
import { sourceOf } from '../tool-source';
import { type Drawing, toolOf } from '../tools';
import { changeDrawing } from './drawing';
import { type DrawOp, drawnShape } from './shapes';

/** What the hand is drawing now. */
interface Stroke {
  card: ToolNode;
  type: DrawOp['type'];
  /** In the card's units. A line has all its points, anything else its beginning and its end. */
  path: Point[];
  hasMoved: boolean;
  /** The node of the picture that the card showed as it began, and what leads from the card to that. */
  on: string | undefined;
  toPicture: Konva.Transform;
}

/** Points of a line that are nearer to each other, in the card's units, are not told apart. */
const NEAREST = 0.75;

/** What the widest line needs around it, in the card's units. */
const AROUND = 14;

let stroke: Stroke | null = null;
let following: AbortController | null = null;

/** Ends the press that is followed, as the button does when it goes up. */
let letGo = () => {};

/** The shape that is being drawn on a card. */
export function strokeOn(card: ToolNode): DrawOp[] {
  return stroke?.card === card && stroke.hasMoved ? [drawnShape(stroke.type, stroke.path, stroke.toPicture)] : [];
}

/** The pointer draws on the pictures of tools that are drawn on, and looks around in those that are looked at from within. */
export function startStrokes(): void {
  claimPress('control', ({ event, node, world }) => {
    // With a key held, the card itself is chosen or copied.
    const isPlain = event.button === 0 && !event.ctrlKey && !event.metaKey && !event.altKey;
    if (!isPlain || !isOnPicture(node, world)) return false;
    const [tool, at] = [toolOf(node), within(node, world)];
    if (tool?.drawing) return beginStroke(node, tool.drawing, event, at);
    const move = tool?.pressPicture?.(node, at);
    if (!move) return false;
    followPointer(event, (to) => move(within(node, to)));
    return true;
  });
  // Whatever needs the canvas to itself, what was drawn until then stays.
  registerGesture({ cancel: () => letGo() });
  // In the middle of a stroke, it is the stroke that is taken back, and nothing that was done before.
  registerCommand({ id: 'drop-stroke', label: '撤销', keys: ['Ctrl+Z'], when: () => !!stroke, run: cancelStroke });
  stage().on('mousemove', ({ evt, target }) => {
    const node = nodeFromTarget(target);
    const canDraw = isOnPicture(node, clientToWorld(evt.clientX, evt.clientY)) && !!toolOf(node)?.drawing;
    wrap().classList.toggle('over-drawing', canDraw);
  });
}

/** Whether a point of the world lies on the picture of a tool's card that is large enough to be used. */
function isOnPicture(node: CanvasNode | null, world: Point): node is ToolNode {
  const place = isToolNode(node) && node.vdPreviewHeight > 0 && cardPictures(node)[0]?.place;
  return !!place && contains(place, within(node, world)) && isLegible(node.getAbsoluteScale().x);
}

function beginStroke(card: ToolNode, drawing: Drawing, press: MouseEvent, at: Point): boolean {
  const [seen, toPicture] = [seenPicture(card), ontoPicture(card)];
  if (!seen || !toPicture) return false;
  const type = drawing.pens.find((pen) => pen === card.vdInlineTool) ?? drawing.pens[0] ?? 'pen';
  const on = sourceOf(card)?.vdId;
  const showing = projectScope()?.showing;
  const begun: Stroke = { card, type, path: [inside(seen, at)], hasMoved: false, on, toPicture };
  stroke = begun;
  const move = (world: Point) => {
    begun.hasMoved = true;
    extend(begun, inside(seen, within(card, world)));
  };
  followPointer(press, move, () => {
    stroke = null;
    if (!begun.hasMoved || !card.getStage() || showing !== projectScope()?.showing) return;
    changeDrawing(card, drawing, (ops) => [...ops, drawnShape(begun.type, begun.path, toPicture)], on);
  });
  return true;
}

function extend({ card, type, path }: Stroke, to: Point): void {
  const last = path.at(-1) ?? to;
  const isLine = type === 'pen' || type === 'lasso';
  if (isLine && Math.hypot(to.x - last.x, to.y - last.y) < NEAREST) return;
  if (isLine) path.push(to);
  else path[1] = to;
  // Of a long line, only what is new is drawn; an area is filled anew.
  if (type === 'pen') redrawParts([inWorld(card, around([last, to]))]);
  else redrawNodes([card]);
}

/** Follows a press to its end, wherever the pointer goes. It remains a click unless that has moved. */
function followPointer(press: MouseEvent, move: (world: Point) => void, end?: () => void): void {
  following?.abort();
  const here = new AbortController();
  following = here;
  const { signal } = here;
  let hasMoved = false;
  press.preventDefault();
  const moved = (event: PointerEvent) => {
    hasMoved ||= Math.hypot(event.clientX - press.clientX, event.clientY - press.clientY) >= DRAG_THRESHOLD;
    if (!hasMoved) return;
    suppressNextStageClick();
    const steps = event.getCoalescedEvents();
    for (const { clientX, clientY } of steps.length ? steps : [event]) move(clientToWorld(clientX, clientY));
  };
  const ended = () => {
    if (signal.aborted) return;
    here.abort();
    end?.();
  };
  letGo = ended;
  addEventListener('pointermove', moved, { capture: true, signal });
  addEventListener('pointerup', ended, { capture: true, signal });
  addEventListener('pointercancel', ended, { capture: true, signal });
}

function cancelStroke(): void {
  following?.abort();
  const { card } = stroke ?? {};
  stroke = null;
  if (card?.getStage()) redrawNodes([card]);
}

/** Leads from a card to the parts of the picture that it shows; undefined while that is not there. */
function ontoPicture(card: ToolNode) {
  const [picture] = cardPictures(card);
  return picture && pictureTransform(picture)?.copy().invert();
}

/** Where the picture is seen on its card. */
function seenPicture(card: ToolNode): Box | undefined {
  const [picture] = cardPictures(card);
  const transform = picture && pictureTransform(picture);
  if (!transform) return undefined;
  const corners = [0, 1].flatMap((x) => [0, 1].map((y) => transform.point({ x, y })));
  return around(corners, 0);
}

function inside({ x, y, width, height }: Box, at: Point): Point {
  return { x: clamp(at.x, x, x + width), y: clamp(at.y, y, y + height) };
}

function around(points: readonly Point[], margin = AROUND): Box {
  const [x, y] = [Math.min(...points.map((point) => point.x)), Math.min(...points.map((point) => point.y))];
  const width = Math.max(...points.map((point) => point.x)) - x;
  const height = Math.max(...points.map((point) => point.y)) - y;
  return grownBox({ x, y, width, height }, margin);
}

function inWorld(card: ToolNode, { x, y, width, height }: Box): Box {
  const transform = card.getTransform();
  const corners = [x, x + width].flatMap((across) =>
    [y, y + height].map((down) => transform.point({ x: across, y: down })),
  );
  return around(corners, 0);
}

/** A point of the world in the card's own units. */
function within(card: CanvasNode, point: Point): Point {
  return card.getTransform().copy().invert().point(point);
}
