/*
 * Works out the colour seen along one line of sight into a rainy street at night. `seen` asks
 * `meet` what the line hits within 900 units, colours it as sky, wall or street, fades it into the
 * haze, then adds lamps and rain. `street` sends one mirrored ray through `meet`, `wall`, `sky`
 * and `shining` again, so a change to these shows in the reflections too. The lights are laid out
 * once, when the module loads, and shared by all rays.
 */
import { city, windowAt } from './city.js';
import { added, between, mix, scaled } from './colours.js';
import { cell, chance, fbm, noise } from './noise.js';

const EYE = [-1.4, 8.5, 6];
const AIR = [0.034, 0.05, 0.066];

const meet = city((x, z) => 16 + 46 * cell(Math.floor(x), Math.floor(z), 5) ** 1.5);

/** Street lamps on both sides, and cars that come and go: [place, radius, colour]. */
const LIGHTS = lights();

export const view = {
  lens: 0.74,
  pitch: -0.1,
  heading: 0.05,
  exposure: 1.05,
  glow: 1.1,
  seen(direction, random) {
    const hit = meet(EYE, direction, 900);
    const far = hit?.far ?? 900;
    const point = EYE.map((value, place) => value + direction[place] * far);
    const there = !hit ? sky(direction) : hit.house ? wall(hit, point) : street(point, direction, random);
    // The haze takes 63 per cent of the colour at a distance of 330 and 93 at 900. Lamps are added
    // after it, so it does not dim them.
    const seen = added(mix(there, AIR, 1 - Math.exp(-far / 330)), shining(EYE, direction, far));
    return added(seen, scaled([0.5, 0.6, 0.7], rain(direction)));
  },
};

function lights() {
  // A fixed seed keeps the street the same on every load. Lamps draw their numbers before the
  // cars, so one more lamp also moves the cars.
  const random = chance(5);
  const lamps = Array.from({ length: 18 }, (_, place) => [
    [place % 2 ? 6.6 : -6.6, 7.6, 22 + 17 * place],
    0.3,
    mix([2.6, 1.75, 0.95], [1.9, 1.85, 1.7], random()),
  ]);
  const cars = Array.from({ length: 9 }, (_, place) => {
    const isComing = place % 2 === 0;
    const [x, z] = [isComing ? -2.7 : 2.7, 26 + 23 * place + 9 * random()];
    return [-0.62, 0.62].map((side) => [[x + side, 0.75, z], 0.15, isComing ? [2.6, 2.5, 2.2] : [1.7, 0.16, 0.1]]);
  });
  return [...lamps, ...cars.flat()];
}

/**
 * The lamps that a line of sight comes close to. Seen in a wet street, they are drawn out: `height` is how much theirs counts.
 */
function shining(from, direction, farthest, height = 1) {
  // Scaling height here and in `way` alike stretches the glow upright: at 0.16, a lamp 10 units
  // above the line counts as 1.6 away.
  const [dx, dy, dz] = [direction[0], direction[1] * height, direction[2]];
  const length = Math.hypot(dx, dy, dz);
  let light = [0, 0, 0];
  for (const [[x, y, z], radius, colour] of LIGHTS) {
    const way = [x - from[0], (y - from[1]) * height, z - from[2]];
    const along = (way[0] * dx + way[1] * dy + way[2] * dz) / length;
    // Lamps behind the eye, or hidden by what the line hits, give nothing; the 1 spares those
    // right at the surface.
    if (along <= 0 || along > farthest + 1) continue;
    const beside = way[0] ** 2 + way[1] ** 2 + way[2] ** 2 - along ** 2;
    // In rain, every lamp has a halo.
    const reach = radius ** 2 + (0.0011 * along) ** 2;
    const share = 3 * Math.exp(-beside / reach) + 0.05 / (1 + beside / (12 * reach));
    light = added(light, scaled(colour, share));
  }
  return light;
}

