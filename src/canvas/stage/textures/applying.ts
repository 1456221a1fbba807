import { followersOf } from '../../../contract/followers';
import type { CanvasNode, LodQuality } from '../canvas-node';
import type { Picture } from '../media/pictures';
import { letGoOfPicture } from '../media/unused-pictures';
import { nodeFromTarget, picturesOf } from '../node-kinds';
import { refreshParts } from '../scene/redrawing';
import { drawnBox, drawnParts } from '../scene/redrawing-nodes';
import { withoutDrawing } from '../scene/without-drawing';
import type { Box } from '../view/boxes';
import { hasTexture, isSized } from './qualities';
import { quietView } from './quiet';
import { readInQuality } from './reading';

/** From the first of several new pictures until the canvas is drawn, once for all of them. */
const DRAW_DELAY = 96;
/** While hundreds of them come, each draw is followed by a rest of so many times its length: the machine has more to do. */
const DRAW_REST = 4;

/** The last request for each node's picture: what an earlier one brings comes too late. */
const latest = new WeakMap<CanvasNode, symbol>();

const sizeFollowers = followersOf('the learned sizes');

/** The parts of the world where another picture is shown than is drawn. */
let stale: Box[] = [];
let isDrawing = false;

/** `run` is called when a node has learned from its picture how large it is. */
export const followLearnedSizes = sizeFollowers.follow;

/** Loads a node's picture in this quality and shows it, once no gesture is under way. */
export async function applyNodeQuality(node: CanvasNode, quality: LodQuality): Promise<void> {
  if (!hasTexture(node)) return;
  const request = Symbol();
  latest.set(node, request);
  const picture = await readInQuality(node, quality);
  await quietView();
  if (latest.get(node) === request && node.getStage()) showTexture(node, picture, quality);
}

/** Shows a picture that is there. Whatever was asked for before comes too late. */
export function showTexture(node: CanvasNode, picture: Picture, quality: CanvasNode['vdLodQuality']): void {
  // It can have been closed while it waited to be shown: what is there stays until the next one comes.
  if (picture instanceof ImageBitmap && !picture.width) return;
  latest.delete(node);
  const wasSized = isSized(node);
  const pictures = picturesOf(node);
  const before = pictures?.element?.(node);
  // The first picture settles how large the node is, and so where its lines end.
  const parts = () => (wasSized ? [drawnBox(nodeFromTarget(node) ?? node)] : drawnParts(new Set([node])));
  const place = parts();
  withoutDrawing(() => pictures?.showElement?.(node, picture));
  if (before !== picture) letGoOfPicture(before);
  node.vdLodQuality = quality;
  if (!wasSized && isSized(node)) sizeFollowers.tell();
  // Lines lead into view from nodes far outside.
  if (node.getStage() && (node.isVisible() || !wasSized)) scheduleLodDraw(...place, ...parts());
}

/** Draws in the next frame what has been shown so far, without waiting for more. */
export function drawTextures(): void {
  if (stale.length) refreshParts(stale);
  stale = [];
}

function scheduleLodDraw(...parts: Box[]): void {
  stale.push(...parts);
  if (!isDrawing) void drawWhileStale();
}

async function drawWhileStale(): Promise<void> {
  isDrawing = true;
  for (let delay = DRAW_DELAY; stale.length; ) {
    await new Promise((resolve) => setTimeout(resolve, delay));
    await quietView();
    const begun = performance.now();
    drawTextures();
    // What is drawn in the next frame is on the screen when the one after it begins.
    for (let frame = 0; frame < 2; frame += 1) await new Promise(requestAnimationFrame);
    delay = Math.max(DRAW_DELAY, DRAW_REST * (performance.now() - begun));
  }
  isDrawing = false;
}
