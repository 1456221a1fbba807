import type Konva from 'konva';
import { followersOf } from '../../../contract/followers';
import { isEditableActiveElement } from '../../../shell/keys/focus';
import type { CanvasNode } from '../canvas-node';
import { DRAG_THRESHOLD } from '../constants';
import { nodeFromTarget } from '../node-kinds';
import { ensureStageSize, layers, mount, stage, wrap } from '../stage';
import { clientToWorld, type Point } from '../view/view';

/** Who is asked first about a press on the stage. */
const CLAIM_ORDER = ['cut', 'pan', 'connect', 'control', 'drag', 'edge', 'marquee'] as const;

type ClaimOrder = (typeof CLAIM_ORDER)[number];

/** A mouse button going down on the stage. */
interface Press {
  event: MouseEvent;
  /** The world point under the pointer. */
  world: Point;
  /** The node under the pointer; null on the empty canvas. */
  node: CanvasNode | null;
  /** The very thing that was hit: a shape, or the stage itself. */
  target: Konva.Node;
}

/** Answers true when it takes the press; nobody after it is asked then. */
type Claimer = (press: Press) => boolean;

/** Which gestures are in progress. */
interface Gestures {
  spaceDown: boolean;
  panning: boolean;
  middlePanActive: boolean;
  marquee: boolean;
  graphDrag: boolean;
  pointerDrag: boolean;
  connectionCut: boolean;
}

interface Gesture {
  /** What is to be told of it, for tools that ask. */
  state?(): Partial<Gestures>;
  /** Ends the gesture where it stands, without what a release would do; harmless when none is going on. */
  cancel(): void;
}

/** A click or a tap on the stage. */
interface Click<Event = MouseEvent | TouchEvent> {
  event: Event;
  /** The node that was hit; null beside the nodes. */
  node: CanvasNode | null;
  /** The very thing that was hit: a shape, or the stage itself. */
  target: Konva.Node;
}

const claimers = new Map<ClaimOrder, Claimer[]>();
const cancelling = followersOf('the end of all gestures');
const gestures: Gesture[] = [];
const clicks = followersOf<[Click]>('the clicks on the stage');
const rightClicks = followersOf<[Click<MouseEvent>]>('the right clicks on the stage');

/** Whether the press in progress, or the last one, has done its work: the click that it ends with means nothing more. */
let pressIsSpent = false;

/** Whether the press in progress, or the last one, is a pen's or a finger's. Its mouse events come late, or not at all. */
let pressIsTouch = false;

/** Whether the user holds a button of the mouse, or has a pen or a finger on the page. */
let isHolding = false;

export function claimPress(order: ClaimOrder, claimer: Claimer): void {
  claimers.set(order, [...(claimers.get(order) ?? []), claimer]);
}

/** `run` is told of every click and tap on the stage that is not the end of a drag, a pan or another gesture. */
export const followClicks = clicks.follow;

/** `run` is told of every right click on the stage. With Alt they belong to a gesture. */
export const followRightClicks = rightClicks.follow;

/**
 * Whoever makes more of a press than a click says so before the button goes up, or as it does. It holds for this
 * press alone, whether or not a click follows.
 */
export function suppressNextStageClick(): void {
  pressIsSpent = true;
}

/** Whether the pointer has moved far enough since a press to make a drag of it, both as points of the page. */
export function isDragged(pressed: Point, pointer: Point): boolean {
  return Math.max(Math.abs(pointer.x - pressed.x), Math.abs(pointer.y - pressed.y)) >= DRAG_THRESHOLD;
}

/** Every kind of gesture registers once how it is cancelled when the window loses the user's attention. */
export function registerGesture(gesture: Gesture): void {
  gestures.push(gesture);
  cancelling.follow(() => gesture.cancel());
}

export function gesturesInProgress(): Gestures {
  const none = {
    spaceDown: false,
    panning: false,
    middlePanActive: false,
    marquee: false,
    graphDrag: false,
    pointerDrag: false,
    connectionCut: false,
  };
  return Object.assign(none, ...gestures.map((gesture) => gesture.state?.()));
}

/** Whether the user drags or draws something now, or may be about to. */
export function handIsDown(): boolean {
  return isHolding;
}

/** Ends every gesture in progress; one that fails to end keeps no other from it. */
export function resetCanvasInputState(): void {
  cancelling.tell();
  stage().container().style.cursor = '';
  layers().main.batchDraw();
  layers().marquee.batchDraw();
}

/**
 * Asks the claimers about every press on the stage, passes its clicks on, and ends gestures that the user can no longer
 * end. What lies over the stage keeps its own presses and clicks.
 */
export function bindInput(): void {
  // Before anybody can take the press over.
  addEventListener('pointerdown', beginPress, { capture: true });
  // A release outside of the window can be missed: the next move tells of it.
  for (const type of ['pointerdown', 'pointermove', 'pointerup', 'pointercancel'] as const) {
    addEventListener(type, ({ buttons }) => (isHolding = buttons > 0), { capture: true });
  }
  stage().on('mousedown', (press) => {
    if (!pressIsTouch) offerPress(press);
  });
  stage().on('pointerdown', (press) => {
    if (pressIsTouch && press.evt.isPrimary) offerPress(press);
  });
  stage().on('click tap', ({ evt, target }: Konva.KonvaEventObject<MouseEvent | TouchEvent>) => {
    const isPrimary = !('button' in evt && evt.button > 0);
    if (!isPrimary || pressIsSpent) return;
    clicks.tell({ event: evt, node: nodeFromTarget(target), target });
  });
  // A finger that moves on, or comes with another one, is no tap.
  stage().on('touchstart touchmove', ({ type, evt }: Konva.KonvaEventObject<TouchEvent>) => {
    if (type === 'touchmove' || evt.touches.length > 1) suppressNextStageClick();
  });
  stage().on('contextmenu', ({ evt, target }: Konva.KonvaEventObject<MouseEvent>) => {
    if (!pressIsSpent && !evt.altKey) rightClicks.tell({ event: evt, node: nodeFromTarget(target), target });
  });
  mount().addEventListener('contextmenu', (event) => event.preventDefault());
  addEventListener('blur', resetCanvasInputState);
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) resetCanvasInputState();
  });
}

function offerPress({ evt, target }: Konva.KonvaEventObject<MouseEvent>): void {
  ensureStageSize();
  const press: Press = {
    event: evt,
    world: clientToWorld(evt.clientX, evt.clientY),
    node: nodeFromTarget(target),
    target,
  };
  for (const order of CLAIM_ORDER) {
    if (claimers.get(order)?.some((claimer) => claimer(press))) return;
  }
}

function beginPress({ target, pointerType }: PointerEvent): void {
  pressIsSpent = false;
  pressIsTouch = ['pen', 'touch'].includes(pointerType);
  if (!(target instanceof Node && wrap().contains(target))) return;
  const focused = document.activeElement;
  // A press that is taken over leaves the focus where it is. The keys would go on being typed, or move a slider.
  const isTaken = isEditableActiveElement() || mount().contains(target);
  if (isTaken && focused instanceof HTMLElement && !focused.contains(target)) focused.blur();
}
