import { turnedSize } from '../../../canvas/stage/media/decoding/baking';
import { type MediaTransform, type Picture, pictureSize } from '../../../canvas/stage/media/pictures';
import { drawPicture } from '../../../canvas/stage/scene/card-drawing';
import { laidDown } from '../../../canvas/stage/textures/laid-down';
import type { Box } from '../../../canvas/stage/view/boxes';
import { clamp } from '../../../contract/numbers';
import type { Look } from './look';
import { projected } from './projection';

interface SeenPanorama {
  picture: Picture;
  turned: MediaTransform;
  look: Look;
}

/** What was seen last in one place: as long as nobody turns it, it is only copied. */
interface KeptView extends SeenPanorama {
  canvas: HTMLCanvasElement;
}

/** No view is drawn with more pixels across. */
const MOST = 1600;

const kept = new WeakMap<object, KeptView>();

/** How many times longer all of a panorama would be than its place, at the size in which it is seen there. */
export function timesLonger({ fov }: Look, { width, height }: Pick<Box, 'width' | 'height'>): number {
  return (Math.PI * height) / (Math.tan(fov / 2) * Math.max(width, height));
}

/**
 * Draws what is seen of a panorama into a box. `place` stands for that from one drawing to the next. False without a graphics
 * context: a part of the flat picture is drawn then.
 */
export function renderInlinePanoramaPreview(
  pen: CanvasRenderingContext2D,
  box: Box,
  panorama: SeenPanorama,
  place: object,
): boolean {
  const { a, b } = pen.getTransform();
  const scale = Math.min(Math.hypot(a, b), MOST / box.width);
  const [width, height] = [box.width, box.height].map((side) => Math.max(1, Math.round(side * scale))) as [
    number,
    number,
  ];
  const view = viewIn(place, panorama, width, height);
  if (view) pen.drawImage(view, box.x, box.y, box.width, box.height);
  else applyInlinePanoramaFallback(pen, box, panorama);
  return !!view;
}

function viewIn(place: object, panorama: SeenPanorama, width: number, height: number): HTMLCanvasElement | null {
  const last = kept.get(place);
  const isSame =
    last?.canvas.width === width &&
    last.canvas.height === height &&
    last.picture === panorama.picture &&
    JSON.stringify([last.look, last.turned]) === JSON.stringify([panorama.look, panorama.turned]);
  if (isSame) return last.canvas;
  const drawn = projected(panorama.picture, panorama.turned, panorama.look, { width, height });
  if (!drawn) return null;
  const canvas = last?.canvas ?? newCanvas(place);
  if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height });
  canvas.getContext('2d', { alpha: false })?.drawImage(drawn, 0, 0);
  kept.set(place, { ...panorama, canvas });
  return canvas;
}

/** Its memory can be lost together with the graphics card's. */
function newCanvas(place: object): HTMLCanvasElement {
  const canvas = document.createElement('canvas');
  canvas.addEventListener('contextlost', () => kept.delete(place));
  return canvas;
}

/** The flat picture, as high as its place, around what is looked at. It does not go on beyond its ends. */
function applyInlinePanoramaFallback(pen: CanvasRenderingContext2D, box: Box, panorama: SeenPanorama): void {
  const { picture, turned, look } = panorama;
  const size = pictureSize(picture);
  const seen = turnedSize(size, turned.rotation);
  const scale = Math.max(box.width / seen.width, box.height / seen.height);
  const over = Math.max(0, (seen.width * scale - box.width) / 2);
  const x = box.x + clamp((look.yaw / (2 * Math.PI)) * seen.width * scale, -over, over);
  const [a, b, c, d, e, f] = laidDown({ ...box, x }, size, turned, scale).getMatrix() as [
    number,
    number,
    number,
    number,
    number,
    number,
  ];
  pen.transform(a, b, c, d, e, f);
  const now = pen.getTransform();
  drawPicture(pen, picture, { x: 0, y: 0, width: 1, height: 1 }, Math.hypot(now.a, now.b));
}
