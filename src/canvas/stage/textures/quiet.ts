import { viewportGestureActive } from '../view/activity';

/** Waits until the user neither pans nor zooms nor drags. */
export async function quietView(): Promise<void> {
  while (viewportGestureActive()) {
    const busyFor = (window.__vdCanvasBusyUntil ?? 0) - performance.now();
    await new Promise((resolve) => setTimeout(resolve, Math.max(0, busyFor)));
  }
}

/** Lets frames and the user's input come in between; a page that is never idle gets this much time. */
export function freeFrame(): Promise<unknown> {
  return new Promise((resolve) => requestIdleCallback(resolve, { timeout: 72 }));
}
