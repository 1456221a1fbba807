import type { ImageNode } from '../image/image-node';

/** Between two pictures, in world units. */
const ROW_GAP = 40;

/**
 * Lays pictures out from where the first of them begin: up to three in a row of one height, more in two
 * columns of one width.
 */
export function arrangeRow(images: readonly ImageNode[], inColumns = images.length > 3): void {
  if (images.length < 2) return;
  const left = Math.min(...images.map((image) => image.x()));
  const side = Math.min(...images.map((image) => (inColumns ? shownWidth(image) : shownHeight(image))));
  let x = left;
  let y = Math.min(...images.map((image) => image.y()));
  let rowHeight = 0;
  for (const [index, image] of images.entries()) {
    if (inColumns && index > 0 && index % 2 === 0) {
      x = left;
      y += rowHeight + ROW_GAP;
      rowHeight = 0;
    }
    const scale = side / (inColumns ? image.width() : image.height());
    image.position({ x, y });
    image.scale({ x: scale, y: scale });
    x += shownWidth(image) + ROW_GAP;
    rowHeight = Math.max(rowHeight, shownHeight(image));
  }
}

function shownWidth(image: ImageNode): number {
  return image.width() * Math.abs(image.scaleX());
}

function shownHeight(image: ImageNode): number {
  return image.height() * Math.abs(image.scaleY());
}
