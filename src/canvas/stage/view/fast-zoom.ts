import { scheduleSceneSync } from '../schedulers';
import { markViewportGesture } from './activity';
import { moveGridAlong } from './grid';
import { commitView, drawUndrawn, previewView, shownView, stageCentre, zoomedView } from './view';

/** After the last step of the wheel, before the canvas is drawn anew. */
const COMMIT_DELAY = 180;
const SETTLE_DELAY = 260;

let commitTimer: number | undefined;

/** One step of a wheel zoom around a point of the stage: it only moves what is drawn, until the steps have ended. */
export function queueZoom(factor: number, centre = stageCentre()): void {
  markViewportGesture(220);
  const from = shownView();
  previewView(zoomedView(from, from.scale * factor, centre));
  moveGridAlong();
  // One step shows much at once. A pan shows a few pixels at a time, which can wait.
  drawUndrawn();
  clearTimeout(commitTimer);
  commitTimer = window.setTimeout(commitFastZoom, COMMIT_DELAY);
}

/** Draws the canvas for the zoom that the user sees; nothing without one in progress. */
export function commitFastZoom(): void {
  if (commitTimer === undefined) return;
  clearTimeout(commitTimer);
  commitTimer = undefined;
  commitView(SETTLE_DELAY);
  // What has come into view is to be there at once, not only when the view has settled.
  scheduleSceneSync(0);
}
