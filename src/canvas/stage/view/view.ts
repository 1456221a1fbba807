import type { StageView } from '../../../contract/canvas-state';
import { clamp } from '../../../contract/numbers';
import { ZOOM_MAX, ZOOM_MIN } from '../constants';
import { redrawView } from '../scene/redrawing';
import { withoutDrawing } from '../scene/without-drawing';
import { mount, stage, wrap } from '../stage';
import { markViewportGesture } from './activity';
import { tellFollowers } from './moments';

export { followView, type ViewMoment } from './moments';

export interface Point {
  x: number;
  y: number;
}

/**
 * A moving view is drawn so seldom on the way, in milliseconds: in between, what is drawn is only moved. More seldom, so
 * much would have come into view each time that the movement would falter.
 */
const BETWEEN_DRAWINGS = 50;

/** What the user sees while a pan or a wheel zoom is ahead of the stage's own view. */
let preview: StageView | null = null;
/** From the first step of a pan or a wheel zoom to its end. */
let isGoingOn = false;
let drawnOnTheWayAt = Number.NEGATIVE_INFINITY;
let wayTimer: number | undefined;
/** When the timer should run, at the latest. */
let dueAt = 0;
let frameQueued = false;
let settleTimer: number | undefined;

/** The stage's own view: where the world's origin lies on it, in pixels, and the zoom. Hit tests and drawing go by it. */
export function view(): StageView {
  const shown = stage();
  return { x: shown.x(), y: shown.y(), scale: shown.scaleX() };
}

/** What the user sees: ahead of the stage's own view while a pan or a wheel zoom lasts. */
export function shownView(): StageView {
  return preview ?? view();
}

export function isSameView(one: StageView, other: StageView): boolean {
  return one.x === other.x && one.y === other.y && one.scale === other.scale;
}

/** Whether a pan or a wheel zoom is in progress that the stage has not taken yet. */
export function isPreview(): boolean {
  return preview !== null;
}

/** Whether a pan or a wheel zoom is in progress, whatever the stage has taken of it. */
export function isMoving(): boolean {
  return isGoingOn;
}

export function zoom(): number {
  return stage().scaleX();
}

/** Shows exactly this view, as far as it is one: it can come from a damaged file. Every pan and every zoom ends here. */
export function setView(next: StageView, settleIn = 160): void {
  isGoingOn = false;
  takeView(next, settleIn);
}

function takeView(next: StageView, settleIn = 160): void {
  clearTimeout(wayTimer);
  wayTimer = undefined;
  const [x = 0, y = 0] = [next.x, next.y].map((offset) => (Number.isFinite(offset) ? offset : 0));
  const scale = withinZoom(next.scale);
  const moved = transformTo({ x, y, scale });
  // The scene graph would draw everything anew.
  withoutDrawing(() => stage().setAttrs({ x, y, scaleX: scale, scaleY: scale }));
  redrawView(isGoingOn, moved);
  if (preview) {
    preview = null;
    mount().style.transform = '';
  }
  tellFollowers('preview', view());
  scheduleViewportSettle(settleIn);
}

/** Zooms; the world point under `centre` (on the stage, in pixels) stays where it is. */
export function setZoom(scale: number, centre = stageCentre()): void {
  markViewportGesture(220);
  setView(zoomedView(shownView(), scale, centre));
}

/**
 * Shows a view by moving what is drawn already. The stage takes it with `commitView`, or on the way, once it shows canvas
 * that has not been drawn.
 */
export function previewView(next: StageView): void {
  preview = next;
  isGoingOn = true;
  // The end of this gesture asks for it again; the pass of an earlier one would draw in the middle of it.
  clearTimeout(settleTimer);
  mount().style.transform = previewTransform();
  tellFollowers('preview', next);
  const now = performance.now();
  if (wayTimer === undefined && showsUndrawn()) {
    dueAt = Math.max(now, drawnOnTheWayAt + BETWEEN_DRAWINGS);
    wayTimer = window.setTimeout(drawOnTheWay, dueAt - now);
  } else if (wayTimer !== undefined && now > dueAt) {
    // Browsers keep timers waiting while the pointer moves.
    drawOnTheWay();
  }
}

/** Draws what has come into view before the user can see that it is missing, unless that was done a moment ago. */
export function drawUndrawn(): void {
  if (wayTimer !== undefined && performance.now() >= dueAt) drawOnTheWay();
}

function drawOnTheWay(): void {
  drawnOnTheWayAt = performance.now();
  if (preview) takeView(preview);
}

/** Whether the user sees canvas beyond the edges of what is drawn. */
function showsUndrawn(): boolean {
  const [drawn, shown] = [view(), shownView()];
  const grown = shown.scale / drawn.scale;
  const [left, top] = [shown.x - drawn.x * grown, shown.y - drawn.y * grown];
  const { width, height } = stage().size();
  // Less than a pixel nobody misses.
  return left >= 1 || top >= 1 || left + width * grown <= width - 1 || top + height * grown <= height - 1;
}

/** What brings something drawn for the stage's own view to where the user sees it now. */
export function previewTransform(): string {
  return transformTo(shownView());
}

function transformTo(shown: StageView): string {
  const drawn = view();
  const grown = shown.scale / drawn.scale;
  return `translate3d(${shown.x - drawn.x * grown}px, ${shown.y - drawn.y * grown}px, 0) scale(${grown})`;
}

/** Ends a pan or a wheel zoom: gives the stage the view that the user sees. Nothing without one. */
export function commitView(settleIn: number): void {
  if (isGoingOn) setView(shownView(), settleIn);
}

/** `from` with another zoom, within the limits; the world point under `centre` stays where it is. */
export function zoomedView(from: StageView, wanted: number, centre: Point): StageView {
  const scale = withinZoom(wanted);
  const grown = scale / from.scale;
  return { x: centre.x - (centre.x - from.x) * grown, y: centre.y - (centre.y - from.y) * grown, scale };
}

/** The nearest zoom that the canvas can show. */
export function withinZoom(scale: number): number {
  return Number.isFinite(scale) ? clamp(scale, ZOOM_MIN, ZOOM_MAX) : 1;
}

/** A point of the page, such as a pointer event's, as one of the stage as the user sees it, in pixels. */
export function stagePoint({ clientX, clientY }: { clientX: number; clientY: number }): Point {
  // The stage fills the canvas area, but is moved itself while a preview lasts.
  const { left, top } = wrap().getBoundingClientRect();
  return { x: clientX - left, y: clientY - top };
}

export function stageCentre(): Point {
  return { x: stage().width() / 2, y: stage().height() / 2 };
}

/** The world point that the user sees under a point of the page, such as a pointer event's. */
export function clientToWorld(clientX: number, clientY: number): Point {
  return worldPoint(stagePoint({ clientX, clientY }));
}

/** The world point in the middle of the visible canvas. */
export function centerWorld(): [x: number, y: number] {
  const { x, y } = worldPoint(stageCentre());
  return [x, y];
}

/** Asks for one update, in the next frame, of everything that moves along with nodes. */
export function rafSync(): void {
  if (frameQueued) return;
  frameQueued = true;
  requestAnimationFrame(() => {
    frameQueued = false;
    tellFollowers('frame', shownView());
  });
}

/** Announces the settled view after a delay; a new call begins the wait anew. */
export function scheduleViewportSettle(delay = 160): void {
  clearTimeout(settleTimer);
  settleTimer = window.setTimeout(() => tellFollowers('settled', shownView()), delay);
}

function worldPoint(point: Point): Point {
  const { x, y, scale } = shownView();
  return { x: (point.x - x) / scale, y: (point.y - y) / scale };
}
