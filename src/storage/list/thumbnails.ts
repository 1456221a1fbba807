import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { turnedMediaThumbDataURL } from '../../canvas/stage/media/previews';
import { mediaNodeSource, mediaTransformToken } from '../../canvas/stage/media/sources';
import type { NodeEntry } from '../../canvas/stage/node-list';
import { type ProjectScope, projectScope } from '../../canvas/stage/project-scope';
import { isLodBusy } from '../../canvas/stage/textures/queue';
import { quietView } from '../../canvas/stage/textures/quiet';

const AT_ONCE = 4;
const SIDE = 96;

/** How long the list of a project that has just been opened waits for the pictures on the canvas, at most. */
const PAUSE = 5000;
const LOOK_AGAIN = 240;

/**
 * The small pictures of the list as data URLs, by the looks that they show; empty for one of which none can be made. Nothing
 * here grows old: a source never changes what it shows, and a picture that is turned has another look.
 */
const thumbCache = new Map<string, string>();

/** The nodes whose small pictures are still to be made, by their looks, the first ones first. */
let waiting: [look: string, node: CanvasNode][] = [];
let underWay = new Set<string>();
let pausedUntil = 0;

/** The small picture of a node; undefined until it is there, and empty when there is none. */
export function listThumbFor({ sceneNode }: NodeEntry): string | undefined {
  return thumbCache.get(lookOf(sceneNode));
}

/** What a node shows, and how it is turned. */
function lookOf(node: CanvasNode): string {
  return `${mediaNodeSource(node)} ${mediaTransformToken(node)}`;
}

/** Forgets every small picture, for another project. */
export function thumbCacheReset(): void {
  thumbCache.clear();
  waiting = [];
  underWay = new Set();
}

/** Those that could not be made are tried again when they are next asked for. */
export function retryMissingThumbs(): void {
  for (const [look, thumb] of thumbCache) if (!thumb) thumbCache.delete(look);
}

/** Leaves the machine to the pictures on the canvas until they are there. */
export function pauseListThumbnailHydration(): void {
  pausedUntil = performance.now() + PAUSE;
}

/**
 * Makes the small pictures of these nodes, a few at a time, and calls `ready` after each. What was asked for
 * before and has not been begun is forgotten: those rows have been scrolled past.
 */
export function hydrateNodeListThumbs(entries: readonly NodeEntry[], ready: () => void): void {
  const missing = new Map(entries.map(({ sceneNode }) => [lookOf(sceneNode), sceneNode]));
  waiting = [...missing].filter(([look]) => !thumbCache.has(look) && !underWay.has(look));
  makeMore(ready);
}

function makeMore(ready: () => void): void {
  const scope = projectScope();
  if (!scope) return;
  for (const [look, node] of waiting.splice(0, AT_ONCE - underWay.size)) void make(scope, look, node, ready);
}

async function make(scope: ProjectScope, look: string, node: CanvasNode, ready: () => void): Promise<void> {
  // A copy of the project has the same names: opened meanwhile, it makes its pictures itself.
  const ownUnderWay = underWay;
  ownUnderWay.add(look);
  await canvasServed();
  const thumb = await turnedMediaThumbDataURL(node, SIDE).catch((failure) => {
    console.warn('[list] a picture cannot be shown', failure);
    return '';
  });
  ownUnderWay.delete(look);
  if (!scope.isOpen()) return;
  thumbCache.set(look, thumb);
  ready();
  makeMore(ready);
}

/** Waits for the pictures on the canvas after a large project has been opened, and for the end of every gesture. */
async function canvasServed(): Promise<void> {
  while (performance.now() < pausedUntil) {
    await new Promise((resolve) => setTimeout(resolve, LOOK_AGAIN));
    if (!isLodBusy()) pausedUntil = 0;
  }
  await quietView();
}
