import type { CanvasNode } from '../canvas-node';
import { isStoredPicture } from '../media/pictures';
import { getImageRuntime, indexedThumb } from '../media/runtimes';
import { mediaNodeSource } from '../media/sources';
import { canvasNodes, nodes } from '../node-list';
import { projectScope } from '../project-scope';
import { viewportGestureActive } from '../view/activity';
import { isLodBusy } from './queue';

/** The thumbnails that nearly every view of a canvas needs. */
const TIERS = [32, 256] as const;

/** From so many nodes on, only pictures in sight are prepared, and so many in one go. */
const LARGE_PROJECT_NODE_THRESHOLD = 80;
const LARGE_PROJECT_VISIBLE_WARM_LIMIT = 24;

const BUSY_RETRY = 500;
const PAUSE = 80;

/** The pictures that have been seen to since their project came onto the canvas. */
const warmed = new WeakMap<AbortSignal, Set<string>>();

let timer: number | undefined;

export function isLargeProject(): boolean {
  return nodes.length >= LARGE_PROJECT_NODE_THRESHOLD;
}

/**
 * Sees to it, once there is nothing else to be done, that the project's pictures have their small thumbnails on the
 * disk. A new call begins the delay anew.
 */
export function scheduleCoreThumbWarmup(delay = 1400): void {
  clearTimeout(timer);
  timer = window.setTimeout(() => void warmUp(projectScope()?.showing), delay);
}

/** Sees to the small thumbnails of a node's picture, once while the project is open. */
export async function warmThumbs(node: CanvasNode): Promise<void> {
  const showing = projectScope()?.showing;
  if (!showing || !isCold(showing, node)) return;
  const source = mediaNodeSource(node);
  warmed.set(showing, (warmed.get(showing) ?? new Set()).add(source));
  // A picture that cannot be read is missed where it is to be seen.
  await getImageRuntime()?.warmThumb(source, TIERS);
}

async function warmUp(showing: AbortSignal | undefined): Promise<void> {
  if (!showing) return;
  const isLarge = isLargeProject();
  const cold = canvasNodes().filter((node) => (!isLarge || node.visible()) && isCold(showing, node));
  const bySource = [...new Map(cold.map((node) => [mediaNodeSource(node), node])).values()];
  for (const node of isLarge ? bySource.slice(0, LARGE_PROJECT_VISIBLE_WARM_LIMIT) : bySource) {
    if (showing.aborted) return;
    if (viewportGestureActive() || isLodBusy()) {
      scheduleCoreThumbWarmup(BUSY_RETRY);
      return;
    }
    await warmThumbs(node);
    await new Promise((resolve) => setTimeout(resolve, PAUSE));
  }
}

function isCold(showing: AbortSignal, node: CanvasNode): boolean {
  const source = mediaNodeSource(node);
  if (!source || !isStoredPicture(source) || warmed.get(showing)?.has(source)) return false;
  return !TIERS.every((tier) => indexedThumb(source, tier));
}
