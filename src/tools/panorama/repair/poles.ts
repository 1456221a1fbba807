import { clamp } from '../../../contract/numbers';
import { drawn, emptyCanvas, fittedSize } from '../../../shell/workers/off-screen';
import { type PixelCanvas, penOf, pixelsOf } from './pixels';

/*
 * The upper and the lower end of a panorama, of which every row is as long as its equator, seen as flat pictures: from the
 * middle of the sphere, straight up and straight down. Angles are in degrees, and measured from the pole.
 */

/** How much is seen of a pole. */
export const DEFAULT_FOV = 70;
/** How far from the pole a repair reaches. */
export const DEFAULT_RADIUS = 12;

const POLES = ['top', 'bottom'] as const;
type Pole = (typeof POLES)[number];

/** Views are drawn from a panorama of at most so many pixels on its longer side. */
const MOST_EDGE = 4096;

/** What marks the part to repaint. A trace of the picture shows through, and on any ground it is told from that. */
const MARK = 'rgb(255 59 48 / 0.9)';

interface PoleView {
  size?: number;
  fov?: number;
}

interface PoleCap {
  radius?: number;
  fov?: number;
}

type PoleSheet = PoleView & PoleCap;

/** Where each pixel of a view lies on the plane that touches the sphere at the pole, and how far from the pole, in radians. */
interface PoleCoordinates {
  cx: Float32Array;
  cy: Float32Array;
  angle: Float32Array;
  /** Of half the view. */
  extent: number;
}

export function poleCoordinates(pole: string, size: number, fov = DEFAULT_FOV): PoleCoordinates {
  checkedPole(pole);
  const extent = Math.tan(radians(fov) / 2);
  const [cx, cy, angle] = [new Float32Array(size * size), new Float32Array(size * size), new Float32Array(size * size)];
  for (let row = 0, at = 0; row < size; row++) {
    const y = ((2 * (row + 0.5)) / size - 1) * extent;
    for (let column = 0; column < size; column++, at++) {
      const x = ((2 * (column + 0.5)) / size - 1) * extent;
      cx[at] = x;
      cy[at] = y;
      angle[at] = Math.atan(Math.sqrt(x * x + y * y));
    }
  }
  return { cx, cy, angle, extent };
}

/** For each pixel of a view, 255 where it is to be repaired, and 0 elsewhere. */
export function createPoleMask(size: number, radius = DEFAULT_RADIUS, fov = DEFAULT_FOV): Uint8Array {
  const limit = radians(radius);
  const { angle } = poleCoordinates('top', size, fov);
  const mask = new Uint8Array(angle.length);
  for (let at = 0; at < mask.length; at++) mask[at] = (angle[at] ?? 0) < limit ? 255 : 0;
  return mask;
}

/** The view of one pole. */
export function projectPole(panorama: PixelCanvas, pole: string, options: PoleView = {}): OffscreenCanvas {
  return viewOf(projectionSource(panorama), checkedPole(pole), viewSize(options), viewAngle(options));
}

/**
 * Both poles side by side, the upper one on the left, for models that paint: the views, a mask that is white where they are to
 * be repaired, and the views with that part in red.
 */
export function createPoleRepairSheet(
  panorama: PixelCanvas,
  options: PoleSheet = {},
): { sheet: OffscreenCanvas; mask: OffscreenCanvas; overlay: OffscreenCanvas } {
  const [size, fov] = [viewSize(options), viewAngle(options)];
  const source = projectionSource(panorama);
  const cap = createPoleMask(size, capRadius(options), fov);
  const [sheet, mask, overlay] = [sheetCanvas(size), sheetCanvas(size), sheetCanvas(size)];
  const [white, red] = [paintMask(cap, size), paintMask(cap, size, { transparentOutside: true })];
  tint(red, MARK);
  for (const [place, pole] of POLES.entries()) {
    sheet.context.drawImage(viewOf(source, pole, size, fov), place * size, 0);
    mask.context.drawImage(white, place * size, 0);
  }
  overlay.context.drawImage(sheet.canvas, 0, 0);
  for (const place of POLES.keys()) overlay.context.drawImage(red, place * size, 0);
  return { sheet: sheet.canvas, mask: mask.canvas, overlay: overlay.canvas };
}

/** The two views of a sheet that comes back in any size. */
export function splitRepairSheet(sheet: CanvasImageSource, size: number): Record<Pole, OffscreenCanvas> {
  const whole = drawn(sheet, { width: 2 * size, height: size });
  const half = (place: number) => {
    const { canvas, context } = emptyCanvas({ width: size, height: size });
    context.drawImage(whole, -place * size, 0);
    return canvas;
  };
  return { top: half(0), bottom: half(1) };
}

