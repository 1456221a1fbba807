/*
 * Converts between sRGB channels and the Lab space, and sums a picture up as mean and deviation on
 * each Lab axis. The way in goes from channel to linear light, then to XYZ relative to a white
 * point, then to Lab; the way back undoes these steps in reverse. Both directions must keep
 * matching constants, or a colour would shift on a round trip.
 */
import { eachPixel, type Pixels, type Triple, VISIBLE } from './pixels';

/** How a picture lies on one axis of the Lab space. */
interface AxisStats {
  mean: number;
  deviation: number;
}

/** Lightness, green to red, and blue to yellow. */
export type LabStats = [AxisStats, AxisStats, AxisStats];

/** The light that each channel value stands for. */
const LIGHT = Float64Array.from({ length: 256 }, (_, value) => lightOf(value));

export function rgbToLab(red: number, green: number, blue: number): Triple {
  // The table answers for whole values from 0 to 255; anything else misses it and is calculated.
  const [r, g, b] = [LIGHT[red] ?? lightOf(red), LIGHT[green] ?? lightOf(green), LIGHT[blue] ?? lightOf(blue)];
  const x = perceived((0.4124 * r + 0.3576 * g + 0.1805 * b) / 0.95047);
  const y = perceived(0.2126 * r + 0.7152 * g + 0.0722 * b);
  const z = perceived((0.0193 * r + 0.1192 * g + 0.9505 * b) / 1.08883);
  return [116 * y - 16, 500 * (x - y), 200 * (y - z)];
}

/** The channels of a colour that no screen has lie below 0 or above 255. */
export function labToRgb(lightness: number, a: number, b: number): Triple {
  // Undoes 116 * y - 16 first, because the other two axes are stored as differences from this
  // value.
  const middle = (lightness + 16) / 116;
  const x = 0.95047 * physical(middle + a / 500);
  const y = physical(middle);
  const z = 1.08883 * physical(middle - b / 200);
  return [
    channelOf(3.2406 * x - 1.5372 * y - 0.4986 * z),
    channelOf(-0.9689 * x + 1.8758 * y + 0.0415 * z),
    channelOf(0.0557 * x - 0.204 * y + 1.057 * z),
  ];
}

/** Zeros when no pixel counts. */
export function labStats(pixels: Pixels): LabStats {
  const sum = { l: 0, a: 0, b: 0, ll: 0, aa: 0, bb: 0 };
  let count = 0;
  eachPixel(pixels, VISIBLE, (red, green, blue) => {
    const [l, a, b] = rgbToLab(red, green, blue);
    sum.l += l;
    sum.a += a;
    sum.b += b;
    sum.ll += l * l;
    sum.aa += a * a;
    sum.bb += b * b;
    count += 1;
  });
  // The deviation comes from the mean of the squares less the square of the mean: for 40 and 60
  // that is 2600 - 2500 = 100, so 10. Rounding can push a flat picture slightly below zero, which
  // would make the root NaN.
  const axis = (total: number, squares: number): AxisStats => {
    const mean = total / Math.max(1, count);
    return { mean, deviation: Math.sqrt(Math.max(0, squares / Math.max(1, count) - mean * mean)) };
  };
  return [axis(sum.l, sum.ll), axis(sum.a, sum.aa), axis(sum.b, sum.bb)];
}

function lightOf(value: number): number {
  const share = value / 255;
  return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
}

/**
 * Negative light takes the linear branch, as a fractional power of it would be NaN.
 */
function channelOf(light: number): number {
  return 255 * (light <= 0.0031308 ? 12.92 * light : 1.055 * light ** (1 / 2.4) - 0.055);
}

function perceived(value: number): number {
  return value > 0.008856 ? Math.cbrt(value) : 7.787 * value + 16 / 116;
}

/**
 * The limit is tested on the cube, the same side on which perceived tests it: 0.5 gives 0.125,
 * whose cube root is 0.5 again.
 */
function physical(value: number): number {
  const cube = value * value * value;
  return cube > 0.008856 ? cube : (value - 16 / 116) / 7.787;
}
