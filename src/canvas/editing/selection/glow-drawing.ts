import { SELECT_BLUE } from '../../stage/constants';
import type { GlowStyle } from '../../stage/node-looks';
import { colorWithAlpha } from '../../stage/theme-colors';
import type { Box } from '../../stage/view/boxes';
import type { CardOnStage } from './card-on-stage';

interface Look {
  /** The part of the stage that the canvas stands for, in pixels. */
  part: Box;
  /** Where few nodes are selected. */
  isStrong: boolean;
  /** How much larger than drawn the canvas is shown: the glow is as wide on the screen at every zoom. */
  grown: number;
}

/** How far the glow falls, as a part of its blur. */
export const GLOW_REACH = 1.5;

/** The glow is soft enough to be drawn in a quarter of its size. */
const REDUCTION = 4;
/** What is left of the glow's strength among many. */
const WEAK = 0.5;
/** However far the view, a selected card's outline is seen: around the card, it is never thinner than this on the screen. */
const THINNEST_OUTLINE = 1.5;

let mask: CanvasRenderingContext2D | null = null;
let shadow: CanvasRenderingContext2D | null = null;

/** Draws the glow that falls from behind these cards onto what is around them, never onto one of them. */
export function paintGlow(
  canvas: HTMLCanvasElement,
  cards: readonly CardOnStage[],
  { part, isStrong, grown }: Look,
): void {
  const context = canvas.getContext('2d');
  if (!context) return;
  context.reset();
  context.scale(canvas.width / part.width, canvas.height / part.height);
  context.translate(-part.x, -part.y);
  for (const glow of new Set(cards.map((card) => card.glow))) {
    const alike = cards.filter((card) => card.glow === glow);
    const opacity = glow.opacity * (isStrong ? 1 : WEAK);
    drawShadow(context, alike, part, { ...glow, blur: glow.blur / grown, opacity });
  }
  const thinnest = THINNEST_OUTLINE / grown;
  context.fillStyle = SELECT_BLUE;
  fillCards(
    context,
    // Half of the card's own outline lies inside, where a picture covers it.
    cards.filter(({ outline }) => outline / 2 < thinnest),
    () => thinnest,
  );
  context.globalCompositeOperation = 'destination-out';
  fillCards(context, cards);
}

/** One shadow of all the cards together: its cost is the same for one card and for thousands. */
function drawShadow(
  context: CanvasRenderingContext2D,
  cards: readonly CardOnStage[],
  { x, y, width, height }: Box,
  { color, blur, opacity }: GlowStyle,
): void {
  mask ??= document.createElement('canvas').getContext('2d');
  shadow ??= document.createElement('canvas').getContext('2d');
  if (!mask || !shadow) return;
  // Cards just outside throw their glow into this part.
  const margin = 2 * blur;
  clear(mask, width + 2 * margin, height + 2 * margin);
  mask.scale(1 / REDUCTION, 1 / REDUCTION);
  mask.translate(margin - x, margin - y);
  fillCards(mask, cards);

  clear(shadow, width, height);
  shadow.shadowColor = colorWithAlpha(color, opacity);
  shadow.shadowBlur = blur / REDUCTION;
  // The cards themselves stay outside: only their shadow falls onto the canvas.
  shadow.shadowOffsetX = mask.canvas.width;
  shadow.drawImage(mask.canvas, -margin / REDUCTION - mask.canvas.width, -margin / REDUCTION);
  context.drawImage(shadow.canvas, x, y, shadow.canvas.width * REDUCTION, shadow.canvas.height * REDUCTION);
}

/** Empties a canvas that stands for an area of this size. */
function clear(context: CanvasRenderingContext2D, width: number, height: number): void {
  const size = { width: Math.ceil(width / REDUCTION), height: Math.ceil(height / REDUCTION) };
  // A new size empties it too, but costs new memory.
  if (context.canvas.width === size.width && context.canvas.height === size.height) context.reset();
  else Object.assign(context.canvas, size);
}

/** Fills the cards, each as much wider on every side as `edge` says. */
function fillCards(
  context: CanvasRenderingContext2D,
  cards: readonly CardOnStage[],
  edge: (card: CardOnStage) => number = () => 0,
): void {
  const usual = context.getTransform();
  for (const card of cards) {
    const { x, y, radius, turn } = card;
    const wider = edge(card);
    const [width, height] = [card.width + 2 * wider, card.height + 2 * wider];
    if (turn) {
      context.translate(x, y);
      context.rotate(turn);
      context.translate(-x, -y);
    }
    if (radius < 1) {
      // Rounding that nobody sees takes ten times as long.
      context.fillRect(x - width / 2, y - height / 2, width, height);
    } else {
      context.beginPath();
      context.roundRect(x - width / 2, y - height / 2, width, height, radius + wider);
      context.fill();
    }
    if (turn) context.setTransform(usual);
  }
}
