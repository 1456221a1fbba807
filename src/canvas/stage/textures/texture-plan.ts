import { THUMB_TIERS, type ThumbTier } from '../../../contract/canvas-state';
import type { CanvasNode } from '../canvas-node';
import type { Size } from '../media/pictures';
import { indexedThumb } from '../media/runtimes';
import { mediaNodeSource } from '../media/sources';
import { nodeFromTarget } from '../node-kinds';
import { nodes } from '../node-list';
import { isCulled } from '../scene/scene-runtime';
import { selection } from '../selection';
import { screenRatio } from '../stage';
import { type Box, fastVisualNodeRect, grownBox, rectIntersects, stageBox, visualNodeRect } from '../view/boxes';
import { view } from '../view/view';
import { type CardPicture, cardPictures, overhang } from './card-pictures';
import type { NearPlan, TexturePlan } from './plan-types';
import { hasTexture, LARGEST_THUMB, SMALLEST_THUMB, tierFor } from './qualities';
import { sharpen } from './sharpening';

/** All pictures in and around the view together hold about so much at most, at 4 bytes a pixel. */
const BYTE_BUDGET = 256 * 1024 * 1024;

/** Pictures that lie so many pixels outside the view are made ready to be panned to, but no sharper than this. */
const AROUND = 500;
const AROUND_VIEW: ThumbTier = 256;

/** From this zoom on, a picture of at least so many pixels stays as it is: a user zooms out only to look closer again. */
export const KEPT_ZOOM = 0.55;
const KEPT_PIXELS = 512;

/** How many selected nodes are as sharp as can be, ready to be worked on. More are selected to be moved. */
const SHARP_SELECTED = 8;

/** The nodes that should show their picture in another quality than they do now. */
export function planTextures(): TexturePlan[] {
  const chosen = selection();
  const selected = new Set(chosen.length > SHARP_SELECTED ? [] : chosen);
  const inView = stageBox();
  const around = grownBox(inView, AROUND);
  const near: NearPlan[] = [];
  const far: TexturePlan[] = [];
  const plan = (card: CanvasNode, picture?: CardPicture) => {
    const node = picture ?? card;
    // Most nodes of a large canvas are far away and as they should be.
    if (!hasTexture(node) || (isCulled(card) && node.vdLodQuality === SMALLEST_THUMB)) return;
    const box = onScreen(picture ? visualNodeRect(picture) : fastVisualNodeRect(card));
    const distance = (box.x + (box.width - inView.width) / 2) ** 2 + (box.y + (box.height - inView.height) / 2) ** 2;
    const isSelected = selected.has(card);
    if (isSelected || rectIntersects(box, around)) {
      const times = picture ? overhang(picture) : 1;
      const whole = { width: box.width * times, height: box.height * times };
      near.push({ node, distance, ...seenAs(node, whole, isSelected, rectIntersects(box, inView)) });
    } else if (isEasilySmall(node)) {
      far.push({ node, distance, quality: SMALLEST_THUMB, priority: 0 });
    }
  };
  for (const { sceneNode: card } of nodes) {
    plan(card);
    for (const picture of cardPictures(card)) plan(card, picture);
  }
  const left = saveMemory(near);
  sharpen(near, left);
  return [...near, ...far].filter(({ node, quality }) => node.vdLodQuality !== quality);
}

/** What a node should show whose picture takes so many pixels of the stage. */
function seenAs(
  node: CanvasNode,
  { width, height }: Size,
  isSelected: boolean,
  isInView: boolean,
): Omit<NearPlan, 'node' | 'distance'> {
  const longer = Math.max(width, height);
  const pixels = longer * screenRatio();
  const needed = isInView ? tierFor(pixels) : lower(tierFor(pixels), AROUND_VIEW);
  return {
    quality: isSelected ? LARGEST_THUMB : keptQuality(node, needed),
    priority: isSelected ? 10 : isInView ? 9 : 4,
    isInView,
    pixels,
    slimness: Math.min(width, height) / longer,
  };
}

/**
 * Out of sight, a picture gives its memory back. One that shows nothing yet gets the little that came along with the
 * project, so that no pan finds a grey card, but no file is read for it.
 */
function isEasilySmall(node: CanvasNode): boolean {
  return node.vdLodQuality !== 'placeholder' || !!indexedThumb(mediaNodeSource(node), SMALLEST_THUMB)?.dataURL;
}

function lower<Tier extends number>(one: Tier, other: Tier): Tier {
  return one < other ? one : other;
}

function keptQuality({ vdLodQuality: shown }: CanvasNode, needed: ThumbTier): ThumbTier {
  const before = THUMB_TIERS.findLast((tier) => typeof shown === 'number' && tier <= shown) ?? SMALLEST_THUMB;
  return before >= KEPT_PIXELS && before > needed && view().scale >= KEPT_ZOOM ? before : needed;
}

/**
 * A screen has room for few pictures that fill much of it, so this is for piles: the undermost of hundreds of them
 * are made less sharp, those outside the view first, until the rest can be as it should. Answers how many bytes are left.
 */
function saveMemory(plans: NearPlan[]): number {
  const bytes = ({ slimness }: NearPlan, quality: number) => 4 * quality ** 2 * slimness;
  let excess = plans.reduce((sum, plan) => sum + bytes(plan, plan.quality), -BYTE_BUDGET);
  if (excess <= 0) return -excess;
  const leastSeenFirst = plans.toSorted(
    (one, other) => one.priority - other.priority || placeInPile(one) - placeInPile(other),
  );
  for (const limit of [AROUND_VIEW, SMALLEST_THUMB]) {
    for (const plan of leastSeenFirst) {
      if (excess <= 0) return 0;
      const quality = lower(plan.quality, limit);
      excess -= bytes(plan, plan.quality) - bytes(plan, quality);
      plan.quality = quality;
    }
  }
  return 0;
}

function placeInPile({ node }: TexturePlan): number {
  return (nodeFromTarget(node) ?? node).zIndex();
}

function onScreen({ x, y, width, height }: Box): Box {
  const shown = view();
  const { scale } = shown;
  return { x: x * scale + shown.x, y: y * scale + shown.y, width: width * scale, height: height * scale };
}
