interface Point3 {
  x: number;
  y: number;
  z: number;
}

/** One of the many small bodies that are a loose sphere or a cube. */
interface CubeParticle {
  /** Its place on the sphere, and on the cube. */
  loose: Point3;
  tight: Point3;
  /** It stands on an edge of the cube. */
  isOnEdge: boolean;
  /** How it floats about its place. */
  phase: number;
  speed: number;
  /** Its radius in pixels. */
  size: number;
  alpha: number;
}

const COUNT = 260;

/** From the middle of the cube to its faces. */
const HALF = 0.86;

const ON_EDGES = Math.floor(COUNT * 0.58);

/** By the signs of their x, y and z. */
const CORNERS: readonly Point3[] = [0, 1].flatMap((back) =>
  [
    [0, 0],
    [1, 0],
    [1, 1],
    [0, 1],
  ].map(([x = 0, y = 0]) => ({ x: side(x), y: side(y), z: side(back) })),
);

const EDGES = [
  [0, 1],
  [1, 2],
  [2, 3],
  [3, 0],
  [4, 5],
  [5, 6],
  [6, 7],
  [7, 4],
  [0, 4],
  [1, 5],
  [2, 6],
  [3, 7],
] as const;

const GOLDEN = 0.61803398875;

/** The particles of the cloud: they are alike at every start. */
export function makeParticles(): CubeParticle[] {
  const random = randomFrom(9231);
  return Array.from({ length: COUNT }, (_, place) => ({
    loose: onSphere(place, 0.86 + random() * 0.17),
    tight: place < ON_EDGES ? onEdge(place) : onFace(place - ON_EDGES),
    isOnEdge: place < ON_EDGES,
    phase: random() * 2 * Math.PI,
    speed: 0.4 + random() * 0.6,
    size: 0.68 + random() * 0.82,
    alpha: 0.4 + random() * 0.48,
  }));
}

function onSphere(place: number, radius: number): Point3 {
  const down = Math.acos(1 - (2 * (place + 0.5)) / COUNT);
  const around = Math.PI * (1 + Math.sqrt(5)) * place;
  return {
    x: Math.cos(around) * Math.sin(down) * radius,
    y: Math.cos(down) * radius,
    z: Math.sin(around) * Math.sin(down) * radius,
  };
}

function onEdge(place: number): Point3 {
  const [from = 0, to = 0] = EDGES[place % EDGES.length] ?? [];
  const [a, b] = [CORNERS[from], CORNERS[to]];
  if (!a || !b) throw new Error('a cube has twelve edges between eight corners');
  const part = (place * GOLDEN) % 1;
  return { x: between(a.x, b.x, part), y: between(a.y, b.y, part), z: between(a.z, b.z, part) };
}

/** Spread over all six faces, each of which is a grid. */
function onFace(place: number): Point3 {
  const count = COUNT - ON_EDGES;
  const across = Math.ceil(Math.sqrt(count / 6));
  const cells = across ** 2;
  const cell = Math.floor((place * 6 * cells) / count);
  const [face, local] = [Math.floor(cell / cells), cell % cells];
  const along = (step: number) => ((step + 0.5) / across) * 2 * HALF - HALF;
  const [u, v, depth] = [along(local % across), along(Math.floor(local / across)), side(face % 2)];
  if (face < 2) return { x: depth, y: u, z: v };
  return face < 4 ? { x: u, y: depth, z: v } : { x: u, y: v, z: depth };
}

function side(isFar: number): number {
  return isFar ? HALF : -HALF;
}

export function between(from: number, to: number, part: number): number {
  return from + (to - from) * part;
}

/** Always the same numbers between 0 and 1 from the same seed. */
function randomFrom(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}
