import { THUMB_TIERS, type ThumbTier } from '../../../contract/canvas-state';
import type { CanvasNode } from '../canvas-node';
import { inSizes } from '../media/decoding/resizing';
import { type Picture, pictureSize } from '../media/pictures';
import { heldDisplayImage, indexedThumb } from '../media/runtimes';
import { mediaNodeSource } from '../media/sources';
import { picturesOf } from '../node-kinds';
import { viewportGestureActive } from '../view/activity';
import { drawTextures, showTexture } from './applying';
import type { TexturePlan } from './plan-types';
import {
  fullSide,
  isThumb,
  LARGEST_THUMB,
  learnsSize,
  longestSide,
  pixelsOfQuality,
  SMALLEST_THUMB,
} from './qualities';
import { type LodTask, replaceLodQueue } from './queue';
import { freeFrame, quietView } from './quiet';
import { planTextures } from './texture-plan';

const AFTER_GESTURE = 140;

/** Below the priority of all that is in view. */
const AFTER_THUMBS = 8;

/** Pictures that are in memory are shown for so many milliseconds at a time; a frame comes in between. */
const SLICE = 6;
/** The first frame of a project that comes back may take longer, but must not be full of grey cards. */
const FIRST_SLICE = 50;

let timer: number | undefined;
let isPending = false;
/** Tells the newest pass from earlier ones that have not ended yet. */
let pass = 0;

/**
 * Plans anew which picture each node should show, after a delay; a new call begins the delay anew. Without a delay it
 * is done before the page is drawn again.
 */
export function scheduleLodRefresh(delay = 0): void {
  clearTimeout(timer);
  if (delay > 0) {
    timer = window.setTimeout(applyLodToScene, delay);
  } else if (!isPending) {
    isPending = true;
    queueMicrotask(() => {
      isPending = false;
      applyLodToScene();
    });
  }
}

/** Shows what is in memory, and has the rest loaded. */
function applyLodToScene(): void {
  if (viewportGestureActive()) {
    scheduleLodRefresh(AFTER_GESTURE);
    return;
  }
  const plans = planTextures().sort((one, other) => other.priority - one.priority || one.distance - other.distance);
  const steps = plans.map(nextSteps);
  const isGrey = plans.some(({ node }) => node.vdLodQuality === 'placeholder');
  void showInSlices(
    steps.flatMap(({ show }) => show ?? []),
    isGrey ? FIRST_SLICE : SLICE,
  );
  replaceLodQueue(steps.flatMap(({ load }) => load ?? []));
}

interface Steps {
  /** Shows a picture that is in memory. */
  show?(): void;
  load?: LodTask[];
}

function nextSteps(plan: TexturePlan): Steps {
  const { node, quality } = plan;
  if (!isThumb(quality)) return sharpSteps(plan);
  const held = heldFor(node, quality);
  if (held) return { show: () => showTexture(node, held, quality) };

  const shown = picturesOf(node)?.element?.(node);
  if (node.vdLodQuality === 'placeholder' || !shown) return firstSteps(plan);
  // What is shown is larger than asked for: no file is read to make it smaller, unless that would take longer.
  if (pixelsOfQuality(node.vdLodQuality) > LARGEST_THUMB) return { load: [plan] };
  if (pixelsOfQuality(node.vdLodQuality) > quality)
    return { show: () => showTexture(node, smallerCopy(shown, quality), quality) };
  if (longestSide(shown) < Math.min(quality, fullSide(shown))) return { load: [plan] };
  // It is as sharp as that already.
  return { show: () => showTexture(node, shown, quality) };
}

/** An original takes a moment. The largest thumbnail comes first, and so do those of all others in view. */
function sharpSteps(plan: TexturePlan): Steps {
  const { node, quality } = plan;
  const shown = picturesOf(node)?.element?.(node);
  if (
    shown &&
    pixelsOfQuality(node.vdLodQuality) >= LARGEST_THUMB &&
    longestSide(shown) >= Math.min(quality, fullSide(shown))
  ) {
    return { show: () => showTexture(node, shown, quality) };
  }
  const sharp = { ...plan, priority: AFTER_THUMBS };
  if (pixelsOfQuality(node.vdLodQuality) >= LARGEST_THUMB) return { load: [sharp] };
  const { show, load = [] } = nextSteps({ ...plan, quality: LARGEST_THUMB });
  return { show, load: [...load, sharp] };
}

/** Instead of a grey card, any picture is welcome until the right one is there. */
function firstSteps(plan: TexturePlan): Steps {
  const { node, quality } = plan;
  for (const tier of [...THUMB_TIERS.filter((tier) => tier > quality), ...THUMB_TIERS.toReversed()]) {
    const held = heldFor(node, tier);
    if (held) return { show: () => showTexture(node, held, tier), load: [plan] };
  }
  if (quality === SMALLEST_THUMB || !indexedThumb(mediaNodeSource(node), SMALLEST_THUMB)) return { load: [plan] };
  return { load: [{ ...plan, quality: SMALLEST_THUMB, priority: plan.priority + 0.5, isMakeshift: true }, plan] };
}

/** The node's picture, if it is in memory with all that it is to tell. */
function heldFor(node: CanvasNode, tier: ThumbTier): Picture | undefined {
  const held = heldDisplayImage(mediaNodeSource(node), tier);
  return held && (held._vdNaturalWidth || !learnsSize(node, tier)) ? held : undefined;
}

/** Begins at once, before the page is drawn again. */
async function showInSlices(shows: (() => void)[], first: number): Promise<void> {
  const current = ++pass;
  let end = performance.now() + first;
  for (const show of shows) {
    if (performance.now() > end) {
      drawTextures();
      await freeFrame();
      await quietView();
      end = performance.now() + SLICE;
    }
    // A newer pass has found all that is still to be shown.
    if (current !== pass) return;
    show();
  }
  drawTextures();
}

/** A picture made from one that is shown already: no file is read. */
export function smallerCopy(picture: Picture, edge: number): Picture {
  const [copy = picture] = inSizes({ drawable: picture, full: pictureSize(picture) }, [edge]);
  const { _vdNaturalWidth, _vdNaturalHeight, _vdSrc } = picture;
  return Object.assign(copy, { _vdNaturalWidth, _vdNaturalHeight, _vdSrc });
}
