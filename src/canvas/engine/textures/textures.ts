import Konva from 'konva';
import { followMutations } from '../after-mutation';
import { type CanvasNode, nodeKind } from '../node-kinds';
import { followView } from '../view/view';
import { heldPixels, overBudget, planTextures, type TexturePlan } from './texture-plan';

/** Decoding an original of 24 megapixels takes 100 MB for a moment, so few are decoded at once. */
const LOADS_AT_ONCE = 2;

let timer: number | undefined;
let loaders = 0;

/** The textures still to be loaded, the most urgent first; each refresh makes a new list. */
let queue: TexturePlan[] = [];

const loading = new Set<CanvasNode>();

/**
 * Gives every node in view a texture of about the pixels that it has on the screen, a few at a time,
 * and takes memory back from nodes that need it no longer. A new call begins the delay anew.
 */
export function refreshTextures(delay = 0): void {
  clearTimeout(timer);
  timer = window.setTimeout(() => {
    const plans = planTextures();
    for (const { node, needed } of overBudget(plans)) {
      nodeKind(node.vdType)?.shrinkTexture?.(node, needed);
      node.vdLodQuality = needed;
    }
    queue = plans.filter(({ node, needed, held, inView }) => inView && needed > held && !loading.has(node));
    while (loaders < LOADS_AT_ONCE && queue.length) void loadAll();
  }, delay);
}

/**
 * Prepares one drawing of a node outside the canvas, with about `pixels` on the longer side of its picture. The answer
 * runs that drawing; what the canvas shows stays as it is.
 */
export async function prepareDrawing(node: CanvasNode, pixels: number): Promise<(draw: () => void) => void> {
  if (pixels <= heldPixels(node)) return (draw) => draw();
  const show = await nodeKind(node.vdType)?.lendTexture?.(node, pixels);
  return (draw) => {
    // The canvas would draw itself anew, with nothing new to show.
    Konva.autoDrawEnabled = false;
    const giveBack = show?.();
    try {
      draw();
    } finally {
      giveBack?.();
      Konva.autoDrawEnabled = true;
    }
  };
}

export function startTextures(): void {
  followView('settled', () => refreshTextures(30));
  followMutations('textures', () => refreshTextures(150));
}

async function loadAll(): Promise<void> {
  loaders += 1;
  for (let next = queue.shift(); next; next = queue.shift()) {
    // The node of a project that has been left is no longer on the stage.
    if (!next.node.getStage()) continue;
    await load(next);
    // The user's own input comes in between.
    await new Promise((resolve) => setTimeout(resolve));
  }
  loaders -= 1;
}

async function load({ node, needed }: TexturePlan): Promise<void> {
  loading.add(node);
  try {
    await nodeKind(node.vdType)?.showTexture?.(node, needed);
    node.vdLodQuality = needed;
  } catch (failure) {
    console.error('[lod]', failure);
  } finally {
    loading.delete(node);
  }
}
