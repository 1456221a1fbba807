import type Konva from 'konva';
import { type Border, drawBorder, layOutline, type Outline } from './card-outline';

/** Shadows drawn once for cards of any size: four corners, and a line between each two that is stretched. */
interface Frame {
  picture: HTMLCanvasElement;
  /** How far the shadow reaches at most beyond the card, in pixels. */
  around: number;
  /** How much less it reaches on the other sides: to lay down what is empty takes as long. */
  less: { left: number; top: number; right: number; bottom: number };
  /** The side of one corner. */
  corner: number;
  /** How much of it lies under the card. */
  under: number;
}

/** Between two zooms that lie closer together than this, nobody sees a difference in a shadow. */
const ZOOMS_IN_TWICE = 8;

/** Each zoom needs one for each size that cards have been scaled to. */
const MOST_FRAMES = 40;

/** How much of a shadow lies under the card's edge, at least: a turned card's begins between two pixels. */
const UNDER_EDGE = 1;

/** A shadow with a blur of no more pixels is left out: from that far away there are hundreds, and each is a pale line. */
export const UNSEEN_BLUR = 4;
/** From here on, it is as strong as it should be. */
const FULL_BLUR = 8;

const frames = new Map<string, Frame>();

/**
 * Draws the shadow that a card casts around itself; under the card there is none, for a picture can be transparent.
 * A browser blurs each shadow anew, which takes longer than all else of a card. So one is drawn for each zoom, and laid
 * around the cards in pieces. A border comes along when this is possible: the answer tells whether it has.
 */
export function drawCardShadow(
  pen: CanvasRenderingContext2D,
  shape: Konva.Shape,
  outline: Outline,
  border?: Border,
): boolean {
  if (!shape.hasShadow()) return false;
  const transform = pen.getTransform();
  const { a, b, c, d, e, f } = transform;
  const scale = Math.min(Math.hypot(a, b), Math.hypot(c, d));
  // Cards of all sizes lose their shadows together.
  const blur = shape.shadowBlur() * (shape.getStage()?.scaleX() ?? 1);
  const strength = Math.min(1, (blur - UNSEEN_BLUR) / (FULL_BLUR - UNSEEN_BLUR));
  let isBordered = false;
  if (strength > 0) {
    const opacity = pen.globalAlpha;
    pen.globalAlpha = opacity * strength;
    const along = strength === 1 && !border?.dash.length ? border : undefined;
    const frame = b || c ? undefined : frameFor(shape, outline.radius, scale, along);
    const left = Math.round(Math.min(e, e + outline.width * a));
    const top = Math.round(Math.min(f, f + outline.height * d));
    const width = Math.round(outline.width * Math.abs(a));
    const height = Math.round(outline.height * Math.abs(d));
    if (frame && Math.min(width, height) >= 2 * (frame.corner - frame.around)) {
      pen.resetTransform();
      pen.shadowColor = 'transparent';
      pen.imageSmoothingEnabled = false;
      layFrame(pen, frame, { left, top, width, height });
      pen.imageSmoothingEnabled = true;
      pen.setTransform(transform);
      isBordered = !!along;
    } else {
      // The scene graph has set the pen to cast this shadow, but that of a mirrored card upwards.
      pen.shadowOffsetX = shape.shadowOffsetX() * scale;
      pen.shadowOffsetY = shape.shadowOffsetY() * scale;
      castShadow(pen, outline);
    }
    pen.globalAlpha = opacity;
  }
  pen.shadowColor = 'transparent';
  return isBordered;
}

/** They are drawn again when they are needed. */
export function forgetShadows(): void {
  frames.clear();
}

/**
 * Draws only the shadow that the pen casts, and only around the outline, or from so far within it: what casts it lies
 * far to the left.
 */
