import { glyphPath } from '../../shell/icons';
import { type Piece, type Plate, type Sign, SMALL_TEXT, type Words } from './pieces';
import { colorOf } from './tones';
import { fontOf, prepareForText, typeset } from './typesetting';

/** Letters of fewer pixels cannot be read. Bars stand for them, which are calmer from far away. */
const LEGIBLE = 4;

/** Whether a card at this scale can be read, and so be used by what is pressed on it. */
export function isLegible(scale: number): boolean {
  return SMALL_TEXT * scale >= LEGIBLE;
}

/** Draws a card's face; one unit of the card is `scale` pixels wide. */
export function paintPieces(pen: CanvasRenderingContext2D, pieces: readonly Piece[], scale: number): void {
  pen.save();
  prepareForText(pen);
  for (const piece of pieces) {
    if ('text' in piece) paintWords(pen, piece, scale);
    else if ('icon' in piece) paintSign(pen, piece);
    else paintPlate(pen, piece);
  }
  pen.restore();
}

function paintPlate(pen: CanvasRenderingContext2D, plate: Plate): void {
  const { x, y, width, height, fill, stroke, strokeWidth = 1, radius = 0 } = plate;
  pen.beginPath();
  pen.roundRect(x, y, width, height, radius);
  if (fill) {
    pen.fillStyle = colorOf(fill);
    pen.fill();
  }
  if (stroke) {
    pen.strokeStyle = colorOf(stroke);
    pen.lineWidth = strokeWidth;
    pen.stroke();
  }
}

function paintSign(pen: CanvasRenderingContext2D, { x, y, width, icon, tone = 'sub' }: Sign): void {
  pen.save();
  pen.translate(x, y);
  pen.scale(width / 24, width / 24);
  Object.assign(pen, { strokeStyle: colorOf(tone), lineWidth: 1.65, lineCap: 'round', lineJoin: 'round' });
  pen.stroke(glyphPath(icon));
  pen.restore();
}

function paintWords(pen: CanvasRenderingContext2D, words: Words, scale: number): void {
  const { x, y, width, size = SMALL_TEXT, tone = 'text', align, lineHeight = 1, isStruck } = words;
  const isRead = size * scale >= LEGIBLE;
  pen.fillStyle = colorOf(tone);
  if (isRead) pen.font = fontOf(words);
  else pen.globalAlpha *= 0.3;
  for (const [place, line] of typeset(words).entries()) {
    const free = width - line.width;
    const left = x + (align === 'center' ? free / 2 : align === 'right' ? free : 0);
    const middle = y + (place + 0.5) * size * lineHeight;
    if (isRead) pen.fillText(line.text, left, middle);
    else pen.fillRect(left, middle - size / 4, line.width, size / 2);
    if (isRead && isStruck) pen.fillRect(left, middle, line.width, size / 14);
  }
  if (!isRead) pen.globalAlpha /= 0.3;
}
