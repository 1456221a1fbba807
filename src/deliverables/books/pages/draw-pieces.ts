import { turnedSize } from '../../../canvas/stage/media/decoding/baking';
import type { Size } from '../../../canvas/stage/media/pictures';
import type { Box } from '../../../canvas/stage/view/box';
import type { BookPicture } from '../plan/book-picture';
import type { PagePicture, PagePiece, PageText } from './piece';

type Pen = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;

/** A picture that can be drawn; whoever has done so lets it go. */
export interface ReadyPicture {
  drawable: CanvasImageSource;
  size: Size;
  letGo(): void;
}

interface Paper {
  /** How many pixels for each unit of the page. */
  scale: number;
  signal?: AbortSignal | undefined;
  /** Reads a picture with at least so many pixels on its longer side, as far as it has them. */
  read(picture: BookPicture, pixels: number): Promise<ReadyPicture>;
}

/**
 * Draws what stands on a page, on the page or in a worker. Its pictures are read one after the other, and let go at once.
 * Answers what those are called that could not be read; their places stay as they are.
 */
export async function drawPieces(pen: Pen, pieces: readonly PagePiece[], paper: Paper): Promise<string[]> {
  const unread: string[] = [];
  pen.scale(paper.scale, paper.scale);
  pen.textRendering = 'geometricPrecision';
  pen.imageSmoothingQuality = 'high';
  for (const piece of pieces) {
    paper.signal?.throwIfAborted();
    if ('lines' in piece) paintText(pen, piece);
    else if ('picture' in piece) {
      if (piece.ground) paintArea(pen, { ...piece, fill: piece.ground }, paper.scale);
      if (!(await paintPicture(pen, piece, paper))) unread.push(piece.picture.name);
    } else paintArea(pen, piece, paper.scale);
  }
  return unread;
}

function paintText(pen: Pen, { lines, font, color }: PageText): void {
  pen.font = font;
  pen.fillStyle = color;
  for (const { text, x, y, spacing } of lines) {
    pen.letterSpacing = `${spacing}px`;
    pen.fillText(text, x, y);
  }
}

function paintArea(
  pen: Pen,
  { fill, radius = 0, ...box }: Box & { fill: string; radius?: number },
  scale: number,
): void {
  const { x, y, width, height } = onPixels(box, scale);
  pen.fillStyle = fill;
  pen.beginPath();
  pen.roundRect(x, y, width, height, radius);
  pen.fill();
}

async function paintPicture(pen: Pen, piece: PagePicture, { scale, read }: Paper): Promise<boolean> {
  // What fills its place stands over on two sides.
  const pixels = Math.max(piece.width, piece.height) * scale * (piece.fit === 'cover' ? 1.5 : 1);
  try {
    const ready = await read(piece.picture, Math.ceil(pixels));
    drawPicture(pen, ready, piece, scale);
    ready.letGo();
    return true;
  } catch (failure) {
    console.warn('[book] a picture cannot be read', failure);
    return false;
  }
}

function drawPicture(
  pen: Pen,
  { drawable, size }: ReadyPicture,
  { picture, fit, ...place }: PagePicture,
  scale: number,
) {
  const { rotation = 0, flipX = false, flipY = false } = picture.turned ?? {};
  const seen = turnedSize(size, rotation);
  const box = onPixels(place, scale);
  const ratios = [box.width / seen.width, box.height / seen.height];
  const ratio = fit === 'cover' ? Math.max(...ratios) : Math.min(...ratios);
  pen.save();
  pen.beginPath();
  pen.rect(box.x, box.y, box.width, box.height);
  pen.clip();
  pen.translate(box.x + box.width / 2, box.y + box.height / 2);
  pen.rotate((rotation * Math.PI) / 180);
  pen.scale(flipX ? -ratio : ratio, flipY ? -ratio : ratio);
  pen.drawImage(drawable, -size.width / 2, -size.height / 2, size.width, size.height);
  pen.restore();
}

/** Edges between two pixels would be blurred. */
function onPixels({ x, y, width, height }: Box, scale: number): Box {
  const at = (value: number) => Math.round(value * scale) / scale;
  const least = 1 / scale;
  return {
    x: at(x),
    y: at(y),
    width: Math.max(least, at(x + width) - at(x)),
    height: Math.max(least, at(y + height) - at(y)),
  };
}
