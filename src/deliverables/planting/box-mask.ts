import type { Size } from '../../canvas/stage/media/pictures';
import { REF_UPLOAD_MAX_SIDE } from '../../providers/requests/small-pictures';
import { fittedSize } from '../../shell/workers/off-screen';
import type { SoftBox } from '../furnishing/items';

/** How soft the edge of a box can be, in pixels of the picture. */
const MOST_FEATHER = 6;
/** The softness of a small box, as a share of its shorter side. */
const SHARE = 0.012;
/** How far from the outline of an area something still changes, in parts of its softness. */
const REACH = 3;
/** What a box lies nearer to the picture's edge, in shares of the picture, reaches over it. */
const AT_EDGE = 0.004;

/** What may change in a picture, for an engine and for what is taken from its answer. */
interface PlantingArea {
  maskDataURL: string;
  feather: number;
}

/** All of a picture. */
export function wholeArea(): PlantingArea {
  return { maskDataURL: softPlantMaskDataURL(1, 1, [0, 0, 1, 1]), feather: 0 };
}

/** The part of a picture within a box: it ends softly, and no pixel outside of the box changes. */
export function areaWithin(box: SoftBox, picture: Size): PlantingArea {
  const [x1, y1, x2, y2] = box;
  const shorter = Math.min((x2 - x1) * picture.width, (y2 - y1) * picture.height);
  const feather = Math.min(MOST_FEATHER, Math.round(shorter * SHARE));
  const mask = fittedSize(picture, REF_UPLOAD_MAX_SIDE);
  // The outline of a smaller mask is soft by itself.
  const inset = REACH * feather + Math.ceil(picture.width / mask.width) * 2;
  const [across, down] = [inset / picture.width, inset / picture.height];
  const within: SoftBox = [
    x1 < AT_EDGE ? 0 : x1 + across,
    y1 < AT_EDGE ? 0 : y1 + down,
    x2 > 1 - AT_EDGE ? 1 : x2 - across,
    y2 > 1 - AT_EDGE ? 1 : y2 - down,
  ];
  return { maskDataURL: softPlantMaskDataURL(mask.width, mask.height, within), feather };
}

/** A mask of so many pixels: transparent in a box, opaque around it. */
export function softPlantMaskDataURL(width: number, height: number, [x1, y1, x2, y2]: SoftBox): string {
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const pen = canvas.getContext('2d');
  if (!pen) throw new Error('图片解码失败');
  pen.fillStyle = '#ffffff';
  pen.fillRect(0, 0, width, height);
  // Whole pixels: half transparent ones would change what lies around the box.
  const [left, top] = [Math.ceil(x1 * width), Math.ceil(y1 * height)];
  const [right, bottom] = [Math.floor(x2 * width), Math.floor(y2 * height)];
  pen.clearRect(left, top, Math.max(1, right - left), Math.max(1, bottom - top));
  return canvas.toDataURL();
}
