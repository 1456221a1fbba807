import { currentTheme } from '../../shell/theme';
import { between, makeParticles } from './particles';

/** How the cube is turned, in radians. */
interface Turn {
  yaw: number;
  pitch: number;
}

export interface CubeLook {
  /** From 0, a loose sphere, to 1, a cube. */
  settled: number;
  /** Of the cube. */
  turn: Turn;
  /** Of the sphere. */
  drift: Turn;
  /** In seconds, for what floats about its place. */
  clock: number;
}

/** The cloud spans so much of the smaller side to each side of its middle. */
const SPAN = 0.37;

const COLOURS = {
  dark: { dot: 'rgb(198 222 224)', haze: 'rgb(118 157 164)' },
  light: { dot: 'rgb(44 57 61)', haze: 'rgb(131 160 178)' },
};

const particles = makeParticles();

/** Draws the cloud into a picture of this size in pixels of the page. */
export function drawCube(
  pen: CanvasRenderingContext2D,
  { width, height }: { width: number; height: number },
  look: CubeLook,
): void {
  const { settled, turn, drift } = look;
  const yaw = between(drift.yaw, turn.yaw, settled);
  const pitch = between(drift.pitch, turn.pitch, settled);
  const seen = particles.map((particle) => ({ ...particle, ...projected(particle, look, { yaw, pitch }) }));
  const farthest = Math.max(0.0001, ...seen.map(({ x, y }) => Math.hypot(x, y)));
  const scale = (Math.min(width, height) * SPAN) / farthest;
  const { dot, haze } = COLOURS[currentTheme()];
  pen.clearRect(0, 0, width, height);
  const disc = (x: number, y: number, radius: number, colour: string, alpha: number) => {
    pen.globalAlpha = Math.min(1, alpha);
    pen.fillStyle = colour;
    pen.beginPath();
    pen.arc(x, y, radius, 0, 2 * Math.PI);
    pen.fill();
  };
  for (const { x, y, near, alpha, size, isOnEdge } of seen) {
    // The edges of the cube are even strokes before its faces, and no haze lies around them.
    const strength = between(alpha, isOnEdge ? 0.8 : alpha * 0.6, settled) * (0.44 + 0.56 * near);
    const radius = between(size, isOnEdge ? 0.8 : size * 0.8, settled) * near;
    const [left, top] = [width / 2 + x * scale, height / 2 + y * scale];
    disc(left, top, radius * 2.5, haze, strength * 0.14 * (1 - settled));
    disc(left, top, radius, dot, strength);
  }
}

/** Where a particle is seen; `near` is above 1 for what is nearer than the middle. */
function projected(
  { loose, tight, phase, speed }: (typeof particles)[number],
  { settled, clock }: CubeLook,
  { yaw, pitch }: Turn,
): { x: number; y: number; near: number } {
  const floating = (1 - settled) * 0.028;
  const x = between(loose.x, tight.x, settled) + Math.sin(clock * speed + phase) * floating;
  const y = between(loose.y, tight.y, settled) + Math.cos(clock * speed * 0.83 + phase) * floating;
  const z = between(loose.z, tight.z, settled);
  const across = x * Math.cos(yaw) - z * Math.sin(yaw);
  const deep = x * Math.sin(yaw) + z * Math.cos(yaw);
  const up = y * Math.cos(pitch) - deep * Math.sin(pitch);
  const away = y * Math.sin(pitch) + deep * Math.cos(pitch);
  const near = 1 / Math.max(0.62, 1 + away * 0.22);
  return { x: across * near, y: up * near, near };
}
