import Konva from 'konva';
import type { Size } from '../media/pictures';
import type { Box } from '../view/boxes';
import { type Border, drawBorder, layOutline, type Outline } from './card-outline';
import { drawCardShadow } from './card-shadow';

/**
 * Draws a card: a rectangle or a picture with round corners, its border, and the soft shadow around it. The scene graph
 * would blur each shadow anew, and loses most of one where a picture has round corners.
 */
export function drawCard(context: Konva.Context, card: Konva.Shape): void {
  const pen = context._context;
  endWithPixels(pen, card.size());
  const outline = outlineOf(card);
  const picture = card instanceof Konva.Image && card.image();
  const border = borderOf(card);
  // Half of it lies under a picture, which can be laid over both at once.
  const isBordered = drawCardShadow(pen, card, outline, picture ? border : undefined);
  layOutline(pen, outline);
  context.fillShape(card);
  if (border && !isBordered) drawBorder(pen, border);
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
  layOutline(context._context, outlineOf(card));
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

/** Moves the edges of a card, or of a part of it, onto whole pixels: they would be sharp on one side and blurred on the other. */
export function endWithPixels(pen: CanvasRenderingContext2D, { width, height }: Size): void {
  const { a, b, c, d, e, f } = pen.getTransform();
  const [left, top] = [Math.round(e), Math.round(f)];
  const [across, down] = [Math.round(e + width * a) - left, Math.round(f + height * d) - top];
  if (!b && !c && across && down) pen.setTransform(across / width, 0, 0, down / height, left, top);
}

function borderOf(card: Konva.Shape): Border | undefined {
  const color = card.stroke();
  if (!card.hasStroke() || typeof color !== 'string') return undefined;
  // From near by, it is as wide on the screen as in its usual size.
  const times = enlargement(card) * Math.max(1, card.getStage()?.scaleX() ?? 1);
  return { color, width: card.strokeWidth() / times, dash: (card.dash() ?? []).map((length) => length / times) };
}

function outlineOf(card: Konva.Shape): Outline {
  const radius = Number(card.getAttr('cornerRadius') ?? 0) / enlargement(card);
  return { width: card.width(), height: card.height(), radius };
}
