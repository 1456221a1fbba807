import Konva from 'konva';
import type { SceneCanvas } from 'konva/lib/Canvas.js';
import { nodeFromTarget } from '../node-kinds';
import { stage } from '../stage';
import { absRect, type Box, rectIntersects, stageBox } from '../view/boxes';
import { drawBadges } from './badges';
import { drawCard, drawPicture } from './card-drawing';
import { UNSEEN_BLUR } from './card-shadow';

/**
 * Round corners with fewer pixels cannot be told from square ones, nor is there a shadow with a blur of no more. Both take
 * longer than the pictures: while these fly past, they are left out from earlier on.
 */
const SEEN_AT_REST = { corner: 1.7, blur: UNSEEN_BLUR };
const SEEN_ON_THE_WAY = { corner: 6.5, blur: 9 };

/** A border is seen when so much of a pixel shows of it. */
const SEEN = 0.1;

/** What the scene graph keeps of a card; what is missing has its usual value. */
interface CardAttributes {
  sceneFunc?: unknown;
  visible?: boolean;
  x?: number;
  y?: number;
  offsetX?: number;
  offsetY?: number;
  width?: number;
  height?: number;
  scaleX?: number;
  scaleY?: number;
  rotation?: number;
  opacity?: number;
  cornerRadius?: number;
  stroke?: string;
  strokeWidth?: number;
  shadowBlur?: number;
  shadowOffsetY?: number;
}

type Child = Konva.Group | Konva.Shape;

interface View {
  x: number;
  y: number;
  zoom: number;
  isOnTheWay: boolean;
}

/** The parts of the world that `drawNodes` is drawing; null between two drawings. */
let drawing: readonly Box[] | null = null;

/**
 * Whether a part of the world is being drawn now. What stands for thousands of lines asks for each, and passes over those
 * that lie elsewhere.
 */
export function isBeingDrawn(part: Box): boolean {
  return !drawing || touches(part, drawing);
}

/**
 * Draws these children of a layer, as far as they can be seen on some parts of the stage; without `parts`, on all of it.
 * One that fails keeps no other from being drawn. On the way to another view, they are only to be recognised.
 */
export function drawNodes(
  children: readonly Child[],
  canvas: SceneCanvas,
  parts?: readonly Box[],
  isOnTheWay = false,
): void {
  const view = { ...stage().position(), zoom: stage().scaleX(), isOnTheWay };
  const seen = parts ?? [stageBox()];
  drawing = seen.map(absRect);
  for (const child of children) {
    const card: CardAttributes = child.attrs;
    if (card.visible === false) continue;
    try {
      if (card.sceneFunc === drawCard && !card.rotation) drawUpright(child, card, canvas, view, seen);
      else if (!parts || mayTouch(child, parts)) child.drawScene(canvas);
      const node = nodeFromTarget(child);
      if (node) drawBadges(canvas.getContext()._context, node);
    } catch (failure) {
      console.error('[canvas] a node cannot be drawn', failure);
    }
  }
  drawing = null;
}

/**
 * Pictures make up most of a canvas: those elsewhere are passed over, and from far away the others are laid down as bare
 * pictures. The scene graph's own walk over them takes longer than that.
 */
function drawUpright(
  child: Child,
  card: CardAttributes,
  canvas: SceneCanvas,
  { x, y, zoom, isOnTheWay }: View,
  seen: readonly Box[],
): void {
  const { scaleX = 1, scaleY = 1, cornerRadius = 0, strokeWidth = 0, shadowBlur = 0, shadowOffsetY = 0 } = card;
  const scale = Math.max(Math.abs(scaleX), Math.abs(scaleY)) * zoom;
  const left = x + ((card.x ?? 0) - (card.offsetX ?? 0) * scaleX) * zoom;
  const top = y + ((card.y ?? 0) - (card.offsetY ?? 0) * scaleY) * zoom;
  const width = (card.width ?? 0) * scaleX * zoom;
  const height = (card.height ?? 0) * scaleY * zoom;
  const around = (strokeWidth + shadowBlur + shadowOffsetY) * scale;
  const drawnOn = {
    x: Math.min(left, left + width) - around,
    y: Math.min(top, top + height) - around,
    width: Math.abs(width) + 2 * around,
    height: Math.abs(height) + 2 * around,
  };
  if (!touches(drawnOn, seen)) return;

  const seenFrom = isOnTheWay ? SEEN_ON_THE_WAY : SEEN_AT_REST;
  const isPlain =
    cornerRadius * zoom < seenFrom.corner &&
    shadowBlur * zoom <= seenFrom.blur &&
    width > 0 &&
    height > 0 &&
    (card.opacity ?? 1) === 1;
  const picture = isPlain && child instanceof Konva.Image && child.image();
  if (!picture) {
    child.drawScene(canvas);
    return;
  }
  const pen = canvas.getContext()._context;
  if (card.stroke && (strokeWidth / 2) * zoom >= SEEN) {
    pen.strokeStyle = card.stroke;
    pen.lineWidth = strokeWidth * zoom;
    pen.strokeRect(left, top, width, height);
  }
  drawPicture(pen, picture, { x: left, y: top, width, height }, canvas.getPixelRatio());
}

/** What belongs to no node, such as the selection's handles, and what does not know its size can be anywhere. */
function mayTouch(child: Child, parts: readonly Box[]): boolean {
  const box = nodeFromTarget(child) && child.getClientRect();
  return !box?.width || touches(box, parts);
}

function touches(box: Box, parts: readonly Box[]): boolean {
  return parts.some((part) => rectIntersects(box, part));
}
