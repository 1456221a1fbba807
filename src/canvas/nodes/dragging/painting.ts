import { SceneCanvas } from 'konva/lib/Canvas.js';
import { NODE_SHELL_SHADOW_BLUR } from '../../engine/constants';
import type { CanvasNode } from '../../engine/node-kinds';
import { drawPart } from '../../engine/scene/layer-drawing';
import { layers, stage, transformer } from '../../engine/stage';
import { withoutDrawing } from '../../engine/textures/applying';
import { type Box, fastVisualNodeRect, unionOf } from '../../engine/view/boxes';
import { view } from '../../engine/view/view';

/** How far beyond its card a node is drawn, with border and shadow, in its own units. */
const AROUND_CARD = 2 * NODE_SHELL_SHADOW_BLUR;

/** How far the selection's handles stand out from it, in pixels. */
const HANDLES = 8;

/** The part of the stage that a node and its handles are drawn on, in whole pixels. */
export function paintedBox(node: CanvasNode): Box {
  const { x, y, scale } = view();
  const box = fastVisualNodeRect(node);
  const around = AROUND_CARD * Math.max(Math.abs(node.scaleX()), Math.abs(node.scaleY()));
  const left = Math.floor((box.x - around) * scale + x) - HANDLES;
  const top = Math.floor((box.y - around) * scale + y) - HANDLES;
  const right = Math.ceil((box.x + box.width + around) * scale + x) + HANDLES;
  const bottom = Math.ceil((box.y + box.height + around) * scale + y) + HANDLES;
  return { x: left, y: top, width: right - left, height: bottom - top };
}

/** The part that two boxes share; undefined when there is none. */
export function sharedBox(one: Box, other: Box): Box | undefined {
  const x = Math.max(one.x, other.x);
  const y = Math.max(one.y, other.y);
  const width = Math.min(one.x + one.width, other.x + other.width) - x;
  const height = Math.min(one.y + one.height, other.y + other.height) - y;
  return width > 0 && height > 0 ? { x, y, width, height } : undefined;
}

/** A picture of this part of the stage with nothing but these nodes, drawn as they are on the canvas, also while hidden. */
export function pictureOf(nodes: readonly CanvasNode[], part: Box): HTMLCanvasElement {
  const canvas = new SceneCanvas({ width: part.width, height: part.height, pixelRatio: 1 });
  const context = canvas.getContext();
  context.setAttr('imageSmoothingQuality', 'medium');
  context.translate(-part.x, -part.y);
  withoutDrawing(() => {
    const hidden = nodes.filter((node) => !node.visible());
    for (const node of hidden) node.show();
    drawPart(layers().main, part, canvas, [...nodes]);
    for (const node of hidden) node.hide();
  });
  return canvas._canvas;
}

/**
 * Takes the nodes, and the selection's handles, out of what the main layer shows without drawing that layer: only what
 * lies around and behind them is painted anew. The answer shows them again.
 */
export function hideFromPicture(nodes: readonly CanvasNode[]): () => void {
  const handles = transformer();
  withoutDrawing(() => {
    for (const node of nodes) node.hide();
    handles.hide();
  });
  repaint(unionOf(nodes.map(paintedBox)));
  return () => {
    for (const node of nodes) node.show();
    handles.show();
  };
}

function repaint(changed: Box | undefined): void {
  const part = changed && sharedBox(changed, { x: 0, y: 0, ...stage().size() });
  if (!part) return;
  const { main } = layers();
  const context = main.getContext();
  context.save();
  context.beginPath();
  context.rect(part.x, part.y, part.width, part.height);
  context.clip();
  context.clearRect(part.x, part.y, part.width, part.height);
  drawPart(main, part);
  context.restore();
}
