/*
 * Puts a page's pieces onto a canvas in list order, so later ones cover earlier ones. A field that
 * only one kind has decides how each is drawn: `lines` for text, `picture` for a picture, and
 * whatever is left is a filled area. A picture is first sized for its place, then loaded, drawn
 * and let go before the next piece begins. Everything is measured in page units under one scale
 * set at the start, and areas and pictures are moved onto whole pixels.
 */
import { turnedSize } from '../../../canvas/stage/media/decoding/baking';
import { type Picture, pictureSize } from '../../../canvas/stage/media/pictures';
import type { Box } from '../../../canvas/stage/view/box';
import { loadPagePicture, shapeOf } from './loading';
import type { PagePicture, PagePiece, PageText } from './pieces';

/** All of a picture. */
const WHOLE: Box = { x: 0, y: 0, width: 1, height: 1 };

interface Paper {
  projectPath: string;
  /** So many pixels for each unit of the page. */
  scale: number;
  signal?: AbortSignal | undefined;
}

/**
 * Draws what stands on a page. Its pictures are read one after the other, and let go at once. Answers what those are called
 * that could not be read; their places stay as they are.
 */
export async function paintPage(
  pen: CanvasRenderingContext2D,
  pieces: readonly PagePiece[],
  paper: Paper,
): Promise<string[]> {
  const unread: string[] = [];
  // This stays on the pen after the return, so a second call on the same pen would multiply the
  // scales.
  pen.scale(paper.scale, paper.scale);
  pen.textRendering = 'geometricPrecision';
  pen.imageSmoothingQuality = 'high';
  for (const piece of pieces) {
    // Checked between pieces and outside any `try`, so a stop rejects the whole call instead of
    // counting as an unread picture.
    paper.signal?.throwIfAborted();
    if ('lines' in piece) paintText(pen, piece);
    else if ('picture' in piece) {
      // Painted before the picture is awaited, so it remains when reading fails.
      if (piece.ground) paintArea(pen, { ...piece, fill: piece.ground }, paper.scale);
      if (!(await paintPicture(pen, piece, paper))) unread.push(piece.picture.name);
    } else paintArea(pen, piece, paper.scale);
  }
  return unread;
}

function paintText(pen: CanvasRenderingContext2D, { lines, font, color }: PageText): void {
  pen.font = font;
  pen.fillStyle = color;
  for (const { text, x, y, spacing } of lines) {
    pen.letterSpacing = `${spacing}px`;
    pen.fillText(text, x, y);
  }
}

function paintArea(
  pen: CanvasRenderingContext2D,
  { fill, radius = 0, ...box }: Box & { fill: string; radius?: number },
  scale: number,
): void {
  const { x, y, width, height } = onPixels(box, scale);
  pen.fillStyle = fill;
  pen.beginPath();
  pen.roundRect(x, y, width, height, radius);
  pen.fill();
}

async function paintPicture(pen: CanvasRenderingContext2D, piece: PagePicture, paper: Paper): Promise<boolean> {
  try {
    const loaded = await loadPagePicture(piece.picture, paper.projectPath, await pixelsFor(piece, paper));
    drawPart(pen, loaded.picture, piece, paper.scale);
    loaded.letGo();
    return true;
  } catch (failure) {
    console.warn('[book] a picture cannot be read', failure);
    return false;
  }
}

/** How many pixels the longer side of the whole picture has on the paper. */
async function pixelsFor({ picture, fit, width, height }: PagePicture, { projectPath, scale }: Paper): Promise<number> {
  const { part = WHOLE } = picture;
  // Dividing by the part's smaller share leaves enough pixels when only a cut-out is shown: a
  // place 800 by 400 at scale 2 with half the width wanted asks for 1600 / 0.5 = 3200.
  const longer = (Math.max(width, height) * scale) / Math.min(part.width, part.height);
  if (fit === 'contain') return longer;
  const shape = (await shapeOf(picture, projectPath)) ?? 1;
  // Covering enlarges a picture whose shape differs from its place: a square one in a 2:1 place
  // asks for twice as many.
  return longer * Math.max(shape / (width / height), width / height / shape);
}

function drawPart(
  pen: CanvasRenderingContext2D,
  drawable: Picture,
  { picture, fit, ...place }: PagePicture,
  scale: number,
) {
  const { part = WHOLE, turned } = picture;
  const { rotation = 0, flipX = false, flipY = false } = turned ?? {};
  const size = pictureSize(drawable);
  const whole = turnedSize(size, rotation);
  const seen = { width: whole.width * part.width, height: whole.height * part.height };
  const box = onPixels(place, scale);
  const ratios = [box.width / seen.width, box.height / seen.height];
  // For a box of 400 by 200 and a seen part of 1000 by 1000, `cover` takes 0.4 and clips to the
  // box, while `contain` takes 0.2 and shows 200 by 200 in the middle.
  const ratio = fit === 'cover' ? Math.max(...ratios) : Math.min(...ratios);
  const [width, height] = [Math.min(box.width, seen.width * ratio), Math.min(box.height, seen.height * ratio)];

  pen.save();
  pen.translate(box.x + box.width / 2, box.y + box.height / 2);
  pen.beginPath();
  pen.rect(-width / 2, -height / 2, width, height);
  pen.clip();
  pen.scale(ratio, ratio);
  // Brings the middle of the wanted part to the middle of the box; the shares count on the picture
  // as already turned.
  pen.translate(whole.width * (0.5 - part.x - part.width / 2), whole.height * (0.5 - part.y - part.height / 2));
  pen.rotate((rotation * Math.PI) / 180);
  // Canvas transforms reach the picture last one first: it is mirrored, then turned, then shifted.
  pen.scale(flipX ? -1 : 1, flipY ? -1 : 1);
  pen.drawImage(drawable, -size.width / 2, -size.height / 2, size.width, size.height);
  pen.restore();
}

/** Edges between two pixels would be blurred. */
function onPixels({ x, y, width, height }: Box, scale: number): Box {
  const at = (value: number) => Math.round(value * scale) / scale;
  // A thin line keeps one pixel even where both its edges round to the same place.
  const least = 1 / scale;
  return {
    x: at(x),
    y: at(y),
    width: Math.max(least, at(x + width) - at(x)),
    height: Math.max(least, at(y + height) - at(y)),
  };
}
