import type { Size } from '../../canvas/stage/media/pictures';
import type { Box } from '../../canvas/stage/view/box';
import { emptyCanvas } from '../../shell/workers/off-screen';

/** The parts of a mask that are not opaque, in its own pixels: all that is to be repainted lies there. Null for none. */
export function repaintedBox(mask: ImageBitmap): Box | null {
  const { width, height } = mask;
  const { context } = emptyCanvas(mask);
  context.drawImage(mask, 0, 0);
  const { data } = context.getImageData(0, 0, width, height);
  let [left, top, right, bottom] = [width, height, -1, -1];
  for (let y = 0, at = 3; y < height; y++) {
    for (let x = 0; x < width; x++, at += 4) {
      if (data[at] === 255) continue;
      if (x < left) left = x;
      if (x > right) right = x;
      if (y < top) top = y;
      bottom = y;
    }
  }
  return right < 0 ? null : { x: left, y: top, width: right - left + 1, height: bottom - top + 1 };
}

/** What lies at the border of a box is drawn on to the edges of its canvas. */
export function stretchEdges(context: OffscreenCanvasRenderingContext2D, { x, y, width, height }: Box): void {
  const { canvas } = context;
  const [right, bottom] = [x + width, y + height];
  const stretch = (from: Box, to: Box) => {
    if (to.width <= 0 || to.height <= 0) return;
    context.clearRect(to.x, to.y, to.width, to.height);
    context.drawImage(canvas, from.x, from.y, from.width, from.height, to.x, to.y, to.width, to.height);
  };
  context.save();
  context.imageSmoothingEnabled = false;
  stretch({ x, y, width: 1, height }, { x: 0, y, width: x, height });
  stretch({ x: right - 1, y, width: 1, height }, { x: right, y, width: canvas.width - right, height });
  const row = { x: 0, width: canvas.width };
  stretch({ ...row, y, height: 1 }, { ...row, y: 0, height: y });
  stretch({ ...row, y: bottom - 1, height: 1 }, { ...row, y: bottom, height: canvas.height - bottom });
  context.restore();
}

/**
 * How much of each pixel of a part of the picture is repainted, as its opacity: all of it within the area, half of it on its
 * outline. At the picture's border, the area goes on.
 */
export function softArea(mask: ImageBitmap, picture: Size, part: Box, feather: number): OffscreenCanvas {
  const margin = reachOf(feather);
  const { canvas, context } = emptyCanvas({ width: part.width + 2 * margin, height: part.height + 2 * margin });
  const [x, y] = [margin - part.x, margin - part.y];
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.globalCompositeOperation = 'destination-out';
  context.imageSmoothingQuality = 'low';
  context.imageSmoothingEnabled = feather > 0;
  context.drawImage(mask, x, y, picture.width, picture.height);
  context.globalCompositeOperation = 'source-over';
  if (!feather) return canvas;
  const [left, top] = [Math.max(0, x), Math.max(0, y)];
  const right = Math.min(canvas.width, x + picture.width);
  const bottom = Math.min(canvas.height, y + picture.height);
  stretchEdges(context, { x: left, y: top, width: right - left, height: bottom - top });
  const soft = emptyCanvas(part);
  soft.context.filter = `blur(${feather}px)`;
  soft.context.drawImage(canvas, -margin, -margin);
  return soft.canvas;
}

/** The part of a picture in which anything changes, in its pixels. Null when nothing does. */
export function changedPart(mask: ImageBitmap, { width, height }: Size, feather: number): Box | null {
  const area = repaintedBox(mask);
  if (!area) return null;
  const [across, down] = [width / mask.width, height / mask.height];
  const reach = reachOf(feather);
  // The outline of an enlarged mask is soft by itself, as far as its next pixel.
  const x = Math.max(0, Math.floor((area.x - 1) * across) - reach);
  const y = Math.max(0, Math.floor((area.y - 1) * down) - reach);
  const right = Math.min(width, Math.ceil((area.x + area.width + 1) * across) + reach);
  const bottom = Math.min(height, Math.ceil((area.y + area.height + 1) * down) + reach);
  return { x, y, width: right - x, height: bottom - y };
}

/** How far around the area something changes, in pixels. */
function reachOf(feather: number): number {
  return 3 * feather;
}
