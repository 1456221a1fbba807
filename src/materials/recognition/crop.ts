import { storeImage } from '../../canvas/kinds/image/store-image';
import { loadImageElement, pictureSize } from '../../canvas/stage/media/pictures';
import { clamp } from '../../contract/numbers';
import { answered } from '../../contract/outcome';
import type { ProjectRecord } from '../../contract/projects';
import { fittedSize } from '../../shell/workers/off-screen';
import { colourOf } from '../pictures/reading';
import type { ImageRef } from '../store/entries';
import type { Box } from './answer';

/** The most pixels on the longer side. */
const EDGE = 512;

/** How much more is taken on each side: a share of the box, and of the picture at the least. */
const MARGIN = { ofBox: 0.03, least: 0.004 };

/** What was cut out is called so. */
export const CUT_OUT = 'AI · ';

/** A part of a picture as a picture of its own, with its colour. */
export interface Crop {
  ref: ImageRef;
  color: string;
}

/** Cuts out where a material is seen, and stores it in the project. Fails with the reason. */
export async function cropMaterialReference(
  project: ProjectRecord,
  picture: string,
  { left, top, right, bottom }: Box,
  label: string,
): Promise<Crop> {
  const image = await loadImageElement(picture);
  const full = pictureSize(image);
  const [x, width] = widened(left, right, full.width);
  const [y, height] = widened(top, bottom, full.height);
  const size = fittedSize({ width, height }, EDGE);
  const canvas = Object.assign(document.createElement('canvas'), size);
  const pen = canvas.getContext('2d');
  if (!pen) throw new Error('图片加载失败');
  pen.imageSmoothingQuality = 'high';
  pen.drawImage(image, x, y, width, height, 0, 0, size.width, size.height);
  const stored = answered(await storeImage(project, canvas.toDataURL('image/jpeg', 0.9)));
  const { name: src, w, h } = stored;
  return { ref: { src, name: `${CUT_OUT}${label}`, w, h, at: Date.now() }, color: colourOf(canvas) };
}

/** Where a part begins and how long it is, in pixels of a side that is `full` long. */
function widened(from: number, to: number, full: number): [start: number, length: number] {
  const more = Math.max(MARGIN.least, (to - from) * MARGIN.ofBox);
  const start = Math.min(full - 1, Math.round(clamp(from - more, 0, 1) * full));
  return [start, clamp(Math.round(clamp(to + more, 0, 1) * full) - start, 1, full - start)];
}
