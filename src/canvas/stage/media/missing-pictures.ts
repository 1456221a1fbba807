import { NODE_CARD_H } from '../constants';
import { cssVar } from '../theme-colors';
import type { Picture, Size } from './pictures';

/** Narrower cards have no room for words. */
const NARROW = 220;

/** A picture in its frame, struck through, on 24 × 24 units. */
const SIGN = new Path2D(
  'M5 5h14a2 2 0 0 1 2 2v10a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2V7a2 2 0 0 1 2-2zM3 16l5-5 8 8M4 3l16 18',
);

/** By reason and shape: when a project's pictures are gone, thousands of cards say so. */
const made = new Map<string, { canvas: HTMLCanvasElement; reason: string }>();

/** What a card of this size shows in the place of a picture that cannot be had: the reason. */
export function missingPicture(reason: string, { width, height }: Size): Picture {
  const ownWidth = Math.max(1, Math.round((width / Math.max(1, height)) * NODE_CARD_H));
  const key = `${ownWidth} ${reason}`;
  const known = made.get(key);
  if (known) return known.canvas;
  // As for any placeholder, the scene graph need not wait for it.
  const canvas = Object.assign(document.createElement('canvas'), {
    complete: true,
    src: key,
    _vdCanvasPlaceholder: true as const,
  });
  Object.assign(canvas, { width: ownWidth, height: NODE_CARD_H });
  made.set(key, { canvas, reason });
  draw(canvas, reason);
  return canvas;
}

/** Draws them all in the colours of the current theme. */
export function drawMissingPictures(): void {
  for (const { canvas, reason } of made.values()) draw(canvas, reason);
}

function draw(canvas: HTMLCanvasElement, reason: string): void {
  const context = canvas.getContext('2d');
  if (!context) return;
  const { width, height } = canvas;
  context.fillStyle = cssVar('--raised', '#f0ede9');
  context.fillRect(0, 0, width, height);
  const hasWords = width >= NARROW;

  const edge = Math.min(48, width / 2);
  context.save();
  context.translate((width - edge) / 2, (height - edge) / 2 - (hasWords ? 18 : 0));
  context.scale(edge / 24, edge / 24);
  context.strokeStyle = cssVar('--faint', '#a8a29a');
  context.lineWidth = 0.9;
  context.lineCap = 'round';
  context.stroke(SIGN);
  context.restore();

  if (!hasWords) return;
  context.fillStyle = cssVar('--sub', '#7a756e');
  context.font = '400 16px "VIRDA Sans", sans-serif';
  context.textAlign = 'center';
  context.fillText(reason, width / 2, height / 2 + 38, width - 24);
}
