/*
 * Draws a whole picture of a garden at once, where a view with `seen` is asked direction by
 * direction. `garden` makes a list of flat leaves, and `shadowsOf` paints them as the sun sees
 * them, which tells how much sun reaches a place. `draw` then fills light and depth with what lies
 * behind, puts the leaves over it, and makes the result smaller. The background has to come first:
 * it overwrites both arrays, and its depth is what hides leaves that stand further away.
 */
import { added, between, filtered, mix, scaled } from './colours.js';
import { canvasOf } from './leaves.js';
import { cell, chance, fbm, noise } from './noise.js';

/** The garden lies between the window, at 0, and a plastered wall. */
const EYE = [0, 1.75, -0.6];
const WALL = { z: 8.6, top: 2.35 };
const LENS = 0.66;
const PITCH = 0.035;

/**
 * Points towards the sun, which stands high on the right and behind the viewer. `unit` is a
 * function declaration, so it can be called here, above its own place.
 */
const SUN = unit([0.55, 0.78, -0.3]);
const SUNLIGHT = [1.05, 0.95, 0.78];
const SHADE = [0.25, 0.29, 0.31];

/** How many points the shadows are told by, and how many metres they cover. */
const SHADOW = { size: 2400, reach: 11 };

function draw({ width, height }) {
  const plants = garden();
  const lit = shadowsOf(plants);
  // Twice as large, and made smaller: edges are smooth then.
  const [wide, high] = [2 * width, 2 * height];
  const canvas = canvasOf(wide, high, projection(wide, high));
  const light = new Float32Array(wide * high * 3);
  for (let y = 0; y < high; y += 1) {
    for (let x = 0; x < wide; x += 1) {
      // `far` is measured along z, not along the line of sight, because `projection` measures
      // leaves that way and `put` compares the two.
      const { colour, far } = behind(directionOf(x, y, wide, high), lit);
      canvas.depth[y * wide + x] = far;
      light.set(colour, 3 * (y * wide + x));
    }
  }
  for (const leaf of plants) {
    const colour = shaded(leaf, lit);
    // `put` paints a point again whenever a leaf at least as near covers it, so the order of the
    // leaves does not decide which one is in front. The vein darkens the middle: 0.84 at `across`
    // 0, but 0.99 at 0.2.
    canvas.put(leaf, (place, along, across) => {
      const vein = 1 - 0.16 * Math.exp(-((across * 9) ** 2)) + 0.1 * along;
      light.set(scaled(colour, vein), 3 * place);
    });
  }
  return halved(light, width, height);
}

export const view = { draw };

/**
 * A vector of length 0 gives NaN, so callers need one that points somewhere.
 */
export function unit(vector) {
  const length = Math.hypot(...vector);
  return vector.map((value) => value / length);
}

/**
 * The reverse of `projection`: both must use `LENS` and `PITCH` alike, or leaves would slide
 * against the wall and the ground. The pitch shifts the picture instead of turning the view, so
 * upright things stay parallel.
 */
function directionOf(x, y, width, height) {
  const [dx, dy] = [((x - width / 2) * LENS) / height, ((height / 2 - y) * LENS) / height + PITCH];
  return unit([dx, dy, 1]);
}

function projection(width, height) {
  return ([x, y, z]) => {
    const far = z - EYE[2];
    // Nearer than this, or behind the eye, the division would blow up or turn the place over.
    // `put` leaves out a leaf if any of its three places is null.
    if (far < 0.2) return null;
    const [right, up] = [(x - EYE[0]) / far, (y - EYE[1]) / far - PITCH];
    return [width / 2 + (right * height) / LENS, height / 2 - (up * height) / LENS, far];
  };
}

