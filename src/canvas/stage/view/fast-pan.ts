import { scheduleSceneSync } from '../schedulers';
import { wrap } from '../stage';
import { markViewportGesture } from './activity';
import { commitFastZoom } from './fast-zoom';
import { commitView, type Point, previewView, shownView } from './view';

const PANNING = 'vd-middle-panning';
const SETTLE_DELAY = 120;

/**
 * The pointer's last place on the page while the view is panned; null at other times. Whole pixels: moved by parts of
 * one, what is drawn would lose its sharpness.
 */
let last: Point | null = null;

/** Takes hold of the canvas at a point of the page. */
export function beginFastPan(clientX: number, clientY: number): void {
  commitFastZoom();
  markViewportGesture(240);
  last = { x: Math.round(clientX), y: Math.round(clientY) };
  wrap().classList.add(PANNING);
}

/** Moves the canvas along with the pointer; it only moves what is drawn. */
export function updateFastPan(clientX: number, clientY: number): void {
  if (!last) return;
  markViewportGesture(240);
  const next = { x: Math.round(clientX), y: Math.round(clientY) };
  const { x, y, scale } = shownView();
  previewView({ x: x + next.x - last.x, y: y + next.y - last.y, scale });
  last = next;
}

/** Lets go of the canvas and draws it where it lies; nothing without a pan in progress. */
export function commitFastPan(): void {
  if (!last) return;
  last = null;
  wrap().classList.remove(PANNING);
  commitView(SETTLE_DELAY);
  scheduleSceneSync(0);
}