function castShadow(pen: CanvasRenderingContext2D, { width, height, radius }: Outline, within = 0): void {
  const aside = 2 ** 15;
  const around = aside * 2;
  pen.save();
  pen.beginPath();
  pen.rect(-around, -around, 2 * around, 2 * around);
  pen.roundRect(within, within, width - 2 * within, height - 2 * within, Math.max(0, radius - within));
  pen.clip('evenodd');
  const { a, b, c, d, e, f } = pen.getTransform();
  pen.setTransform(a, b, c, d, e - aside, f);
  pen.shadowOffsetX += aside;
  pen.beginPath();
  pen.roundRect(0, 0, width, height, radius);
  pen.fillStyle = '#000000';
  pen.fill();
  pen.restore();
}

function frameFor(shape: Konva.Shape, cardRadius: number, exactScale: number, border?: Border): Frame {
  const scale = 2 ** (Math.round(Math.log2(exactScale) * ZOOMS_IN_TWICE) / ZOOMS_IN_TWICE);
  const color = shape.getShadowRGBA();
  const blur = shape.shadowBlur() * scale;
  const x = shape.shadowOffsetX() * scale;
  const y = shape.shadowOffsetY() * scale;
  const radius = cardRadius * scale;
  const line = (border?.width ?? 0) * scale;
  const key = [color, blur, x, y, radius, border?.color, line].join();
  const known = frames.get(key);
  if (known) return known;

  const reach = blur + Math.max(Math.abs(x), Math.abs(y));
  const around = Math.ceil(reach);
  const corner = around + Math.ceil(reach + radius);
  const picture = document.createElement('canvas');
  picture.width = picture.height = 2 * corner + 1;
  const pen = picture.getContext('2d');
  if (!pen) throw new Error('a shadow cannot be drawn');
  Object.assign(pen, { shadowColor: color, shadowBlur: blur, shadowOffsetX: x, shadowOffsetY: y });
  pen.translate(around, around);
  const side = picture.width - 2 * around;
  castShadow(pen, { width: side, height: side, radius }, UNDER_EDGE);
  if (border) {
    pen.shadowColor = 'transparent';
    layOutline(pen, { width: side, height: side, radius });
    drawBorder(pen, { ...border, width: line });
  }

  const lessTowards = (offset: number) => Math.floor(reach - blur - offset);
  const less = { left: lessTowards(-x), top: lessTowards(-y), right: lessTowards(x), bottom: lessTowards(y) };
  const frame = { picture, around, less, corner, under: Math.max(UNDER_EDGE, Math.ceil(line / 2)) };
  if (frames.size >= MOST_FRAMES) frames.clear();
  frames.set(key, frame);
  return frame;
}

interface CardArea {
  left: number;
  top: number;
  width: number;
  height: number;
}

function layFrame(
  pen: CanvasRenderingContext2D,
  { picture, around, less, corner, under }: Frame,
  card: CardArea,
): void {
  const left = card.left - around;
  const top = card.top - around;
  const width = card.width + 2 * around - 2 * corner;
  const height = card.height + 2 * around - 2 * corner;
  const [right, bottom, far] = [left + corner + width, top + corner + height, corner + 1];
  const { left: l, top: t, right: r, bottom: b } = less;
  const [upper, lower, near, away] = [corner - t, corner - b, corner - l, corner - r];
  pen.drawImage(picture, l, t, near, upper, left + l, top + t, near, upper);
  pen.drawImage(picture, far, t, away, upper, right, top + t, away, upper);
  pen.drawImage(picture, l, far, near, lower, left + l, bottom, near, lower);
  pen.drawImage(picture, far, far, away, lower, right, bottom, away, lower);
  // Between the corners, there is a shadow only outside the card.
  const deep = around + under;
  const end = picture.width - deep;
  const [below, beside] = [card.top + card.height - under, card.left + card.width - under];
  pen.drawImage(picture, corner, t, 1, deep - t, left + corner, top + t, width, deep - t);
  pen.drawImage(picture, corner, end, 1, deep - b, left + corner, below, width, deep - b);
  pen.drawImage(picture, l, corner, deep - l, 1, left + l, top + corner, deep - l, height);
  pen.drawImage(picture, end, corner, deep - r, 1, beside, top + corner, deep - r, height);
}