/** What is seen where no leaf is: ground, wall, and far trees in the haze over it. */
function behind(direction, lit) {
  const [dx, dy, dz] = direction;
  const toWall = (WALL.z - EYE[2]) / dz;
  const atWall = EYE[1] + dy * toWall;
  // Below 0 at the wall means that the line has already gone through the ground on its way there.
  if (dy < 0 && atWall < 0) {
    const far = -EYE[1] / dy;
    const point = [EYE[0] + dx * far, 0, EYE[2] + dz * far];
    return { colour: filtered(ground(point), sunAt(point, lit, SUN[1])), far: far * dz };
  }
  // Further away than any plant, so leaves are painted over it.
  if (atWall > WALL.top) return { colour: distance(direction), far: 60 };
  const point = [EYE[0] + dx * toWall, atWall, WALL.z - 0.02];
  const isCap = atWall > WALL.top - 0.13;
  // `between` runs backwards here: 1 at the foot of the wall and 0 from half a metre up, which
  // darkens the foot.
  const stain = 0.88 + 0.16 * fbm(point[0] * 1.3, atWall * 0.9, 5) - 0.16 * between(0.5, 0, atWall);
  const plaster = isCap ? [0.2, 0.21, 0.21] : scaled([0.8, 0.78, 0.73], stain);
  return { colour: filtered(plaster, sunAt(point, lit, 0.62)), far: toWall * dz };
}

/** Stepping stones in a lawn, with gravel along the wall. */
function ground([x, , z]) {
  const grain = 0.75 + 0.5 * noise(x * 60, z * 60);
  if (z > 7.3) return scaled([0.5, 0.48, 0.44], grain);
  // Stones lie 0.92 apart, and the nearest row is enough to look at, as a stone reaches only about
  // 0.35 along z. For z = 4.1 the row is 4, with its middle at 3.98.
  const row = Math.round((z - 0.3) / 0.92);
  const [sx, sz] = [0.35 + 0.42 * Math.sin(row * 0.75) + 0.16 * cell(row, 2), 0.3 + row * 0.92];
  const stone = Math.hypot((x - sx) / 0.52, (z - sz) / 0.35) + 0.12 * (noise(x * 6, z * 6) - 0.5);
  if (stone < 1) return scaled([0.52, 0.5, 0.47], 0.8 + 0.3 * fbm(x * 9, z * 9, 4));
  const blades = 0.55 + 0.9 * noise(x * 55, z * 26) * noise(x * 23 + 9, z * 17);
  // Grass is darker close to a stone, and the 0.25 keeps it from going black.
  return scaled(
    mix([0.13, 0.18, 0.075], [0.22, 0.26, 0.12], noise(x * 1.4, z * 1.4)),
    blades * between(0.9, 1.15, stone) + 0.25,
  );
}

/** Trees beyond the wall, out of focus. */
function distance([x, y]) {
  const sky = mix([0.82, 0.88, 0.9], [0.56, 0.7, 0.82], between(0.15, 0.5, y));
  const crown = 0.17 + 0.17 * noise(x * 4.5 + 4, 1) + 0.05 * noise(x * 15, 3);
  const leaves = fbm(x * 16, y * 16, 3);
  const green = mix([0.13, 0.19, 0.11], [0.36, 0.43, 0.25], between(0.3, 0.7, leaves + 0.8 * (y - 0.16)));
  // The limits are swapped, so the share is 1 below the crowns and 0 above them; the noise in
  // `leaves` frays the line between.
  return mix(sky, mix(green, [0.62, 0.7, 0.68], 0.3), between(crown + 0.03, crown - 0.03, y + 0.1 * (leaves - 0.5)));
}

function sunAt(point, lit, facing) {
  return added(scaled(SUNLIGHT, facing * lit(point)), SHADE);
}

/** Light comes through a leaf from behind, and is yellower then. */
function shaded({ at, normal, green, depth }, lit) {
  const facing = normal[0] * SUN[0] + normal[1] * SUN[1] + normal[2] * SUN[2];
  const seen = normal[0] * (EYE[0] - at[0]) + normal[1] * (EYE[1] - at[1]) + normal[2] * (EYE[2] - at[2]);
  // Different signs mean that the sun and the eye are on opposite sides of the leaf. Neither sign
  // alone tells this, as a normal may point either way.
  const isThrough = facing * seen < 0;
  const tint = isThrough ? filtered(green, [1.3, 1.2, 0.7]) : green;
  const sun = lit(at) * Math.abs(facing) * (isThrough ? 0.85 : 1);
  // `depth` is 0 low in a plant and 1 at its top, so the light from the shade grows from 0.35 to
  // 1.3 times.
  return filtered(tint, added(scaled(SUNLIGHT, 1.15 * sun), scaled(SHADE, 0.35 + 0.95 * depth)));
}

