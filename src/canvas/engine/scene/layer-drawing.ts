import Konva from 'konva';
import { stage } from '../stage';
import type { Box } from '../view/boxes';
import { drawCard, drawPicture } from './card-drawing';
import { UNSEEN_BLUR } from './card-shadow';

/** Round corners with fewer pixels cannot be told from square ones. */
const ROUND = 1.7;

/** A border is seen when so much of a pixel shows of it. */
const SEEN = 0.1;

/** What the scene graph keeps of a card; what is missing has its usual value. */
interface CardAttributes {
  sceneFunc?: unknown;
  x?: number;
  y?: number;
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

/**
 * Draws what a layer shows within a part of the stage, in its order. Pictures make up most of a canvas: those elsewhere
 * are passed over, and from far away the others are laid down as bare pictures. The scene graph's own walk over them
 * takes longer than that. Some of its nodes can be drawn by themselves, and elsewhere.
 */
export function drawPart(layer: Konva.Layer, part: Box, canvas = layer.getCanvas(), children = layer.children): void {
  const pen = canvas.getContext()._context;
  const { x, y } = stage().position();
  const zoom = stage().scaleX();
  const [right, bottom] = [part.x + part.width, part.y + part.height];
  for (const child of children) {
    if (!child.visible()) continue;
    const card: CardAttributes = child.attrs;
    if (card.sceneFunc !== drawCard || card.rotation) {
      child.drawScene(canvas);
      continue;
    }
    const { scaleX = 1, scaleY = 1, cornerRadius = 0, strokeWidth = 0, shadowBlur = 0, shadowOffsetY = 0 } = card;
    const scale = Math.max(Math.abs(scaleX), Math.abs(scaleY)) * zoom;
    const left = x + (card.x ?? 0) * zoom;
    const top = y + (card.y ?? 0) * zoom;
    const width = (card.width ?? 0) * scaleX * zoom;
    const height = (card.height ?? 0) * scaleY * zoom;
    const around = (strokeWidth + shadowBlur + shadowOffsetY) * scale;
    const isElsewhere =
      Math.min(left, left + width) - around > right ||
      Math.max(left, left + width) + around < part.x ||
      Math.min(top, top + height) - around > bottom ||
      Math.max(top, top + height) + around < part.y;
    if (isElsewhere) continue;
    const isPlain =
      cornerRadius * scale < ROUND &&
      shadowBlur * zoom <= UNSEEN_BLUR &&
      width > 0 &&
      height > 0 &&
      (card.opacity ?? 1) === 1;
    const picture = isPlain && child instanceof Konva.Image && child.image();
    if (!picture) {
      child.drawScene(canvas);
      continue;
    }
    if (card.stroke && (strokeWidth / 2) * scale >= SEEN) {
      pen.strokeStyle = card.stroke;
      pen.lineWidth = strokeWidth * scale;
      pen.strokeRect(left, top, width, height);
    }
    drawPicture(pen, picture, { x: left, y: top, width, height }, 1);
  }
}
