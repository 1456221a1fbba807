import Konva from 'konva';
import type { Box } from '../view/boxes';
import { drawCardShadow, type Outline } from './card-shadow';

/**
 * Draws a card: a rectangle or a picture with round corners, its border, and the soft shadow around it. The scene graph
 * would blur each shadow anew, and loses most of one where a picture has round corners.
 */
export function drawCard(context: Konva.Context, card: Konva.Shape): void {
  const pen = context._context;
  drawCardShadow(pen, card, outlineOf(card));
  drawOutline(context, card);
  const picture = card instanceof Konva.Image && card.image();
  if (!picture) return;
  pen.clip();
  const { a, b } = pen.getTransform();
  drawPicture(pen, picture, { x: 0, y: 0, ...card.size() }, Math.hypot(a, b));
}

/** Lays a picture down in a box whose units are `scale` pixels wide. */
export function drawPicture(pen: CanvasRenderingContext2D, picture: CanvasImageSource, box: Box, scale: number): void {
  const pixels = 'width' in picture && typeof picture.width === 'number' ? picture.width : 0;
  // Smoothing over more than the nearest pixels takes three times as long, and shows only where most of them are lost.
  const isSimple = pen.imageSmoothingQuality === 'medium' && pixels <= 2 * box.width * scale;
  if (isSimple) pen.imageSmoothingQuality = 'low';
  pen.drawImage(picture, box.x, box.y, box.width, box.height);
  if (isSimple) pen.imageSmoothingQuality = 'medium';
}

/** The card's outline, filled and with its border: also what takes the pointer. */
export function drawOutline(context: Konva.Context, card: Konva.Shape): void {
  const { width, height, radius } = outlineOf(card);
  context.beginPath();
  context.roundRect(0, 0, width, height, radius);
  context.fillStrokeShape(card);
}

function outlineOf(card: Konva.Shape): Outline {
  return { width: card.width(), height: card.height(), radius: Number(card.getAttr('cornerRadius') ?? 0) };
}