/** Answers how much sun reaches a place, from 0 to 1. */
function shadowsOf(plants) {
  const { size, reach } = SHADOW;
  const right = unit([SUN[2], 0, -SUN[0]]);
  // The cross product of the sun's direction and `right`, which makes a flat picture plane square
  // to the light.
  const up = [SUN[1] * right[2], SUN[2] * right[0] - SUN[0] * right[2], -SUN[1] * right[0]];
  const centre = [0, 1, 5];
  const project = (at) => {
    const from = at.map((value, axis) => value - centre[axis]);
    const on = (axis) => from[0] * axis[0] + from[1] * axis[1] + from[2] * axis[2];
    // The sun's rays are parallel, so nothing shrinks with distance. 2400 points over 22 metres
    // are about 109 to a metre, and the last number grows away from the sun.
    return [size * (0.5 + on(right) / (2 * reach)), size * (0.5 + on(up) / (2 * reach)), 40 - on(SUN)];
  };
  const canvas = canvasOf(size, size, project);
  for (const leaf of plants) canvas.put(leaf);
  return (at) => {
    const [x, y, far] = project(at);
    let open = 0;
    // Looks at 25 points, two apart, to soften the edge of a shadow: with 13 of them open the
    // answer is 0.52.
    for (let i = -2; i <= 2; i += 1) {
      for (let j = -2; j <= 2; j += 1) {
        const [px, py] = [Math.round(x + 2 * i), Math.round(y + 2 * j)];
        const isInside = px >= 0 && py >= 0 && px < size && py < size;
        // The 0.07 keeps a leaf from shading itself. Places outside the map count as sunny.
        if (!isInside || canvas.depth[py * size + px] > far - 0.07) open += 1;
      }
    }
    return open / 25;
  };
}

