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
  layOutline(pen, card);
  context.fillShape(card);
  drawBorder(pen, card);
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

/** What of a card takes the pointer. */
export function hitOutline(context: Konva.Context, card: Konva.Shape): void {
  layOutline(context._context, card);
  context.fillStrokeShape(card);
}

/** How many times a card is enlarged among the others. Its border and its round corners are not. */
export function enlargement(card: Konva.Node): number {
  let times = 1;
  for (let node: Konva.Node | null = card; node && !(node instanceof Konva.Layer); node = node.getParent()) {
    times *= Math.min(Math.abs(node.scaleX()), Math.abs(node.scaleY()));
  }
  return times || 1;
}

function layOutline(pen: CanvasRenderingContext2D, card: Konva.Shape): void {
  const { width, height, radius } = outlineOf(card);
  pen.beginPath();
  pen.roundRect(0, 0, width, height, radius);
}

function drawBorder(pen: CanvasRenderingContext2D, card: Konva.Shape): void {
  const color = card.stroke();
  if (!card.hasStroke() || typeof color !== 'string') return;
  const times = enlargement(card);
  pen.strokeStyle = color;
  pen.lineWidth = card.strokeWidth() / times;
  pen.setLineDash((card.dash() ?? []).map((length) => length / times));
  pen.stroke();
}

function outlineOf(card: Konva.Shape): Outline {
  const radius = Number(card.getAttr('cornerRadius') ?? 0) / enlargement(card);
  return { width: card.width(), height: card.height(), radius };
}
