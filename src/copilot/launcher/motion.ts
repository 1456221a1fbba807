import { followScreenRatio, screenRatio } from '../../canvas/stage/stage';
import { clamp } from '../../contract/numbers';
import { isCanvasCovered } from '../../shell/keys/layers';
import { $ } from '../../shell/page-elements';
import { followTheme } from '../../shell/theme';
import { type CubeLook, drawCube } from './cube';

interface Motion {
  /** The cloud becomes a cube, or a sphere again. */
  setActive(isActive: boolean): void;
  /** The cloud becomes a cube, and that turns to a point of the page. */
  turnTo(at: { clientX: number; clientY: number }): void;
  /** It turns back. */
  turnBack(): void;
  isAssembled(): boolean;
  /** Nothing is drawn while it is covered. */
  setCovered(isCovered: boolean): void;
}

const REST = { yaw: -0.46, pitch: -0.28 };

/**
 * In milliseconds: what only drifts moves a few pixels a second, and is drawn 15 times. A frame of the page costs more than all
 * that is drawn in it.
 */
const IDLE_FRAME = 1000 / 15;

/** After so many milliseconds without a hand at mouse or keyboard, nobody looks. */
const UNUSED = 20_000;

/** In seconds: after a late frame, nothing jumps. */
const LONGEST_STEP = 0.08;

/** Nearer than this, nobody sees a difference. */
const NEAR = 0.002;

/**
 * Keeps the cloud on a button moving. Nothing is drawn, and no frame is asked for, while it cannot be seen, the user moves the
 * canvas or does nothing at all, nor once nothing changes any more: that is so for a whole cube, and for who wants no motion.
 */
export function startMotion(button: HTMLElement, canvas: HTMLCanvasElement): Motion {
  const pen = canvas.getContext('2d');
  const calm = matchMedia('(prefers-reduced-motion: reduce)');
  const look: CubeLook = { settled: 0, turn: { ...REST }, drift: { yaw: 0, pitch: -0.3 }, clock: 0 };
  let wanted = { ...REST };
  let [goal, frame, lastPaint, lastUse] = [0, 0, Number.NEGATIVE_INFINITY, performance.now()];
  let pause: ReturnType<typeof setTimeout> | undefined;
  let [isCovered, isCanvasBusy] = [false, false];
  /** The canvas's, as the page was last laid out: to ask in each frame would lay out all that is on it. */
  let size = { width: 0, height: 0 };

  const isUsed = () => performance.now() - lastUse < UNUSED;
  const canBeSeen = () => !document.hidden && !isCovered && !isCanvasBusy && !isCanvasCovered() && size.width > 0;
  const wake = () => {
    clearTimeout(pause);
    if (!frame && canBeSeen()) frame = requestAnimationFrame(draw);
  };

  function draw(time: number): void {
    frame = 0;
    if (!canBeSeen()) return;
    advance(Math.min(LONGEST_STEP, Math.max(0, time - lastPaint) / 1000));
    lastPaint = time;
    paint();
    if (!isAtRest()) wake();
    // Only the loose cloud drifts.
    else if (goal === 0 && !calm.matches && isUsed()) pause = setTimeout(wake, IDLE_FRAME);
  }

  function advance(seconds: number): void {
    const { turn, drift } = look;
    const towards = (from: number, to: number, pace: number) =>
      Math.abs(to - from) < NEAR ? to : to + (from - to) * Math.exp(-seconds * pace);
    look.settled = towards(look.settled, goal, calm.matches ? 20 : 6.2);
    turn.yaw = towards(turn.yaw, wanted.yaw, 8.5);
    turn.pitch = towards(turn.pitch, wanted.pitch, 8.5);
    if (calm.matches) return;
    look.clock += seconds;
    drift.yaw += seconds * 0.1 * (1 - look.settled);
    drift.pitch = -0.3 + Math.sin(look.clock * 0.18) * 0.07;
    // However long it has drifted, it is less than half a turn from there to the cube.
    if (!look.settled) drift.yaw -= 2 * Math.PI * Math.round((drift.yaw - turn.yaw) / (2 * Math.PI));
  }

  const isAtRest = () => look.settled === goal && look.turn.yaw === wanted.yaw && look.turn.pitch === wanted.pitch;

  function paint(): void {
    const { width, height } = size;
    const ratio = screenRatio();
    const [across, down] = [Math.round(width * ratio), Math.round(height * ratio)];
    if (canvas.width !== across || canvas.height !== down) Object.assign(canvas, { width: across, height: down });
    pen?.setTransform(ratio, 0, 0, ratio, 0, 0);
    if (pen) drawCube(pen, { width, height }, look);
  }

  for (const type of ['pointermove', 'pointerdown', 'wheel', 'keydown']) {
    const use = () => {
      const wasUsed = isUsed();
      lastUse = performance.now();
      if (!wasUsed) wake();
    };
    addEventListener(type, use, { capture: true, passive: true });
  }
  addEventListener('vd-canvas-activity', ({ detail }) => {
    isCanvasBusy = !!detail?.active;
    wake();
  });
  document.addEventListener('visibilitychange', wake);
  calm.addEventListener('change', wake);
  followTheme(wake);
  followScreenRatio(wake);
  new ResizeObserver(([entry]) => {
    if (entry) size = entry.contentRect;
    wake();
  }).observe(canvas);
  const main = $('main');
  // Whatever covers the canvas keeps the keys from it.
  if (main) new MutationObserver(wake).observe(main, { attributeFilter: ['aria-hidden'] });
  wake();

  return {
    setActive(isActive) {
      goal = isActive ? 1 : 0;
      button.dataset.cubeState = isActive ? 'active' : 'idle';
      wake();
    },
    turnTo({ clientX, clientY }) {
      const { left, top, width, height } = button.getBoundingClientRect();
      const x = clamp((clientX - left) / Math.max(1, width), 0, 1);
      const y = clamp((clientY - top) / Math.max(1, height), 0, 1);
      wanted = { yaw: (x - 0.5) * 4 * Math.PI, pitch: (y - 0.5) * 0.72 * Math.PI - 0.12 };
      wake();
    },
    turnBack() {
      wanted = { ...REST };
      wake();
    },
    isAssembled: () => look.settled >= 0.7,
    setCovered(covered) {
      isCovered = covered;
      wake();
    },
  };
}