function garden() {
  // All plants draw from this one row of numbers, so a call added, removed or moved changes
  // everything that grows after it.
  const random = chance(21);
  const leaves = [];
  const any = () => 2 * random() - 1;

  /** A crown of many small clumps, or a bush. */
  const crown = ([cx, cy, cz], [rx, ry, rz], { clumps, count, size, slim = 0.5, greens, droop = 0.2 }) => {
    for (let clump = 0; clump < clumps; clump += 1) {
      const out = unit([any(), any(), any()]);
      // The root pushes clumps outwards, between 0.45 and 1 of the radius, so the middle stays
      // thin.
      const away = 0.45 + 0.55 * random() ** 0.5;
      const middle = [cx + out[0] * rx * away, cy + out[1] * ry * away, cz + out[2] * rz * away];
      const wide = (0.2 + 0.16 * random()) * Math.min(rx, ry, rz) + 0.05;
      const tone = random();
      for (let leaf = 0; leaf < count; leaf += 1) {
        const off = [any(), 0.6 * any(), any()];
        const normal = unit([off[0] * 0.5 + 0.5 * any(), 0.8 + 0.4 * any(), off[2] * 0.5 + 0.5 * any()]);
        // A `droop` of 0.7 makes every leaf hang, and one of -0.6 makes every leaf rise.
        const along = unit([any(), any() * 0.4 - droop, any()]);
        const length = size * (0.7 + 0.6 * random());
        leaves.push({
          at: middle.map((value, axis) => value + off[axis] * wide),
          ...shape(along, normal, length, slim),
          green: scaled(mix(greens[0], greens[1], 0.6 * tone + 0.4 * random()), 0.85 + 0.3 * random()),
          depth: between(-0.9, 0.9, off[1] + out[1] * away),
        });
      }
    }
  };

  /** A stem is a row of short pieces. */
  const stem = (from, to, thick, bark) => {
    // Pieces lie at most 1.5 `thick` apart but reach 2.6 each way, so they cover each other's
    // pointed ends. The trunk, 1.52 long and 0.07 thick, is divided by 15 and gets 16 pieces, one
    // at each end.
    const pieces = Math.ceil(Math.hypot(...to.map((value, axis) => value - from[axis])) / (1.5 * thick));
    const along = unit(to.map((value, axis) => value - from[axis]));
    for (let piece = 0; piece <= pieces; piece += 1) {
      const at = from.map((value, axis) => value + ((to[axis] - value) * piece) / pieces);
      // Square to the stem within x and y; a stem that ran exactly along z would have no such
      // direction and give NaN.
      const wide = unit([along[1], -along[0], 0]);
      leaves.push({
        at,
        long: scaled(along, 2.6 * thick),
        wide: scaled(wide, thick),
        normal: unit([0.3, 0.2, -1]),
        green: scaled(bark, 0.8 + 0.4 * random()),
        depth: 0.5,
      });
    }
  };

  const MAPLE = [
    [0.11, 0.17, 0.065],
    [0.27, 0.32, 0.13],
  ];
  const BOX = [
    [0.06, 0.1, 0.05],
    [0.13, 0.19, 0.085],
  ];
  const BAMBOO = [
    [0.14, 0.2, 0.08],
    [0.28, 0.34, 0.17],
  ];
  const BARK = [0.2, 0.16, 0.13];

  stem([-2.5, 0, 6], [-2.25, 1.5, 6], 0.07, BARK);
  stem([-2.25, 1.5, 6], [-3, 2.9, 5.9], 0.045, BARK);
  stem([-2.25, 1.5, 6], [-1.5, 2.8, 6.2], 0.045, BARK);
  crown([-2.3, 3, 6], [1.75, 0.85, 1.3], { clumps: 190, count: 130, size: 0.05, greens: MAPLE });

  for (let cane = 0; cane < 26; cane += 1) {
    const [x, z] = [2.2 + 2.6 * random(), 7.6 + 0.6 * random()];
    const lean = 0.35 * any();
    const top = [x + lean, 3.2 + 1.5 * random(), z];
    stem([x, 0, z], top, 0.017, [0.3, 0.36, 0.16]);
    for (let tuft = 0; tuft < 9; tuft += 1) {
      // Tufts begin at about a third of the height, which leaves the canes bare below.
      const share = 0.35 + 0.65 * random();
      const at = [x + lean * share + 0.2 * any(), top[1] * share, z + 0.2 * any()];
      crown(at, [0.32, 0.2, 0.32], { clumps: 3, count: 16, size: 0.11, slim: 0.16, greens: BAMBOO, droop: 0.7 });
    }
  }

  for (const [x, z, r] of [
    [-3.9, 7.5, 0.62],
    [-1.2, 7.7, 0.5],
    [-0.25, 7.9, 0.4],
    [1.5, 7.6, 0.48],
    [3.3, 6.3, 0.55],
    [-3.4, 4.3, 0.5],
  ]) {
    // The middle is lower than the bush is high to either side, 0.62 against 0.72 of `r`, so it
    // reaches the ground.
    crown([x, 0.62 * r, z], [r, 0.72 * r, r], { clumps: 170, count: 60, size: 0.03, greens: BOX });
  }
  for (let tuft = 0; tuft < 60; tuft += 1) {
    const at = [-4.6 + 9.4 * random(), 0.13, 7 + 0.5 * random()];
    crown(at, [0.2, 0.16, 0.2], { clumps: 4, count: 14, size: 0.13, slim: 0.1, greens: BAMBOO, droop: -0.6 });
  }
  return leaves;
}

function shape(along, normal, length, slim) {
  // The cross product, square to both. `along` and `normal` must not be parallel. The normal is
  // passed on as it is and serves the light only; `long` and `wide` decide what is painted.
  const wide = unit([
    along[1] * normal[2] - along[2] * normal[1],
    along[2] * normal[0] - along[0] * normal[2],
    along[0] * normal[1] - along[1] * normal[0],
  ]);
  return { long: scaled(along, length), wide: scaled(wide, length * slim), normal };
}

function halved(light, width, height) {
  const small = new Float32Array(width * height * 3);
  for (let y = 0; y < height; y += 1) {
    for (let x = 0; x < width; x += 1) {
      for (let channel = 0; channel < 3; channel += 1) {
        // A row of the large picture has 6 * `width` numbers. With a width of 100, the point (1,
        // 1) starts at 1206, and the row below it at 1806.
        const at = 3 * (4 * y * width + 2 * x) + channel;
        const sum = light[at] + light[at + 3] + light[at + 6 * width] + light[at + 6 * width + 3];
        small[3 * (y * width + x) + channel] = sum / 4;
      }
    }
  }
  return small;
}
