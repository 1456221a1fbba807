/** Pixels that lie together, as pairs of the first one and the one behind the last, counted row by row. */
export type Runs = Uint32Array;

/** The largest difference of each colour that still counts as the same, at the full tolerance. */
const MOST = 120;

/** All that hangs together with a pixel and has its colour, more or less: `tolerance` goes from 0 to 100. */
export function sameColourAround(
  { data, width, height }: ImageData,
  { x, y }: { x: number; y: number },
  tolerance: number,
): Runs {
  const [column, row] = [Math.floor(x), Math.floor(y)];
  if (column < 0 || row < 0 || column >= width || row >= height) return new Uint32Array();
  const seed = 4 * (row * width + column);
  const [red = 0, green = 0, blue = 0] = data.subarray(seed, seed + 3);
  const furthest = 3 * ((tolerance / 100) * MOST) ** 2;
  const isTaken = new Uint8Array(width * height);
  const isFree = (at: number) => {
    if (isTaken[at]) return false;
    const [r, g, b] = [Number(data[4 * at]) - red, Number(data[4 * at + 1]) - green, Number(data[4 * at + 2]) - blue];
    return r * r + g * g + b * b <= furthest;
  };
  const runs: number[] = [];
  const waiting = [row * width + column];
  for (let at = waiting.pop(); at !== undefined; at = waiting.pop()) {
    if (!isFree(at)) continue;
    const line = at - (at % width);
    let [start, end] = [at, at + 1];
    while (start > line && isFree(start - 1)) start--;
    while (end < line + width && isFree(end)) end++;
    isTaken.fill(1, start, end);
    runs.push(start, end);
    for (const beside of [-width, width]) {
      if (line + beside < 0 || line + beside >= width * height) continue;
      // One pixel stands for all that are free beside it.
      for (let place = start + beside, wasFree = false; place < end + beside; place++) {
        const isNow = isFree(place);
        if (isNow && !wasFree) waiting.push(place);
        wasFree = isNow;
      }
    }
  }
  return Uint32Array.from(runs);
}
