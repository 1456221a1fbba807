import { cell } from './noise.js';

/**
 * How far a line of sight goes until it meets land; null when it meets none. `heightAt` is told how far away the place is, and
 * how high the line is there: high above, it need not know exactly.
 */
export function meetLand(heightAt, from, direction, farthest, { first = 1, step = 0.012, fine = 0.35 } = {}) {
  const [ox, oy, oz] = from;
  const [dx, dy, dz] = direction;
  const above = (far) => oy + dy * far - heightAt(ox + dx * far, oz + dz * far, far, oy + dy * far);
  let [before, far] = [first, first];
  while (far < farthest) {
    const room = above(far);
    if (room < 0) return halved(above, before, far);
    before = far;
    far += Math.max(step * far, room * fine);
  }
  return null;
}

function halved(above, before, after) {
  let [near, far] = [before, after];
  for (let round = 0; round < 8; round += 1) {
    const middle = (near + far) / 2;
    if (above(middle) < 0) far = middle;
    else near = middle;
  }
  return far;
}

/** Which way the land faces: [x, y, z] of length 1. */
export function slopeAt(heightAt, x, z, far, reach = 0.002 * far + 0.2) {
  const across = heightAt(x - reach, z, far) - heightAt(x + reach, z, far);
  const along = heightAt(x, z - reach, far) - heightAt(x, z + reach, far);
  const length = Math.hypot(across, 2 * reach, along);
  return [across / length, (2 * reach) / length, along / length];
}

/** How high a forest of conifers stands above its ground, in metres; each tree has a place, a height and a width of its own. */
export function conifers(x, z, { apart = 7, height = 17 } = {}) {
  const [column, row] = [Math.floor(x / apart), Math.floor(z / apart)];
  let top = 0;
  for (let i = -1; i <= 1; i += 1) {
    for (let j = -1; j <= 1; j += 1) {
      const [u, v] = [column + i, row + j];
      const [tx, tz] = [(u + 0.15 + 0.7 * cell(u, v, 1)) * apart, (v + 0.15 + 0.7 * cell(u, v, 2)) * apart];
      const tall = height * (0.45 + 0.75 * cell(u, v, 3));
      const wide = apart * (0.42 + 0.2 * cell(u, v, 4));
      const away = Math.hypot(x - tx, z - tz) / wide;
      // Branches make the outline uneven.
      if (away < 1) top = Math.max(top, tall * (1 - away) ** 0.85 * (0.94 + 0.06 * Math.sin(40 * away + 9 * u)));
    }
  }
  return top;
}
