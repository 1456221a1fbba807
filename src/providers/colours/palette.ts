import { clamp } from '../../contract/numbers';
import { hslToRgb, rgbToHsl } from './hsl';
import { type LabStats, labStats, labToRgb, rgbToLab } from './lab';
import { type Pixels, repainted, type Triple, toChannel, VISIBLE } from './pixels';

/** Edges that are half transparent are tinted too, though they do not count for what a picture looks like. */
const TINTED = 16;

/** A copy of a picture that has moved towards the colours of another, by a share of the way. */
export function matchPalettePixels(source: Pixels, from: LabStats, to: LabStats, strength = 0.68): Pixels {
  const amount = clamp(strength, 0, 1);
  const mover = (axis: 0 | 1 | 2) => {
    const scale = clamp(to[axis].deviation / Math.max(0.5, from[axis].deviation), 0.45, 1.8);
    const [start, end] = [from[axis].mean, to[axis].mean];
    return (value: number) => value + (end + (value - start) * scale - value) * amount;
  };
  const [lightness, greenToRed, blueToYellow] = [mover(0), mover(1), mover(2)];
  return repainted(source, VISIBLE, (red, green, blue) => {
    const [l, a, b] = rgbToLab(red, green, blue);
    return labToRgb(lightness(l), greenToRed(a), blueToYellow(b));
  });
}

export interface Tinting {
  /** Those of the source, when they are known. */
  sourceStats?: LabStats;
  /** The share of the strength that changes the lightness. */
  lightnessStrength?: number;
  /** In degrees. */
  hueShift?: number;
  /** A factor, from 0 to 2. */
  saturation?: number;
  /** From -0.5 to 0.5. */
  lightnessOffset?: number;
}

/**
 * A copy of a picture whose mean colour has moved towards the target, `#` or not, and in which every pixel is as far
 * from the mean as before.
 */
export function tintPixels(source: Pixels, target: string, strength?: number, options: Tinting = {}): Pixels {
  const goal = parseColour(target);
  if (!goal) return new Uint8ClampedArray(source);
  const { sourceStats: [l, a, b] = labStats(source), lightnessStrength = 0.55 } = options;
  const amount = clamp(strength || 0.72, 0, 1);
  const [goalL, goalA, goalB] = rgbToLab(...goal);
  const moveL = (goalL - l.mean) * clamp(lightnessStrength, 0, 1) * amount;
  const [moveA, moveB] = [(goalA - a.mean) * amount, (goalB - b.mean) * amount];
  const adjust = adjustment(options);
  return repainted(source, TINTED, (...pixel) => {
    const lab = rgbToLab(...pixel);
    return adjust(labToRgb(lab[0] + moveL, lab[1] + moveA, lab[2] + moveB));
  });
}

/** What the user has set by hand, done to one colour. */
function adjustment({ hueShift, saturation = 1, lightnessOffset = 0 }: Tinting): (colour: Triple) => Triple {
  const turn = clamp(hueShift || 0, -180, 180) / 360;
  const factor = clamp(saturation, 0, 2);
  const offset = clamp(lightnessOffset, -0.5, 0.5);
  return ([red, green, blue]) => {
    const [hue, share, lightness] = rgbToHsl(toChannel(red) / 255, toChannel(green) / 255, toChannel(blue) / 255);
    const adjusted = hslToRgb(hue + turn, clamp(share * factor, 0, 1), clamp(lightness + offset, 0, 1));
    return [toChannel(adjusted[0] * 255), toChannel(adjusted[1] * 255), toChannel(adjusted[2] * 255)];
  };
}

/** Red, green and blue of a colour that is written in six digits, with `#` or without; null for any other text. */
export function parseColour(text: string): Triple | null {
  const [, digits] = /^\s*#?([\da-f]{6})\s*$/i.exec(text) ?? [];
  if (!digits) return null;
  const value = Number.parseInt(digits, 16);
  return [value >> 16, (value >> 8) & 255, value & 255];
}
