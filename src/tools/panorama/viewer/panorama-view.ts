import './viewer.css';
import { type Picture, UPRIGHT } from '../../../canvas/stage/media/pictures';
import { screenRatio } from '../../../canvas/stage/stage';
import type { Point } from '../../../canvas/stage/view/view';
import { wheelNotches } from '../../../canvas/stage/view/wheel';
import { clamp } from '../../../contract/numbers';
import { FRONT, type Look, pulled, radians } from '../preview/look';
import { letGoOfPanorama, projected } from '../preview/projection';

const FARTHEST = radians(88);

/** At the nearest, a quarter of the way around is as wide as so many pixels of the screen. */
const QUARTER = 4096;

/** With each notch of the wheel, so much less is seen. */
const NOTCH = 1.1;

/** With each press of an arrow key, the picture is pulled by this part of its height. */
const STEP = 0.08;

export interface PanoramaView {
  toFront(): void;
  /** Turns it by so many steps to the left, and up. */
  turn(left: number, up: number): void;
  zoom(notches: number): void;
  destroy(): void;
}

/** Fills an element of the page with what is seen of a panorama, and lets the user turn it. Fails where it cannot be drawn. */
export function showPanorama(place: HTMLElement, panorama: Picture): PanoramaView {
  const canvas = document.createElement('canvas');
  canvas.className = 'panorama-view';
  place.replaceChildren(canvas);
  let look = FRONT;
  let frame = 0;

  /** Without a graphics context, the last view stays until there is one again. */
  function draw(): boolean {
    const [width, height] = [place.clientWidth, place.clientHeight].map((side) =>
      Math.max(1, Math.round(side * screenRatio())),
    ) as [number, number];
    const view = projected(panorama, UPRIGHT, look, { width, height });
    if (!view) return false;
    if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height });
    canvas.getContext('2d', { alpha: false })?.drawImage(view, 0, 0);
    return true;
  }

  function lookAt(next: Look): void {
    look = next;
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(draw);
  }

  /** What has been taken hold of in the middle stays under the hand. */
  function pull(right: number, down: number): void {
    lookAt(pulled(look, right, down, (2 * Math.tan(look.fov / 2)) / place.clientHeight));
  }

  function magnify(times: number): void {
    const nearest = (place.clientHeight * screenRatio() * radians(90)) / QUARTER;
    lookAt({ ...look, fov: clamp(look.fov / times, Math.min(nearest, FARTHEST), FARTHEST) });
  }

  if (!draw()) {
    letGoOfPanorama(panorama);
    throw new Error('这台电脑的显卡现在不能显示全景');
  }
  followFingers(canvas, pull, magnify);
  canvas.addEventListener('wheel', (event) => {
    event.preventDefault();
    magnify(NOTCH ** wheelNotches(event));
  });
  // Its memory can be lost together with the graphics card's.
  canvas.addEventListener('contextrestored', draw);
  const sizes = new ResizeObserver(draw);
  sizes.observe(place);

  return {
    toFront: () => lookAt(FRONT),
    turn: (left, up) => pull(left * STEP * place.clientHeight, up * STEP * place.clientHeight),
    zoom: (notches) => magnify(NOTCH ** notches),
    destroy() {
      sizes.disconnect();
      cancelAnimationFrame(frame);
      letGoOfPanorama(panorama);
    },
  };
}

/** One finger, or the mouse, pulls; two that are spread or closed magnify. */
function followFingers(
  canvas: HTMLCanvasElement,
  pull: (right: number, down: number) => void,
  magnify: (times: number) => void,
): void {
  const fingers = new Map<number, Point>();
  const spread = () => {
    const [one, other] = [...fingers.values()];
    return one && other ? Math.max(1, Math.hypot(one.x - other.x, one.y - other.y)) : 0;
  };
  canvas.addEventListener('pointerdown', (event) => {
    if (event.button !== 0) return;
    fingers.set(event.pointerId, { x: event.clientX, y: event.clientY });
    canvas.setPointerCapture(event.pointerId);
  });
  canvas.addEventListener('pointermove', ({ pointerId, clientX: x, clientY: y }) => {
    const from = fingers.get(pointerId);
    if (!from) return;
    const before = spread();
    fingers.set(pointerId, { x, y });
    if (before) magnify(spread() / before);
    else pull(x - from.x, y - from.y);
  });
  for (const end of ['pointerup', 'pointercancel'] as const) {
    canvas.addEventListener(end, ({ pointerId }) => fingers.delete(pointerId));
  }
}
