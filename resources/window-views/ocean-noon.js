/*
 * Answers the light from a direction over a beach at noon, without walking along the line. Above
 * the horizon it is `hill` or `sky`; below it, the line is cut with a flat plane at height 0, and
 * `shore` tells whether that point is `sand` or `sea`. The water takes its reflection from the
 * same `sky`, and far water fades into a pale blue.
 */
import { added, between, mix, scaled } from './colours.js';
import { fbm, noise } from './noise.js';

const EYE = [0, 11, 0];

export const view = {
  lens: 0.62,
  pitch: -0.03,
  exposure: 0.84,
  seen(direction) {
    const [x, y] = direction;
    const coast = headland(x / direction[2]);
    if (y > 0) return y < coast ? hill(x / direction[2], y, coast) : sky(direction);
    // Close to the horizon the distance grows without end, so the slope is kept from 0 and the
    // result stops at 30000.
    const far = Math.min(30000, EYE[1] / Math.max(1e-5, -y));
    const [px, pz] = [x * far, direction[2] * far];
    // Counted along z from the water's edge: negative on the beach, positive in the sea.
    const out = pz - shore(px);
    return out < 0
      ? sand(px, pz, out)
      : mix(sea(direction, far, px, pz, out), [0.5, 0.7, 0.84], between(4000, 26000, far) * 0.55);
  },
};

/** Where the water begins. */
function shore(x) {
  return 40 + 0.1 * x + 0.0011 * x * x + 5 * noise(x / 22, 1) + 1.2 * noise(x / 3, 7);
}

function sand(x, z, out) {
  const grain = 0.86 + 0.2 * fbm(x * 0.9, z * 0.5, 5) + 0.1 * (noise(x * 9, z * 7) - 0.5);
  // Dry until 7.5 before the water, fully wet from 1.5 before it.
  const wet = between(-7.5, -1.5, out + 3 * noise(x / 9, 4));
  return scaled(mix([0.86, 0.74, 0.56], [0.44, 0.39, 0.31], wet), grain);
}

function sea(direction, far, x, z, out) {
  // Far away, waves are too small to be seen one by one.
  const rough = 0.34 / (1 + far / 260);
  const stretch = 1 + far / 900;
  const wave = (u, v) => fbm(u / (3.2 * stretch), v / (1.7 * stretch), 4);
  const here = wave(x, z);
  const [tiltX, tiltZ] = [(wave(x + 0.4, z) - here) * 2.2 * rough, (wave(x, z + 0.4) - here) * 5 * rough + 0.02];
  // The lower limit matters at the horizon, where tilted waves could turn away from the eye. At
  // 0.02 the mirror is about 0.68; at 1, looking straight down, it is 0.03.
  const facing = Math.min(1, Math.max(0.02, -direction[1] + direction[2] * tiltZ * 2.5 + direction[0] * tiltX));
  const mirror = 0.03 + 0.72 * (1 - facing) ** 5;
  // Raised by at least 0.12, so that the water never mirrors the horizon itself.
  const reflected = sky([direction[0] + tiltX, Math.abs(direction[1]) + 0.12 + 2 * Math.abs(tiltZ), direction[2]]);
  const shallow = mix([0.3, 0.62, 0.58], [0.05, 0.36, 0.43], between(0, 34, out));
  const water = mix(shallow, [0.012, 0.13, 0.25], between(20, 420, out + 60 * (noise(x / 80, z / 60) - 0.5)));
  const colour = added(scaled(water, (1 - mirror) * (0.72 + 0.6 * here)), scaled(reflected, mirror));
  return mix(colour, [0.96, 0.98, 0.99], foam(x, z, out));
}

/** Breaking waves run along the beach, and thin out behind it. */
function foam(x, z, out) {
  const lace = fbm(x / 1.6, z / 1.1, 4);
  const edge = between(2.2, 0, out) * between(0.3, 0.5, lace);
  // Crests are about 29 apart, as 4.6 times a full turn; the noise bends them.
  const line = Math.sin(out / 4.6 + 2.4 * noise(x / 26, 3) + 0.8 * noise(x / 6, z / 9));
  const breaker = between(0.8, 1, line) * between(42, 6, out) * between(0.4, 0.62, lace + 0.12 * noise(x / 15, 9));
  return Math.min(0.95, edge + 0.9 * breaker);
}

/** How high the land on the right stands over the horizon. */
function headland(across) {
  // A much lower rise stands on the left, 0.012 against 0.052.
  const rise = between(0.24, 0.62, across) * 0.052 + between(-0.3, -0.62, across) * 0.012;
  return rise * (0.75 + 0.5 * fbm(across * 9, 2, 5));
}

function hill(across, y, top) {
  const woods = fbm(across * 70, y * 160, 5);
  const land = mix([0.2, 0.3, 0.2], [0.46, 0.48, 0.38], between(0.45, 0.7, woods) * between(top, 0, y));
  return mix(land, [0.5, 0.68, 0.82], 0.5);
}

function sky([x, y, z]) {
  const up = Math.max(0, y);
  const clear = mix([0.56, 0.76, 0.9], [0.09, 0.3, 0.66], between(-0.05, 0.55, up));
  const [u, v] = [(1.1 * x) / (up + 0.11), (2.1 * z) / (up + 0.11)];
  const thick = fbm(u + 5.2, v + 1.4, 7);
  // A second look a little to one side: where the cloud is thinner there, this place is lit, and
  // otherwise it is in shade.
  const towards = fbm(u + 5.12, v + 1.62, 5);
  const cloud = between(0.53, 0.68, thick) * between(0.015, 0.09, up);
  const lit = mix([0.66, 0.73, 0.82], [1.15, 1.15, 1.13], between(-0.06, 0.07, thick - towards + 0.02));
  return mix(clear, lit, 0.92 * cloud);
}
