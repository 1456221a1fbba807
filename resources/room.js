/*
 * Renders photographs of a room by following light backwards from the camera. `takeRoom` picks the
 * things of a look and the camera of a view, and hands `photograph` a function that tells the
 * light arriving from one direction. `lightFrom` bounces that ray from thing to thing: `nearest`
 * finds each hit, `fromWindow` adds what sun and sky throw there. A thing carries its own `meet`,
 * so boxes and round things share one loop.
 */
import { develop, photograph } from './window-views/camera.js';
import { meetBox } from './window-views/city.js';
import { added, filtered, scaled } from './window-views/colours.js';
import { unit } from './window-views/courtyard.js';
import { cell, fbm } from './window-views/noise.js';

const SKY = [5.2, 5.8, 6.4];
const SUNLIGHT = [3.5, 2.95, 2.2];
const SUN = unit([-0.78, 0.5, 0.12]);

/** What is made of what, and from where to where it reaches: metres from the left wall, the floor and the near wall. */
const SHELL = [
  ['floor', -1, -1, -1, 6, 0, 7],
  ['ceiling', -1, 2.75, -1, 6, 4, 7],
  ['wall', -1, 0, 5.6, 6, 3, 7],
  ['wall', 5.4, 0, -1, 6, 3, 7],
  ['wall', -1, 0, -1, 6, 3, 0],
  ['wall', -0.2, 0, 0, 0, 3, 2.1],
  ['wall', -0.2, 0, 4.7, 0, 3, 5.6],
  ['wall', -0.2, 2.4, 2.1, 0, 3, 4.7],
  ['dark', -0.14, 0, 3.37, -0.08, 3, 3.43],
];
/**
 * Same columns as SHELL. The picture on the far wall is layered by its near sides: frame at 5.56,
 * sheet at 5.54, patches at 5.53, nearest to the camera.
 */
const FURNITURE = [
  ['pale', 1.1, 0, 2.5, 4.4, 0.02, 4.9],
  ['cloth', 1.5, 0.1, 4.55, 4.1, 0.4, 5.5],
  ['cloth', 1.5, 0.3, 5.2, 4.1, 0.8, 5.5],
  ['cloth', 1.28, 0.1, 4.5, 1.5, 0.6, 5.5],
  ['cloth', 4.1, 0.1, 4.5, 4.32, 0.6, 5.5],
  ['cloth', 1.52, 0.42, 4.5, 2.79, 0.54, 5.2],
  ['cloth', 2.81, 0.42, 4.5, 4.08, 0.54, 5.2],
  ['dark', 2, 1.2, 5.56, 3.6, 2.2, 5.6],
  ['pale', 2.04, 1.24, 5.54, 3.56, 2.16, 5.59],
  ['accent', 2.3, 1.42, 5.53, 2.75, 2, 5.58],
  ['wood', 2.75, 1.42, 5.53, 3.3, 1.75, 5.58],
  ['dark', 4.78, 0, 5.2, 4.82, 1.5, 5.24],
];
/** The same for what is round. */
const BALLS = [
  ['accent', 1.6, 0.5, 4.95, 2.1, 0.95, 5.25],
  ['wall', 3.45, 0.5, 4.95, 4, 0.95, 5.25],
  ['accent', 0.75, -0.1, 2.5, 1.55, 0.42, 3.3],
  ['dark', 2, 0.3, 3.1, 3.4, 0.38, 4],
  ['dark', 2.4, 0, 3.3, 3, 0.36, 3.8],
  ['lamp', 4.55, 1.4, 4.97, 5.05, 1.75, 5.47],
  ...[1.6, 1.75, 1.9, 4.75, 4.9, 5.05, 5.2, 5.35].map((z) => ['pale', 0.06, -4, z, 0.24, 7, z + 0.17]),
];

/**
 * A colour may be a function of the point hit. With z in both coordinates, the tone varies both
 * ways on side walls too.
 */
const plaster = (tone) => (at) => scaled(tone, 0.8 + 0.4 * fbm(at[0] * 1.1 + at[2], at[1] * 1.1 + at[2]));
const boards = (tone) => (at) => {
  // Rows are 0.19 m wide, so x = 0.5 lies in row 2. Each row shifts its 1.5 m boards by an amount
  // of its own.
  const row = Math.floor(at[0] / 0.19);
  const board = cell(row, Math.floor(at[2] / 1.5 + cell(row, 3)));
  return scaled(tone, 0.74 + 0.26 * board + 0.16 * fbm(at[0] * 40, at[2] * 2.5, 3));
};

/** The same room as the designer finds it, and furnished in two ways. */
const LOOKS = {
  bare: made(SHELL, {
    ...{ wall: plaster([0.74, 0.71, 0.66]), dark: [0.1, 0.1, 0.1] },
    ...{ floor: plaster([0.5, 0.48, 0.45]), ceiling: plaster([0.6, 0.58, 0.55]) },
  }),
  warm: furnished([0.8, 0.76, 0.69], [0.5, 0.34, 0.21], [0.74, 0.7, 0.62], [0.58, 0.27, 0.15]),
  green: furnished([0.7, 0.72, 0.66], [0.34, 0.21, 0.13], [0.2, 0.27, 0.22], [0.7, 0.48, 0.2]),
};
const VIEWS = [
  { eye: [3.1, 1.2, 0.05], heading: -0.1, lens: 0.8 },
  { eye: [4.9, 1.3, 0.5], heading: -0.62, lens: 0.86 },
];

