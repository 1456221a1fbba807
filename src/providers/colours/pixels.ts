import { clamp } from '../../contract/numbers';
/** Pixels as a canvas has them: red, green, blue and alpha, each from 0 to 255. */
export type Pixels = Uint8ClampedArray<ArrayBuffer>;

export type Triple = [number, number, number];

/** A pixel with less alpha says nothing of a picture's colours. */
export const VISIBLE = 32;

/** Goes through the pixels that have at least so much alpha. `at` is the place of a pixel's first value. */
export function eachPixel(
  pixels: Pixels,
  leastAlpha: number,
  run: (red: number, green: number, blue: number, at: number) => void,
): void {
  for (let at = 0; at + 3 < pixels.length; at += 4) {
    if ((pixels[at + 3] ?? 0) >= leastAlpha) run(pixels[at] ?? 0, pixels[at + 1] ?? 0, pixels[at + 2] ?? 0, at);
  }
}

/** A copy in which each of those pixels has another colour. The array itself rounds the values and keeps them in range. */
export function repainted(
  pixels: Pixels,
  leastAlpha: number,
  colour: (red: number, green: number, blue: number) => Triple,
): Pixels {
  const copy = new Uint8ClampedArray(pixels);
  eachPixel(pixels, leastAlpha, (red, green, blue, at) => {
    const [r, g, b] = colour(red, green, blue);
    // One by one: to set all three at once takes forty times as long.
    copy[at] = r;
    copy[at + 1] = g;
    copy[at + 2] = b;
  });
  return copy;
}

/** Halves go up. */
export function toChannel(value: number): number {
  return clamp(Math.round(value), 0, 255);
}
