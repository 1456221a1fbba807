/*
 * Answers the light from a direction over wooded ridges in mist. `seen` lets `meetLand` walk along
 * the line until it goes under `forest`, which is `ground` with trees on it, then shades that
 * place by its slope and its height in the trees. `misty` comes last and covers the result, taking
 * on the colour of the sky far away.
 */
import { between, mix, scaled } from './colours.js';
import { conifers, meetLand, slopeAt } from './land.js';
import { fbm, noise } from './noise.js';

const EYE = [0, 230, 0];
const MIST = [0.56, 0.63, 0.64];

/** How far away each ridge is, how high it rises, and where along it the peak stands. */
const RIDGES = [
  [330, 175, -260, 230],
  [760, 265, 420, 420],
  [1500, 400, -520, 700],
  [2700, 560, 700, 1100],
  [4600, 800, -900, 1900],
];

function ground(x, z) {
  let height = 0;
  for (const [away, peak, middle, width] of RIDGES) {
    // Loses nothing: the bend moves a ridge by at most 0.08 of `away` and its side reaches 0.42,
    // together 0.5.
    if (Math.abs(z - away) > 0.51 * away) continue;
    const bend = away * (1 + 0.16 * (noise(x / (0.6 * away) + away, 3.3) - 0.5));
    const across = Math.max(0, 1 - Math.abs(z - bend) / (0.42 * away));
    const along = 0.45 + 0.55 * Math.exp(-(((x - middle) / width) ** 2));
    const rough = 0.8 + 0.4 * fbm(x / (0.22 * away) + away, z / (0.3 * away), 4);
    // The highest ridge wins; they are not added up.
    height = Math.max(height, peak * along * rough * across ** 0.8);
  }
  return height;
}

function forest(x, z, far, y = 0) {
  const land = ground(x, z);
  // High over the land, a cheap answer will do. It must stay above the highest tree, 20.4, or the
  // walk could step into the wood unseen.
  if (y - land > 30) return land + 24;
  return far < 2200 ? land + conifers(x, z) : land + 10 * noise(x / 9, z / 9);
}

export const view = {
  lens: 0.6,
  pitch: 0.02,
  exposure: 0.9,
  seen(direction) {
    const far = meetLand(forest, EYE, direction, 6500, { first: 120, step: 0.006, fine: 0.4 });
    const above = sky(direction);
    if (far === null) return above;
    const [x, y, z] = EYE.map((value, place) => value + direction[place] * far);
    const up = y - ground(x, z);
    // No height is passed on here, so `forest` answers with its trees, not with the flat 24.
    const [, facing] = slopeAt(forest, x, z, far, 0.8);
    const leaves = mix([0.03, 0.07, 0.045], [0.085, 0.125, 0.055], noise(x / 30, z / 30));
    const lit = scaled(leaves, (0.2 + 1.1 * between(1, 14, up)) * (0.5 + 0.8 * facing));
    return mix(lit, mix(MIST, above, between(2500, 6500, far)), misty(x, y, z, far));
  },
};

/** Mist lies between the ridges, and all air is a little dim. */
function misty(x, y, z, far) {
  const thin = 1 - Math.exp(-((far / 3900) ** 1.1));
  const top = 40 + 0.07 * z + 90 * fbm(x / 500 + 9, z / 420, 4);
  return Math.min(0.98, thin + (1 - thin) * 0.95 * between(top + 70, top - 40, y));
}

function sky([x, y, z]) {
  const cloud = fbm((2 * x) / (y + 0.3), (3 * z) / (y + 0.3), 5);
  return scaled(mix([0.74, 0.78, 0.78], [0.5, 0.57, 0.62], between(0.05, 0.45, y)), 0.8 + 0.4 * cloud);
}
