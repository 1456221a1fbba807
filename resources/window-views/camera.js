import sharp from 'sharp';
import { chance } from './noise.js';

/**
 * Takes a picture: `seen` answers the light that comes from a direction. The view goes along z, turned by `heading` and tilted
 * by `pitch`; `lens` is how high something is that fills the picture from a distance of 1.
 */
export function photograph({ width, height, samples, lens, pitch, heading = 0, exposure = 1, glow = 0, seen }) {
  const light = new Float32Array(width * height * 3);
  const random = chance(3);
  const [sin, cos] = [Math.sin(pitch), Math.cos(pitch)];
  const [turned, ahead] = [Math.sin(heading), Math.cos(heading)];
  const grid = Math.round(Math.sqrt(samples));
  for (let y = 0; y < height; y += 1) {
    for (let x = 0; x < width; x += 1) {
      const at = 3 * (y * width + x);
      for (let sample = 0; sample < grid * grid; sample += 1) {
        const right = x + ((sample % grid) + random()) / grid - width / 2;
        const up = height / 2 - y - (Math.floor(sample / grid) + random()) / grid;
        const [dx, dy] = [(right * lens) / height, (up * lens) / height];
        const length = Math.hypot(dx, dy, 1);
        const away = cos - dy * sin;
        const direction = [dx * ahead + away * turned, dy * cos + sin, away * ahead - dx * turned].map(
          (value) => value / length,
        );
        const colour = seen(direction, random);
        // One bright dot among dark ones would be seen as a fault.
        for (let channel = 0; channel < 3; channel += 1) light[at + channel] += Math.min(12, colour[channel]);
      }
      for (let channel = 0; channel < 3; channel += 1) light[at + channel] *= exposure / (grid * grid);
    }
  }
  return glow ? withGlow(light, width, height, glow) : light;
}

/** Bright lights shine over their edges, as they do in every lens. */
function withGlow(light, width, height, strength) {
  const bright = light.map((value) => Math.max(0, value - 0.8));
  for (const [radius, share] of [
    [height / 160, 0.5],
    [height / 40, 0.3],
    [height / 12, 0.2],
  ]) {
    const spread = blurred(bright, width, height, Math.max(1, Math.round(radius)));
    for (let place = 0; place < light.length; place += 1) light[place] += spread[place] * share * strength;
  }
  return light;
}

/** Three times the mean of the neighbours comes close to a soft round spot. */
function blurred(light, width, height, radius) {
  let from = light;
  for (let round = 0; round < 3; round += 1) {
    from = averaged(averaged(from, width, height, 3, 3 * width, radius), height, width, 3 * width, 3, radius);
  }
  return from;
}

function averaged(light, length, lines, step, stride, radius) {
  const result = new Float32Array(light.length);
  for (let line = 0; line < lines; line += 1) {
    for (let channel = 0; channel < 3; channel += 1) {
      const start = line * stride + channel;
      const at = (place) => light[start + Math.min(length - 1, Math.max(0, place)) * step];
      let sum = 0;
      for (let place = -radius; place <= radius; place += 1) sum += at(place);
      for (let place = 0; place < length; place += 1) {
        result[start + place * step] = sum / (2 * radius + 1);
        sum += at(place + radius + 1) - at(place - radius);
      }
    }
  }
  return result;
}

/** Develops the light as film does, and stores it as JPEG. */
export async function develop(light, { width, height, file }) {
  const random = chance(11);
  const pixels = new Uint8Array(light.length);
  for (let place = 0; place < light.length; place += 1) {
    const value = light[place];
    const seen = (value * (2.51 * value + 0.03)) / (value * (2.43 * value + 0.59) + 0.14);
    const grain = (random() - 0.5) * 0.012;
    pixels[place] = 255 * Math.min(1, Math.max(0, seen ** (1 / 2.2) + grain));
  }
  await sharp(pixels, { raw: { width, height, channels: 3 } })
    .jpeg({ quality: 84, mozjpeg: true })
    .toFile(file);
}
