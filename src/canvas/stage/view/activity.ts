declare global {
  interface Window {
    /** Until then, on the clock of `performance.now()`, the user pans, zooms or drags: work that can wait waits. */
    __vdCanvasBusyUntil?: number;
  }
  interface WindowEventMap {
    'vd-canvas-activity': CustomEvent<{ active: boolean }>;
  }
}

/** After a mark has run out, before the canvas counts as quiet. */
const QUIET_AFTER = 24;

let viewportGestureUntil = 0;
let isActive = false;
let timer: number | undefined;

/** The user pans, zooms or drags, and will for about so many milliseconds. */
export function markViewportGesture(duration = 180): void {
  viewportGestureUntil = Math.max(viewportGestureUntil, performance.now() + duration);
  window.__vdCanvasBusyUntil = viewportGestureUntil;
  announceActivity(true);
  clearTimeout(timer);
  timer = window.setTimeout(() => announceActivity(false), duration + QUIET_AFTER);
}

/** Whether the user is busy with the view right now: nothing is loaded, decoded or swapped meanwhile. */
export function viewportGestureActive(): boolean {
  return performance.now() < viewportGestureUntil;
}

function announceActivity(active: boolean): void {
  if (active === isActive) return;
  isActive = active;
  window.dispatchEvent(new CustomEvent('vd-canvas-activity', { detail: { active } }));
}