function furnished(wall, wood, cloth, accent) {
  const white = { pale: [0.78, 0.74, 0.67], ceiling: [0.86, 0.85, 0.82], lamp: [1.5, 1.3, 1] };
  const colours = { ...white, wall, wood, cloth, accent, floor: boards(wood), dark: scaled(wood, 0.3) };
  return [...made([...SHELL, ...FURNITURE], colours), ...made(BALLS, colours, meetBall)];
}

function made(rows, colours, meet = meetBox) {
  return rows.map(([name, ...ends]) => ({ colour: colours[name], low: ends.slice(0, 3), high: ends.slice(3), meet }));
}

/** Takes a photograph of the room, in some minutes. */
export async function takeRoom({ look, view, file }) {
  const size = { width: 600, height: 400 };
  const { eye, ...camera } = VIEWS[view];
  const seen = (direction, random) => lightFrom(LOOKS[look], eye, direction, random);
  const light = photograph({ ...size, ...camera, samples: 64, pitch: -0.03, exposure: 0.6, glow: 0.2, seen });
  await develop(light, { ...size, file });
}

/** Follows the light back to the window, from one thing to the next. */
function lightFrom(things, eye, direction, random) {
  let [from, way, share, light] = [eye, direction, [1, 1, 1], [0, 0, 0]];
  for (let turn = 0; turn < 5; turn += 1) {
    const hit = nearest(things, from, way);
    // A first ray that meets nothing looks straight outside. Later misses add nothing, as
    // `fromWindow` has already counted sun and sky at each hit.
    if (!hit) return turn ? light : scaled(SKY, 0.5);
    // A millimetre off the surface, or the next ray could hit the same spot again.
    from = added(from, added(scaled(way, hit.far), scaled(hit.wall, 0.001)));
    share = filtered(share, typeof hit.colour === 'function' ? hit.colour(from) : hit.colour);
    light = added(light, filtered(share, fromWindow(things, from, hit.wall, random)));
    // The normal plus a random point of the unit sphere favours steep directions just as a matt
    // surface does, so `share` needs no cosine.
    way = unit(added(hit.wall, anyWay(random)));
  }
  return light;
}

/** What comes from the sun, and from some spot of the window. */
function fromWindow(things, at, wall, random) {
  const facing = dot(wall, SUN);
  const isSunny = facing > 0 && !nearest(things, at, unit(added(SUN, scaled(anyWay(random), 0.012))));
  const sun = scaled(SUNLIGHT, isSunny ? facing : 0);
  // These ranges repeat the gap that SHELL leaves in the left wall: y from 0 to 2.4, z from 2.1 to
  // 4.7.
  const to = [-at[0], 2.4 * random() - at[1], 2.1 + 2.6 * random() - at[2]];
  // Two cosines over the squared distance, hence the fourth power. Facing the window squarely from
  // 2 m gives 2 * 2 / 4 ** 2 = 0.25, so half of SKY. The bound of 1 limits the glare close to the
  // window.
  const seen = (dot(wall, to) * at[0]) / Math.max(1, dot(to, to)) ** 2;
  return seen <= 0 || nearest(things, at, unit(to)) ? sun : added(sun, scaled(SKY, 2 * seen));
}

function nearest(things, from, way) {
  let [first, colour] = [null, null];
  for (const thing of things) {
    const hit = thing.meet(thing, from, way);
    // Negated so that the first hit, compared with undefined, is taken.
    if (hit && !(hit.far > first?.far)) [first, colour] = [hit, thing.colour];
  }
  return first && { ...first, colour };
}

/**
 * Measured in radii from its centre, an ellipsoid becomes a unit ball, and the hit is the smaller
 * root of a quadratic. Radius 1 met head-on from 3 m gives a = 1, b = -3, c = 8, so far = 3 - 1 =
 * 2.
 */
function meetBall({ low, high }, from, way) {
  let [a, b, c] = [0, 0, -1];
  for (let axis = 0; axis < 3; axis += 1) {
    const radius = (high[axis] - low[axis]) / 2;
    const [off, step] = [(from[axis] - low[axis]) / radius - 1, way[axis] / radius];
    a += step * step;
    b += off * step;
    c += off * off;
  }
  if (b > 0 || b * b < a * c) return null;
  const far = (-b - Math.sqrt(b * b - a * c)) / a;
  const out = (start, axis) => (from[axis] + far * way[axis] - (start + high[axis]) / 2) / (high[axis] - start) ** 2;
  return { far, wall: unit(low.map(out)) };
}

function anyWay(random) {
  // An even height and an even angle spread the points evenly over the whole sphere.
  const [height, angle] = [2 * random() - 1, 2 * Math.PI * random()];
  const wide = Math.sqrt(1 - height * height);
  return [wide * Math.cos(angle), height, wide * Math.sin(angle)];
}

function dot(one, other) {
  return one[0] * other[0] + one[1] * other[1] + one[2] * other[2];
}
