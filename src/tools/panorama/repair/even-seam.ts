import type { Size } from '../../../canvas/stage/media/pictures';
import { emptyCanvas } from '../../../shell/workers/off-screen';

/**
 * How the seam is evened out: close to it, or so far around it that even a large step is not seen any more, and finer where
 * it changes from top to bottom.
 */
export type SeamMode = 'quick' | 'advanced';

/** A part of the step between the two ends. */
interface Layer {
  /** How far from the seam it is spread, as a part of the picture's width, and in pixels at least. */
  reach: number;
  least: number;
  /** How many rows above and below count for the step of a row, as a part of the width: more than the tiles of a floor have. */
  rows: number;
}

const LAYERS: Readonly<Record<SeamMode, readonly [Layer, ...Layer[]]>> = {
  quick: [{ reach: 0.028, least: 18, rows: 0.05 }],
  advanced: [
    { reach: 0.25, least: 24, rows: 0.1 },
    { reach: 0.045, least: 24, rows: 0.04 },
  ],
};

/**
 * The ends differ in how long they were exposed, and in what light: each by so many times, in bright parts and in dark ones.
 * Those that differ by more show two things beside each other, such as a cupboard before a wall.
 */
const MOST = Math.log(1.6);

/** What is as dark as this is mostly noise. */
const DARK = 8;

/** No pixel changes by so little. */
const UNSEEN = 0.0015;

const CHANNELS = [0, 1, 2];

/**
 * Evens out the step of colour where the two ends of a panorama meet, in the panorama itself. Where they match, nothing
 * changes, and neither does anything further away than the step is spread.
 */
export function repairPanoramaSeam(panorama: OffscreenCanvas, mode: SeamMode): void {
  const { width, height } = panorama;
  const reach = reachOf(LAYERS[mode][0], width);
  const context = panorama.getContext('2d');
  if (!context || !reach) return;
  const right = context.getImageData(0, 0, reach, height);
  const left = context.getImageData(width - reach, 0, reach, height);
  evenOut(left, right, mode, width);
  context.putImageData(right, 0, 0);
  context.putImageData(left, width - reach, 0);
}

/** A picture with its seam in the middle, where it can be seen, at most `edge` pixels wide. */
export function withSeamInMiddle(panorama: CanvasImageSource & Size, edge: number): OffscreenCanvas {
  const scale = Math.min(1, edge / panorama.width);
  const half = Math.max(1, Math.round((panorama.width * scale) / 2));
  const size = { width: 2 * half, height: Math.max(1, Math.round(panorama.height * scale)) };
  const { canvas, context } = emptyCanvas(size);
  context.drawImage(panorama, -half, 0, size.width, size.height);
  context.drawImage(panorama, half, 0, size.width, size.height);
  return canvas;
}

function evenOut(left: ImageData, right: ImageData, mode: SeamMode, width: number): void {
  const { width: reach, height } = left;
  const columns = Math.min(reach, Math.max(1, Math.round(width / 900)));
  const stepAt = (y: number, channel: number) => {
    const end = (side: ImageData, first: number) =>
      middleOf(
        Float64Array.from({ length: columns }, (_, place) =>
          Math.log((side.data[4 * (y * reach + first + place) + channel] ?? 0) + DARK),
        ),
      );
    return end(right, 0) - end(left, reach - columns);
  };
  const isSilent = Array.from({ length: height }, (_, y) => {
    const isDark = CHANNELS.every((each) => (right.data[4 * y * reach + each] ?? 0) < 3 * DARK);
    return isDark || CHANNELS.some((each) => Math.abs(stepAt(y, each)) > MOST);
  });
  for (const channel of CHANNELS) {
    let rest = Float64Array.from(isSilent, (silent, y) => (silent ? Number.NaN : stepAt(y, channel)));
    const layers = LAYERS[mode].map((layer) => {
      const steps = usualSteps(rest, Math.max(2, Math.round(layer.rows * width)));
      rest = rest.map((step, y) => step - (steps[y] ?? 0));
      const far = reachOf(layer, width);
      return { steps, share: Float64Array.from({ length: reach }, (_, away) => fading((away + 0.5) / far) / 2) };
    });
    for (let y = 0; y < height; y++) {
      for (let away = 0; away < reach; away++) {
        let change = 0;
        for (const { steps, share } of layers) change += (steps[y] ?? 0) * (share[away] ?? 0);
        if (Math.abs(change) < UNSEEN) continue;
        const times = Math.exp(change);
        lighten(left.data, 4 * (y * reach + reach - 1 - away) + channel, times);
        lighten(right.data, 4 * (y * reach + away) + channel, 1 / times);
      }
    }
  }
}

/** Pixels hold whole numbers from 0 to 255, and round to them by themselves. */
function lighten(data: ImageData['data'], at: number, times: number): void {
  data[at] = ((data[at] ?? 0) + DARK) * times - DARK;
}

/** From 1 at the seam to 0 at the end of the part over which the step is spread. */
function fading(place: number): number {
  return place > 1 ? 0 : 1 - place * place * (3 - 2 * place);
}

/** The step that is usual around each row. Those that are no number say nothing. */
function usualSteps(steps: Float64Array, rows: number): Float64Array {
  const gap = Math.max(1, Math.round(rows / 4));
  const knots = Array.from({ length: Math.ceil(steps.length / gap) + 1 }, (_, knot) =>
    middleOf(steps.subarray(Math.max(0, knot * gap - rows), knot * gap + rows + 1)),
  );
  return steps.map((_, y) => {
    const [knot, beyond] = [Math.floor(y / gap), (y % gap) / gap];
    return (knots[knot] ?? 0) * (1 - beyond) + (knots[knot + 1] ?? 0) * beyond;
  });
}

/** The mean of the middle half: what repeats evens out, and what is seen in a few places only does not count. */
function middleOf(steps: Float64Array): number {
  const sorted = steps.filter((step) => !Number.isNaN(step)).sort();
  const middle = sorted.subarray(Math.floor(sorted.length / 4), Math.ceil((3 * sorted.length) / 4));
  return middle.length ? middle.reduce((sum, step) => sum + step, 0) / middle.length : 0;
}

function reachOf({ reach, least }: Layer, width: number): number {
  return Math.min(Math.max(least, Math.round(reach * width)), Math.floor(width / 2));
}
