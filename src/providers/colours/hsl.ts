/*
 * Converts colours between RGB and HSL, with hue counted in whole turns, so that hue, saturation
 * and lightness can be adjusted separately in between.
 */
import type { Triple } from './pixels';

/** Hue, saturation and lightness; all values from 0 to 1. */
export function rgbToHsl(red: number, green: number, blue: number): Triple {
  const [most, least] = [Math.max(red, green, blue), Math.min(red, green, blue)];
  const lightness = (most + least) / 2;
  const range = most - least;
  // Grey has no hue, and dividing by the range would fail.
  if (range === 0) return [0, 0, lightness];
  const saturation = range / (lightness > 0.5 ? 2 - most - least : most + least);
  // Adding 6 keeps the hue from going negative; pure red gives 1, not 0, and orange slightly more,
  // which hslToRgb wraps.
  if (most === red) return [((green - blue) / range + 6) / 6, saturation, lightness];
  return [(most === green ? (blue - red) / range + 2 : (red - green) / range + 4) / 6, saturation, lightness];
}

/** The hue may lie outside of its turn. */
export function hslToRgb(hue: number, saturation: number, lightness: number): Triple {
  const reach = saturation * Math.min(lightness, 1 - lightness);
  const channel = (twelfths: number) => {
    // The remainder keeps its sign in JavaScript, so -3 becomes 9 only through the added 12.
    const place = (((twelfths + hue * 12) % 12) + 12) % 12;
    return lightness - reach * Math.max(-1, Math.min(place - 3, 9 - place, 1));
  };
  return [channel(0), channel(8), channel(4)];
}
