/** Chance that falls the same way each time. */

const SIZE = 256;

/** A row of numbers from 0 to 1, another one for each seed. */
export function chance(seed) {
  let state = seed;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), state | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

const table = Float32Array.from({ length: SIZE * SIZE }, chance(7));

/** The number of a cell of an endless grid. */
export function cell(x, y, layer = 0) {
  const mixed = Math.imul(x, 374761393) + Math.imul(y, 668265263) + Math.imul(layer, 1274126177);
  const once = Math.imul(mixed ^ (mixed >>> 13), 1274126177);
  return ((once ^ (once >>> 16)) >>> 0) / 2 ** 32;
}

/** From 0 to 1, and as smooth as hills. */
export function noise(x, y) {
  const [left, top] = [Math.floor(x), Math.floor(y)];
  const [u, v] = [smooth(x - left), smooth(y - top)];
  const [x0, x1] = [left & (SIZE - 1), (left + 1) & (SIZE - 1)];
  const [y0, y1] = [(top & (SIZE - 1)) * SIZE, ((top + 1) & (SIZE - 1)) * SIZE];
  const above = table[y0 + x0] + (table[y0 + x1] - table[y0 + x0]) * u;
  const below = table[y1 + x0] + (table[y1 + x1] - table[y1 + x0]) * u;
  return above + (below - above) * v;
}

/** The same with finer and finer detail; around 0.5. */
export function fbm(x, y, octaves = 5, gain = 0.5) {
  let [sum, weight, whole, px, py] = [0, 1, 0, x, y];
  for (let octave = 0; octave < octaves; octave += 1) {
    sum += weight * noise(px, py);
    whole += weight;
    weight *= gain;
    // Turned each time, or the grid would be seen.
    [px, py] = [1.6 * px + 1.2 * py + 17.3, -1.2 * px + 1.6 * py + 5.1];
  }
  return sum / whole;
}

/** Like `fbm`, with sharp ridges. */
export function ridged(x, y, octaves = 6) {
  let [sum, weight, whole, px, py, last] = [0, 1, 0, x, y, 1];
  for (let octave = 0; octave < octaves; octave += 1) {
    const ridge = (1 - Math.abs(2 * noise(px, py) - 1)) ** 2;
    sum += weight * ridge * last;
    whole += weight;
    last = Math.min(1, ridge * 1.4);
    weight *= 0.5;
    [px, py] = [1.6 * px + 1.2 * py + 17.3, -1.2 * px + 1.6 * py + 5.1];
  }
  return sum / whole;
}

function smooth(t) {
  return t * t * t * (t * (6 * t - 15) + 10);
}
