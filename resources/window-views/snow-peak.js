/*
 * Works out the colour seen along one line of sight over wooded foothills to a snowy massif.
 * `seen` finds the distance with `meetLand`, takes slope, shade and surface there, and blends the
 * lit result into the blue of the distance. `land` adds trees to the bare `ground`, and the
 * difference between the two tells `surface` what was hit.
 */
import { added, between, filtered, mix, scaled } from './colours.js';
import { conifers, meetLand, slopeAt } from './land.js';
import { fbm, noise, ridged } from './noise.js';

const EYE = [0, 330, 0];
const SUN = [-0.8, 0.42, -0.43];

function ground(x, z) {
  const near = 130 + 170 * fbm(x / 520 + 1, z / 520, 5) - 0.05 * z;
  const massif = between(1800, 5200, z);
  const peak = 1500 * Math.exp(-(((x - 500) / 1500) ** 2) - ((z - 6200) / 1500) ** 2);
  const second = 900 * Math.exp(-(((x + 2100) / 1100) ** 2) - ((z - 6600) / 1300) ** 2);
  const rock = ridged(x / 1900 + 2.6, z / 1900 + 7.1, 8);
  return near * (1 - massif) + massif * (120 + (peak + second) * (0.55 + 0.75 * rock) + 620 * rock);
}

function land(x, z, far, y = 0) {
  const height = ground(x, z);
  if (far > 2600 || z > 2300) return height;
  // More than 26 above the ground, no tree of height 18 is in reach, so the costly `conifers` is
  // skipped and a height of 22 above ground stands in.
  return y - height > 26 ? height + 22 : height + conifers(x, z, { apart: 8, height: 18 }) * wooded(x, z);
}

function wooded(x, z) {
  return between(0.42, 0.55, noise(x / 130 + 3, z / 130));
}

export const view = {
  lens: 0.52,
  pitch: 0.1,
  exposure: 0.8,
  seen(direction) {
    const far = meetLand(land, EYE, direction, 14000, { first: 140, step: 0.004, fine: 0.4 });
    const above = sky(direction);
    if (far === null) return above;
    const point = EYE.map((value, place) => value + direction[place] * far);
    const [x, y, z] = point;
    const slope = slopeAt(land, x, z, far);
    const up = y - ground(x, z);
    const isShaded =
      far > 1200 && meetLand(land, [x, y + 4, z], SUN, 2600, { first: 20, step: 0.03, fine: 0.7 }) !== null;
    const sun = Math.max(0, slope[0] * SUN[0] + slope[1] * SUN[1] + slope[2] * SUN[2]) * (isShaded ? 0 : 1);
    const light = added(scaled([1.25, 1.16, 1.05], sun), scaled([0.17, 0.26, 0.43], 0.4 + 0.6 * slope[1]));
    return mix(filtered(surface(x, z, up, slope[1]), light), [0.42, 0.56, 0.76], 1 - Math.exp(-far / 21000));
  },
};

function surface(x, z, up, facing) {
  if (up > 0.6) return mix([0.05, 0.08, 0.07], [0.6, 0.66, 0.7], between(0.4, 0.8, facing) * 0.3);
  const rough = fbm(x / 60, z / 60, 4);
  // Flat ground holds snow, and roughness shifts the limit: a facing of 0.6 with rough 0.8 gives
  // 0.705, all snow; with rough 0.2 it gives 0.495, bare rock.
  return mix([0.17, 0.17, 0.18], [0.86, 0.89, 0.93], between(0.5, 0.68, facing + 0.35 * (rough - 0.5)));
}

function sky([x, y, z]) {
  const cloud = between(0.55, 0.8, fbm((1.2 * x) / (y + 0.12), (3 * z) / (y + 0.12) + 4, 6));
  return mix(mix([0.6, 0.74, 0.9], [0.11, 0.26, 0.55], between(0, 0.5, y)), [0.95, 0.97, 1], 0.5 * cloud);
}
