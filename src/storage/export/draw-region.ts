import type Konva from 'konva';
import { SceneCanvas } from 'konva/lib/Canvas.js';
import { drawUnselected } from '../../canvas/editing/selection/outlines';
import { drawLinesAlike } from '../../canvas/graph/edges/edge-looks';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { nodeFromTarget } from '../../canvas/stage/node-kinds';
import { AS_PANEL, hideNode, isHiddenFor, showNode } from '../../canvas/stage/scene/hiding';
import { setForceVisible } from '../../canvas/stage/scene/scene-runtime';
import { withoutDrawing } from '../../canvas/stage/scene/without-drawing';
import { layers, stage, transformer } from '../../canvas/stage/stage';
import { prepareDrawing } from '../../canvas/stage/textures/prepare-drawing';
import type { Box } from '../../canvas/stage/view/boxes';
import { view } from '../../canvas/stage/view/view';
import type { Quality } from './quality';
import { isSeenIn } from './region';

/** How many pictures are loaded at the same time. */
const LOADS_AT_ONCE = 3;
/** Twice the side or four times the pixels, and the bitmap stays empty. Its PNG must fit into one message, too. */
const LONGEST_SIDE = 30_000;
const MOST_PIXELS = 64_000_000;

interface Drawing {
  canvas: HTMLCanvasElement;
  /** The wanted size was too large; this is the largest possible. */
  reduced: boolean;
  /** How many pictures could not be read, and are as the canvas shows them. */
  unread: number;
}

interface DrawingOptions {
  /** How many pixels for each pixel of the screen. */
  size: number;
  /** The zoom at which the canvas is drawn, with its lines and badges as wide as they are there; the present one unless told. */
  scale?: number;
  quality: Quality;
  /** Nothing but these nodes is drawn, not even a line between them. */
  only?: ReadonlySet<CanvasNode> | undefined;
  /** The colour behind everything; nothing without. */
  background?: string;
  /** Told before each node: so many of all are drawn. An answer of false ends the drawing. */
  goOn(done: number, all: number): boolean;
}

/**
 * Draws a part of the world as the canvas shows it, only sharper. Each node's picture is loaded when its turn comes and
 * let go at once, so that hundreds of them need little more memory than the drawing itself. Null when ended early.
 */
export async function drawRegion(region: Box, options: DrawingOptions): Promise<Drawing | null> {
  const { scale = view().scale } = options;
  // The scene graph draws in pixels of the screen.
  const width = Math.max(1, Math.round(region.width * scale));
  const height = Math.max(1, Math.round(region.height * scale));
  const most = Math.min(LONGEST_SIDE / Math.max(width, height), Math.sqrt(MOST_PIXELS / (width * height)));
  const pixelRatio = Math.min(options.size, most);
  const surface = new SceneCanvas({ width, height, pixelRatio });
  const context = surface.getContext()._context;
  context.imageSmoothingQuality = 'high';
  if (options.background) {
    context.fillStyle = options.background;
    context.fillRect(0, 0, width, height);
  }

  let unread = 0;
  const prepare = async (shape: Konva.Node): Promise<() => void> => {
    const node = nodeFromTarget(shape);
    const draw = () => {
      context.save();
      // The scene graph draws for the view of the stage, wherever that is by now.
      const { x, y } = view();
      context.translate(-region.x * scale - x, -region.y * scale - y);
      atScale(scale, shape, () => {
        if (node) drawBehindPanel(node, () => drawUnselected(node, () => shape.drawScene(surface)));
        else drawLinesAlike(() => shape.drawScene(surface));
      });
      context.restore();
    };
    if (!node) return draw;
    if (!isSeenIn(node, region)) return () => {};
    const prepared = await prepareDrawing(node, pixelsOf(node, scale, pixelRatio, options.quality));
    unread += prepared.unread;
    return () => prepared.run(draw);
  };

  const shapes = contentOf(options.only);
  let done = 0;
  // On the canvas itself, those out of view are hidden.
  setForceVisible(true);
  try {
    for await (const draw of answersInOrder(shapes, LOADS_AT_ONCE, prepare)) {
      if (!options.goOn(done, shapes.length)) return null;
      draw();
      done += 1;
    }
  } finally {
    setForceVisible(false);
  }
  // Whoever draws on it now counts its own pixels.
  context.resetTransform();
  return { canvas: surface._canvas, reduced: pixelRatio < options.size, unread };
}

/** What is drawn of the canvas, from the bottom to the top: nothing of what the user works with, such as ports and handles. */
function contentOf(only?: ReadonlySet<CanvasNode>): Konva.Node[] {
  const { flow, main } = layers();
  const content = [flow, main].flatMap((layer): Konva.Node[] => layer.getChildren());
  return content.filter((shape) => {
    const node = nodeFromTarget(shape);
    return only ? !!node && only.has(node) : shape !== transformer();
  });
}

/**
 * Draws one thing as if the user had zoomed so. All others are left alone: to tell thousands of them for each takes longer than
 * the drawing.
 */
function atScale(scale: number, shape: Konva.Node, draw: () => void): void {
  const now = stage().scaleX();
  const zoomTo = (each: number) => {
    Object.assign(stage().attrs, { scaleX: each, scaleY: each });
    stage()._clearCache('transform');
    for (const above of [stage(), shape.getLayer()]) above?._clearCache('absoluteTransform');
    shape._clearSelfAndDescendantCache('absoluteTransform');
  };
  withoutDrawing(() => {
    zoomTo(scale);
    try {
      draw();
    } finally {
      zoomTo(now);
    }
  });
}

/** Panels stand on the page, and only their cards can be drawn. */
function drawBehindPanel(node: CanvasNode, draw: () => void): void {
  if (!isHiddenFor(node, AS_PANEL)) {
    draw();
    return;
  }
  withoutDrawing(() => {
    showNode(node, AS_PANEL);
    draw();
    hideNode(node, AS_PANEL);
  });
}

/** How many pixels the longer side of a node's picture gets: no more than the drawing shows, and no fewer than the screen. */
function pixelsOf(node: CanvasNode, scale: number, pixelRatio: number, quality: Quality): number {
  const { width, height } = node.getClientRect({ skipShadow: true, skipStroke: true });
  const onScreen = (Math.max(width, height) * scale) / view().scale;
  return Math.ceil(Math.min(onScreen * pixelRatio, Math.max(onScreen, quality(node))));
}

/** The answers for some items one after the other, while the next few are on their way. */
async function* answersInOrder<Item, Answer>(
  items: Item[],
  atOnce: number,
  ask: (item: Item) => Promise<Answer>,
): AsyncGenerator<Answer> {
  const coming: Promise<Answer>[] = [];
  for (const item of items) {
    coming.push(ask(item));
    if (coming.length === atOnce) yield* coming.splice(0, 1);
  }
  yield* coming;
}
