import { type CanvasNode, nodeKind } from '../node-kinds';
import { nodes } from '../node-list';
import { layers, stage } from '../stage';
import { view } from '../view/view';

/**
 * The sizes that textures come in, by their longer side. Between two of them a zoom asks for nothing
 * new. The last is the size at which a new picture is put on the canvas.
 */
const SIZES = [64, 128, 256, 512, 1024, 1600] as const;
const SMALLEST = SIZES[0];
const LARGEST = 1600;

/** All textures together hold about so many pixels at most, of 4 bytes each. */
const PIXEL_BUDGET = 64_000_000;

export interface TexturePlan {
  node: CanvasNode;
  /** What the node needs to look sharp where it is now, on its longer side. */
  needed: number;
  /** What it shows. */
  held: number;
  inView: boolean;
  /** From the middle of the view, squared. */
  distance: number;
}

/** What every node with a stored picture needs and shows, the nearest to the middle of the view first. */
export function planTextures(): TexturePlan[] {
  const plans = nodes
    .filter(({ type, sceneNode }) => nodeKind(type)?.showTexture && sceneNode.getStage())
    .map(({ sceneNode }) => planTexture(sceneNode))
    .sort((one, other) => one.distance - other.distance);
  // Of hundreds of pictures on top of each other, each would get a whole screen's pixels.
  const seen = plans.filter(({ inView }) => inView);
  const limit = SIZES.findLast((size) => total(seen, ({ needed }) => Math.min(needed, size)) <= PIXEL_BUDGET);
  return plans.map((plan) => ({ ...plan, needed: Math.min(plan.needed, limit ?? SMALLEST) }));
}

/** The nodes that must make do with less to keep all textures within their budget, the farthest first. */
export function overBudget(plans: TexturePlan[]): TexturePlan[] {
  let excess = total(plans, ({ held }) => held) - PIXEL_BUDGET;
  return plans
    .toReversed()
    .filter(({ held, needed }) => held > needed)
    .filter(({ held, needed }) => {
      if (excess <= 0) return false;
      excess -= held ** 2 - needed ** 2;
      return true;
    });
}

function planTexture(node: CanvasNode): TexturePlan {
  const { x, y, scale } = view();
  const { width, height } = stage().size();
  const box = node.getClientRect({ relativeTo: layers().main, skipShadow: true, skipStroke: true });
  const halfWidth = (box.width * scale) / 2;
  const halfHeight = (box.height * scale) / 2;
  const fromCentreX = box.x * scale + x + halfWidth - width / 2;
  const fromCentreY = box.y * scale + y + halfHeight - height / 2;
  const inView = Math.abs(fromCentreX) <= width / 2 + halfWidth && Math.abs(fromCentreY) <= height / 2 + halfHeight;
  return {
    node,
    needed: inView ? sizeFor(2 * Math.max(halfWidth, halfHeight)) : SMALLEST,
    held: heldPixels(node),
    inView,
    distance: fromCentreX ** 2 + fromCentreY ** 2,
  };
}

function sizeFor(pixels: number): number {
  return SIZES.find((size) => size >= pixels) ?? LARGEST;
}

/** How many pixels a node's picture has on its longer side as it is shown. */
export function heldPixels({ vdLodQuality }: CanvasNode): number {
  if (vdLodQuality === 'placeholder') return 0;
  return vdLodQuality ?? LARGEST;
}

function total(plans: TexturePlan[], side: (plan: TexturePlan) => number): number {
  return plans.reduce((pixels, plan) => pixels + side(plan) ** 2, 0);
}
