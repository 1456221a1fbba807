import { cell } from './noise.js';

/** From the middle of a street to that of the next, and how wide a street is, in metres. */
const BLOCK = 44;
const STREET = 15;

/**
 * A city of square blocks, each with a house that can have a narrower tower on it. `heightAt` says how high the houses of a
 * block are.
 */
export function city(heightAt) {
  const blocks = new Map();

  const blockAt = (x, z) => {
    const key = x * 4096 + z;
    const known = blocks.get(key);
    if (known) return known;
    const made = housesOf(x, z, heightAt(x * BLOCK, z * BLOCK));
    blocks.set(key, made);
    return made;
  };

  /** What a line of sight meets first: how far away, which wall, and which house; null for the sky. The ground has no house. */
  return function meet(from, direction, farthest) {
    const [ox, oy, oz] = from;
    const [dx, dy, dz] = direction;
    const ground = dy < 0 ? -oy / dy : Number.POSITIVE_INFINITY;
    const end = Math.min(farthest, ground);
    let [x, z] = [Math.floor(ox / BLOCK), Math.floor(oz / BLOCK)];
    const [stepX, stepZ] = [Math.sign(dx) || 1, Math.sign(dz) || 1];
    const [perX, perZ] = [Math.abs(BLOCK / (dx || 1e-9)), Math.abs(BLOCK / (dz || 1e-9))];
    let nextX = ((x + (stepX > 0 ? 1 : 0)) * BLOCK - ox) / (dx || 1e-9);
    let nextZ = ((z + (stepZ > 0 ? 1 : 0)) * BLOCK - oz) / (dz || 1e-9);
    let entered = 0;
    while (entered < end) {
      let nearest = null;
      for (const house of blockAt(x, z)) {
        const hit = meetBox(house, from, direction);
        if (hit && hit.far < end && (!nearest || hit.far < nearest.far)) nearest = { ...hit, house };
      }
      if (nearest) return nearest;
      if (nextX < nextZ) {
        entered = nextX;
        nextX += perX;
        x += stepX;
      } else {
        entered = nextZ;
        nextZ += perZ;
        z += stepZ;
      }
    }
    return ground <= farthest ? { far: ground, wall: [0, 1, 0], house: null } : null;
  };
}

function housesOf(x, z, height) {
  if (height <= 0) return [];
  const chanceOf = (layer) => cell(x, z, layer);
  const inset = STREET / 2 + 4 * chanceOf(1);
  const house = {
    id: Math.floor(chanceOf(2) * 1e6),
    low: [x * BLOCK + inset, 0, z * BLOCK + inset],
    high: [(x + 1) * BLOCK - inset, height, (z + 1) * BLOCK - inset],
    tone: chanceOf(3),
    bay: 2.4 + 2 * chanceOf(4),
  };
  if (height < 40 || chanceOf(5) < 0.45) return [house];
  const foot = height * (0.15 + 0.3 * chanceOf(6));
  const narrower = 3 + 4 * chanceOf(7);
  const tower = {
    ...house,
    low: [house.low[0] + narrower, 0, house.low[2] + narrower],
    high: [house.high[0] - narrower, height, house.high[2] - narrower],
  };
  return [{ ...house, high: [house.high[0], foot, house.high[2]] }, tower];
}

/** Where a line of sight meets a box: how far away, and on which side. */
export function meetBox({ low, high }, from, direction) {
  let [near, far, axis] = [0, Number.POSITIVE_INFINITY, -1];
  for (let place = 0; place < 3; place += 1) {
    const speed = direction[place] || 1e-9;
    const one = (low[place] - from[place]) / speed;
    const other = (high[place] - from[place]) / speed;
    const first = Math.min(one, other);
    if (first > near) [near, axis] = [first, place];
    far = Math.min(far, Math.max(one, other));
  }
  if (near >= far || axis < 0) return null;
  const wall = [0, 0, 0];
  wall[axis] = -Math.sign(direction[axis]);
  return { far: near, wall };
}

/** What stands at a point of a wall: which floor and window, and whether that is glass. */
export function windowAt({ id, bay }, wall, [x, y, z]) {
  const along = wall[0] ? z : x;
  const [floor, column] = [Math.floor(y / 3.3), Math.floor(along / bay)];
  const [up, side] = [y / 3.3 - floor, along / bay - column];
  return { isGlass: up > 0.28 && up < 0.88 && side > 0.14 && side < 0.86, chance: cell(floor, column, id), floor };
}
