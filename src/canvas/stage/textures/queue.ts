import { followersOf } from '../../../contract/followers';
import type { CanvasNode, LodQuality } from '../canvas-node';
import { PHOTOGRAPHS_AT_ONCE } from '../media/decoding/original-turns';
import { indexedThumb } from '../media/runtimes';
import { mediaNodeSource } from '../media/sources';
import { viewportGestureActive } from '../view/activity';
import { applyNodeQuality } from './applying';
import { showFailure } from './failures';
import { isThumb } from './qualities';
import { freeFrame, quietView } from './quiet';

export interface LodTask {
  node: CanvasNode;
  quality: LodQuality;
  /** From 0 to 10; the highest goes first. */
  priority: number;
  /** Among equals, the smallest goes first. */
  distance: number;
  /** It is only better than a grey card. */
  isMakeshift?: boolean;
}

/** What is under way together weighs at most so much. */
const CAPACITY = 64;
const WEIGHTS = {
  /** It came along with the project, and needs only be decoded. */
  inline: 1,
  /** A small file, read and decoded beside the page's own work. */
  stored: 4,
  /** It is still to be made from an original, which takes a processor for a moment. */
  original: 16,
};

/** The most urgent last. */
let waiting: LodTask[] = [];
const underWay = new Map<CanvasNode, LodTask>();
let weight = 0;
let hasLoaded = false;
const endFollowers = followersOf('the loaded pictures');

/** Lets a node show its picture in another quality when its turn comes. The highest priority, of 0 to 10, goes first. */
export function enqueueLod(node: CanvasNode, quality: LodQuality, priority: number): void {
  const others = waiting.filter((task) => task.node !== node);
  replaceLodQueue([...others, { node, quality, priority, distance: 0 }]);
}

/** These are the pictures to be loaded now. What has waited and is not among them is wanted no more. */
export function replaceLodQueue(tasks: readonly LodTask[]): void {
  // Also what is under way: should another picture be shown before it comes, it comes too late.
  waiting = tasks.toSorted((one, other) => one.priority - other.priority || other.distance - one.distance);
  pumpLodQueue();
}

/** `run` is called once nothing is left to be loaded, unless all of it has failed. */
export const followLodEnd = endFollowers.follow;

/** Whether pictures are being loaded or wait for it. */
export function isLodBusy(): boolean {
  return waiting.length > 0 || weight > 0;
}

function pumpLodQueue(): void {
  // Whatever is under way comes back here once the gesture has ended.
  if (viewportGestureActive() && weight > 0) return;
  for (let task = takeNext(); task; task = takeNext()) void carryOut(task);
}

async function carryOut(task: LodTask): Promise<void> {
  const own = weigh(task);
  weight += own;
  underWay.set(task.node, task);
  try {
    await quietView();
    await applyNodeQuality(task.node, task.quality);
    hasLoaded = true;
  } catch (failure) {
    console.error('[lod]', failure);
    showFailure(task.node, failure);
  }
  underWay.delete(task.node);
  await freeFrame();
  await quietView();
  weight -= own;
  pumpLodQueue();
  if (isLodBusy() || !hasLoaded) return;
  hasLoaded = false;
  endFollowers.tell();
}

/**
 * The most urgent one, once there is room for it: smaller ones that could go first would take its room again and again.
 * Only those that need an original let others pass while a few of them are under way.
 */
function takeNext(): LodTask | undefined {
  for (;;) {
    const needsOriginal = (task: LodTask) => weigh(task) === WEIGHTS.original;
    const isFull = [...underWay.values()].filter(needsOriginal).length >= PHOTOGRAPHS_AT_ONCE;
    const place = waiting.findLastIndex((task) => !underWay.has(task.node) && !(isFull && needsOriginal(task)));
    const task = waiting[place];
    if (!task || weight + weigh(task) > CAPACITY) return undefined;
    waiting.splice(place, 1);
    if (isWanted(task)) return task;
  }
}

function isWanted({ node, quality, isMakeshift }: LodTask): boolean {
  // The nodes of a project that has been left are no longer on the stage.
  if (!node.getStage() || node.vdLodQuality === quality) return false;
  return !isMakeshift || node.vdLodQuality === 'placeholder';
}

function weigh({ node, quality }: LodTask): number {
  const thumb = isThumb(quality) && indexedThumb(mediaNodeSource(node), quality);
  if (!thumb) return WEIGHTS.original;
  return thumb.dataURL ? WEIGHTS.inline : WEIGHTS.stored;
}
