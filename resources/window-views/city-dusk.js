/*
 * Answers what light comes from a direction over a city at dusk, in the form `photograph` takes.
 * `seen` asks `meet` for the first house or ground on the line, colours that point with `surface`,
 * and fades it into `air` with distance; where nothing is met, `sky` answers. Haze, sky and the
 * panes that mirror it share `sunward`, so their warm side is the same.
 */
import { city, windowAt } from './city.js';
import { added, between, filtered, gradient, mix, scaled } from './colours.js';
import { cell, fbm, noise } from './noise.js';

const EYE = [22, 88, -60];

/** From the horizon up: warm where the sun has gone down, cold above. */
const SKY = [
  [0, [1.25, 0.6, 0.27]],
  [0.05, [1.1, 0.53, 0.3]],
  [0.11, [0.7, 0.4, 0.34]],
  [0.2, [0.3, 0.27, 0.36]],
  [0.34, [0.1, 0.15, 0.28]],
  [1, [0.03, 0.06, 0.15]],
];

const COLD = [0.34, 0.3, 0.38];

const meet = city((x, z) => {
  const centre = Math.exp(-(((x - 720) / 330) ** 2) - ((z - 1750) / 560) ** 2);
  const second = Math.exp(-(((x - 40) / 230) ** 2) - ((z - 2100) / 400) ** 2);
  const lively = cell(Math.floor(x), Math.floor(z), 9);
  // The powers of `lively` keep high towers rare: with 0.5 in the middle of the centre, the 300
  // counts for about 92. The sum is never below 10, so `housesOf` leaves no block empty.
  return 10 + 38 * lively ** 2 + (300 * centre + 190 * second) * lively ** 1.7 + 14 * noise(x / 300, z / 300);
});

export const view = {
  lens: 0.56,
  pitch: 0.012,
  heading: 0.3,
  exposure: 0.7,
  glow: 0.4,
  seen(direction) {
    const hit = meet(EYE, direction, 9000);
    if (!hit) return sky(direction);
    const point = EYE.map((value, place) => value + direction[place] * hit.far);
    const haze = 1 - Math.exp(-((hit.far / 3300) ** 1.3));
    return mix(surface(hit, point, direction), air(direction), Math.min(0.97, haze));
  },
};

function surface({ wall, house }, point, direction) {
  const glowing = scaled([0.5, 0.27, 0.12], 0.04 * between(0.4, 0.8, fbm(point[0] / 30, point[2] / 30, 3)));
  if (!house) return added([0.012, 0.013, 0.02], glowing);
  const light = added([0.06, 0.075, 0.12], scaled([0.5, 0.25, 0.14], Math.max(0, 0.4 * wall[0])));
  const stone = mix([0.34, 0.3, 0.29], [0.2, 0.22, 0.28], house.tone);
  if (wall[1]) return filtered(stone, [0.16, 0.17, 0.24]);
  const { isGlass, chance } = windowAt(house, wall, point);
  if (!isGlass) return filtered(stone, light);
  // One number picks both tint and brightness of a lit window: up to 0.045, the share runs from 0
  // to 0.99 and the brightness from 0.35 to 0.89.
  if (chance < 0.045) return scaled(mix([1.4, 0.8, 0.36], [1, 0.85, 0.62], 22 * chance), 0.35 + 12 * chance);
  // Only the part that runs into the wall turns round, as in a mirror.
  const mirrored = direction.map((value, place) => (wall[place] ? -value : value));
  return added(
    filtered(stone, scaled(light, 0.45)),
    scaled(sky([mirrored[0], Math.abs(mirrored[1]) + 0.1, mirrored[2]]), 0.12),
  );
}

function air([x, , z]) {
  return scaled(mix(COLD, [0.95, 0.5, 0.28], 0.1 + 0.8 * sunward(x, z)), 0.62);
}

function sunward(x, z) {
  return between(0.55, 1, (0.5 * x + 0.866 * z) / Math.hypot(x, z));
}

function sky([x, y, z]) {
  const height = Math.max(0, y);
  const warm = sunward(x, z);
  const clear = mix(
    mix(COLD, gradient(SKY, height), between(0, 0.3, height)),
    gradient(SKY, height),
    0.35 + 0.65 * warm,
  );
  const [u, v] = [x / (height + 0.1), z / (height + 0.1)];
  const cloud = between(0.5, 0.78, fbm(0.55 * u + 3, 1.5 * v + 8, 6)) * between(0.02, 0.12, height);
  const lit = mix([0.3, 0.22, 0.28], [1.1, 0.48, 0.3], warm * between(0.5, 0.05, height));
  return mix(clear, lit, 0.62 * cloud);
}