/** Puts the middle of a repaired view back where it comes from. Its outline is soft, and nothing beyond it changes. */
export function compositePole<Target extends PixelCanvas>(
  panorama: Target,
  repaired: PixelCanvas,
  pole: string,
  options: PoleCap = {},
): Target {
  const isTop = checkedPole(pole) === 'top';
  const { width: size } = repaired;
  if (!size || size !== repaired.height) throw new Error('修复极点图必须为正方形');
  const radius = capRadius(options);
  const [limit, feather] = [radians(radius), radians(Math.max(2, radius / 6))];
  const extent = Math.tan(radians(viewAngle(options)) / 2);
  const { width, height } = panorama;
  const rows = Math.min(height, Math.ceil((height * radius) / 180));
  const context = penOf(panorama);
  const first = isTop ? 0 : height - rows;
  const band = context.getImageData(0, first, width, rows);
  const view = pixelsOf(repaired);

  const longitudes = Float64Array.from({ length: width }, (_, x) => ((x + 0.5) / width - 0.5) * 2 * Math.PI);
  const [cos, sin] = [longitudes.map(Math.cos), longitudes.map(Math.sin)];
  const colour = new Float64Array(4);
  for (let row = 0; row < rows; row++) {
    const distance = ((row + 0.5) * Math.PI) / height;
    if (distance >= limit) break;
    const weight = smoothstep(clamp((limit - distance) / feather, 0, 1));
    const reach = (Math.tan(distance) / extent) * (size / 2);
    let at = 4 * width * (isTop ? row : rows - 1 - row);
    for (let x = 0; x < width; x++, at += 4) {
      const across = reach * (sin[x] ?? 0);
      const down = reach * (cos[x] ?? 0) * (isTop ? -1 : 1);
      sampleBilinear(view, across + size / 2 - 0.5, down + size / 2 - 0.5, false, colour);
      for (let channel = 0; channel < 3; channel++) {
        const old = band.data[at + channel] ?? 0;
        band.data[at + channel] = Math.round(old * (1 - weight) + (colour[channel] ?? 0) * weight);
      }
    }
  }
  context.putImageData(band, 0, first);
  return panorama;
}

/** Puts the middles of both repaired views of a sheet back where they come from, as `compositePole` does. */
export function compositePoleSheet<Target extends PixelCanvas>(
  panorama: Target,
  sheet: CanvasImageSource,
  options: PoleSheet = {},
): Target {
  const views = splitRepairSheet(sheet, viewSize(options));
  for (const pole of POLES) compositePole(panorama, views[pole], pole, options);
  return panorama;
}

function viewOf(source: ImageData, pole: Pole, size: number, fov: number): OffscreenCanvas {
  const { width, height } = source;
  const { cx, cy, angle } = poleCoordinates(pole, size, fov);
  const { canvas, context } = emptyCanvas({ width: size, height: size });
  const view = context.createImageData(size, size);
  const colour = new Float64Array(4);
  const sign = pole === 'top' ? -1 : 1;
  for (let at = 0; at < angle.length; at++) {
    const longitude = Math.atan2(cx[at] ?? 0, sign * (cy[at] ?? 0));
    const x = (longitude / (2 * Math.PI) + 0.5) * width - 0.5;
    const y = ((angle[at] ?? 0) / Math.PI) * height - 0.5;
    sampleBilinear(source, x, pole === 'top' ? y : height - 1 - y, true, colour);
    for (let channel = 0; channel < 4; channel++) view.data[4 * at + channel] = Math.round(colour[channel] ?? 0);
  }
  context.putImageData(view, 0, 0);
  return canvas;
}

/** The colour between four pixels. Beyond a side lies the picture's other one where it `wraps`, and its border elsewhere. */
function sampleBilinear(picture: ImageData, x: number, y: number, wraps: boolean, colour: Float64Array): void {
  const { data, width, height } = picture;
  const left = Math.floor(x);
  const above = Math.floor(y);
  const toRight = x - left;
  const toBelow = y - above;
  const x0 = wraps ? (left + width) % width : clamp(left, 0, width - 1);
  const x1 = wraps ? (left + 1 + width) % width : clamp(left + 1, 0, width - 1);
  const y0 = clamp(above, 0, height - 1) * width;
  const y1 = clamp(above + 1, 0, height - 1) * width;
  for (let channel = 0; channel < 4; channel++) {
    const upper = (data[4 * (y0 + x0) + channel] ?? 0) * (1 - toRight) + (data[4 * (y0 + x1) + channel] ?? 0) * toRight;
    const lower = (data[4 * (y1 + x0) + channel] ?? 0) * (1 - toRight) + (data[4 * (y1 + x1) + channel] ?? 0) * toRight;
    colour[channel] = upper * (1 - toBelow) + lower * toBelow;
  }
}

function projectionSource(panorama: PixelCanvas): ImageData {
  const { width, height } = panorama;
  if (!width || !height) throw new Error('全景图片尺寸不可用');
  const size = fittedSize(panorama, MOST_EDGE);
  const source = size.width === width && size.height === height ? panorama : drawn(panorama, size);
  return pixelsOf(source);
}

/** A mask as a picture: white on black, or on nothing. */
function paintMask(cap: Uint8Array, size: number, { transparentOutside = false } = {}): OffscreenCanvas {
  const { canvas, context } = emptyCanvas({ width: size, height: size });
  const pixels = context.createImageData(size, size);
  for (let at = 0; at < cap.length; at++) {
    const value = cap[at] ?? 0;
    pixels.data.fill(value, 4 * at, 4 * at + 3);
    pixels.data[4 * at + 3] = transparentOutside ? value : 255;
  }
  context.putImageData(pixels, 0, 0);
  return canvas;
}

function tint(canvas: OffscreenCanvas, colour: string): void {
  const context = penOf(canvas);
  context.globalCompositeOperation = 'source-in';
  context.fillStyle = colour;
  context.fillRect(0, 0, canvas.width, canvas.height);
}

function sheetCanvas(size: number) {
  return emptyCanvas({ width: 2 * size, height: size });
}

function checkedPole(pole: string): Pole {
  const known = POLES.find((each) => each === pole);
  if (!known) throw new Error('未知极点');
  return known;
}

function viewSize({ size }: PoleView): number {
  return clamp(Math.round(Number(size) || 1024), 256, 2048);
}

function viewAngle({ fov }: PoleView): number {
  return clamp(Number(fov) || DEFAULT_FOV, 40, 110);
}

function capRadius({ radius }: PoleCap): number {
  return clamp(Number(radius) || DEFAULT_RADIUS, 6, 24);
}

function radians(degrees: number): number {
  return (degrees * Math.PI) / 180;
}

function smoothstep(value: number): number {
  return value * value * (3 - 2 * value);
}