function wall({ wall: facing, house }, point) {
  const [x, y, z] = point;
  const stone = scaled(mix([0.05, 0.055, 0.065], [0.075, 0.065, 0.055], house.tone), 0.5 + 0.9 * Math.exp(-y / 9));
  if (facing[1]) return [0.02, 0.025, 0.03];
  const along = facing[0] ? z : x;
  if (y < 4.2) return shop(house, along, y, stone);
  const { isGlass, chance: luck, floor } = windowAt(house, facing, point);
  if (!isGlass) return stone;
  // Higher floors have fewer lit windows: luck may be up to 0.2 on floor 0, but 0.16 on floor 20.
  if (luck > 0.2 - 0.002 * floor) return [0.022, 0.03, 0.04];
  const curtain = 0.55 + 0.6 * noise(along * 2.3, y * 0.8);
  return scaled(mix([0.95, 0.62, 0.33], [0.62, 0.7, 0.72], luck > 0.13 ? 1 : luck * 3), 0.5 * curtain);
}

/** Ground floors have shop windows, some of them with a lit sign above. */
function shop(house, along, y, stone) {
  const number = Math.floor(along / 6.5);
  const luck = cell(number, house.id, 3);
  const side = along / 6.5 - number;
  if (side < 0.06 || side > 0.94) return stone;
  const tint = [
    [0.95, 0.7, 0.45],
    [0.8, 0.76, 0.68],
    [0.56, 0.66, 0.68],
    [0.78, 0.58, 0.46],
  ][Math.floor(luck * 4)];
  // The sign reuses the shop's one number by taking the fraction of seven times it: 0.5 gives 3.5,
  // and 0.5 is above 0.45, so it is lit.
  if (y > 3.3) return luck * 7 - Math.floor(luck * 7) > 0.45 ? scaled(tint, 0.55) : stone;
  if (y < 0.5 || luck < 0.22) return scaled(stone, 0.8);
  // Goods in the window, lit from above.
  const goods = between(0.4, 0.6, fbm(along * 2.2, y * 2.6, 4)) * between(2.6, 0.9, y);
  return scaled(tint, (0.1 + 0.2 * between(0.6, 3.3, y)) * (1 - 0.75 * goods));
}

/** Wet asphalt is a dark mirror that draws every light out towards the eye. */
function street(point, direction, random) {
  const [x, , z] = point;
  const isPavement = Math.abs(x) > 5.2;
  const puddle = between(0.42, 0.62, fbm(x / 2.6 + 3, z / 5, 4));
  const rough = (isPavement ? 0.05 : 0.035) * (1.25 - puddle);
  const tilt = [(random() - 0.5) * rough + 0.02 * (noise(x * 3, z * 3) - 0.5), (random() - 0.5) * 5 * rough];
  // Both absolute values keep the mirrored ray going upwards, however the tilt falls, so it meets
  // walls or sky and not the street again.
  const mirrored = [direction[0] + 2 * tilt[0], Math.abs(direction[1]) + Math.abs(tilt[1]), direction[2]];
  const length = Math.hypot(...mirrored);
  const away = mirrored.map((value) => value / length);
  const from = [x, 0.02, z];
  const hit = meet(from, away, 400);
  const far = hit?.far ?? 400;
  const there = hit?.house
    ? wall(
        hit,
        from.map((value, place) => value + away[place] * far),
      )
    : sky(away);
  const light = added(mix(there, AIR, 1 - Math.exp(-far / 330)), scaled(shining(from, away, far, 0.16), 0.6));
  // Seen from straight above, the ground mirrors 0.1 of the light, at a grazing angle 0.85;
  // without a puddle, 0.55 of that is left.
  const mirror = (0.1 + 0.75 * (1 - Math.abs(direction[1])) ** 4) * (0.55 + 0.45 * puddle);
  const line = !isPavement && Math.abs(x) < 0.09 && z % 7 < 3.6 ? 0.09 : 0;
  const ground = scaled(isPavement ? [0.05, 0.053, 0.058] : [0.022, 0.025, 0.03], 0.8 + 0.4 * noise(x * 5, z * 5));
  return added(added(ground, [line, line, line]), scaled(light, mirror));
}

function sky([, y]) {
  return mix([0.055, 0.068, 0.085], [0.014, 0.022, 0.034], between(0, 0.5, y));
}

function rain([x, y, z]) {
  // Dividing by z lays the drops out on the picture, not in the street. With 260 columns to 9 rows
  // per unit, each cell is a long thin streak, and the height in `column` slants it.
  const [column, row] = [(x / z) * 260 + (y / z) * 9, (y / z) * 9];
  const luck = cell(Math.floor(column), Math.floor(row + 7 * cell(Math.floor(column), 1)), 8);
  return luck > 0.94 ? 0.02 * (1 - Math.abs(2 * (column - Math.floor(column)) - 1)) : 0;
}
