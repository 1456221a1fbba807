/*
 * Runs the launcher in a browser page and checks when its cloud is drawn, what a press does and
 * where the particles lie. Drawing is measured through a spy on clearRect: drawings counts the
 * calls on the launcher's canvas, drawn counts them within a span of time, and isMoving waits for
 * new ones. A new launcher is started before each test on a new project, and its button is removed
 * afterwards.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import '../../page/styles/index.css';
import { changeProject } from '../../canvas/stage/project-scope';
import { markViewportGesture } from '../../canvas/stage/view/activity';
import { openFreshProject, openTestNodes, toasts } from '../../canvas/test-nodes';
import { showPublished } from '../../shell/publishing';
import { type Launcher, startLauncher } from './launcher';
import { makeParticles } from './particles';

openTestNodes();

/**
 * startMotion looks this element up once, at its start, and watches its aria-hidden from then on,
 * so it has to stand on the page before the first launcher does.
 */
const main = document.createElement('main');
main.id = 'main';
document.body.append(main);

const toggle = vi.fn();
const paints = vi.spyOn(CanvasRenderingContext2D.prototype, 'clearRect');
let launcher: Launcher;

beforeEach(() => {
  openFreshProject();
  toggle.mockClear();
  launcher = startLauncher(toggle);
});

// The launcher's window listeners outlive the button. A removed canvas is observed with a width of
// 0, and that keeps its motion from drawing into the next test's count.
afterEach(() => launcher.button.remove());

const wait = (duration: number) => new Promise((resolve) => setTimeout(resolve, duration));
const state = () => launcher.button.dataset.cubeState;

/** How often the cloud has been drawn. */
function drawings(): number {
  const pens = paints.mock.contexts as CanvasRenderingContext2D[];
  return pens.filter(({ canvas }) => canvas.id === 'copilot-cube-motion').length;
}

/** How often the cloud is drawn from now on, within so many milliseconds. */
async function drawn(duration = 300): Promise<number> {
  await wait(50);
  const before = drawings();
  await wait(duration);
  return drawings() - before;
}

async function isMoving(): Promise<void> {
  const before = drawings();
  // Two more drawings are asked for, since a single one may be the last before the cloud comes to
  // rest.
  await expect.poll(drawings).toBeGreaterThan(before + 1);
}

/** Something that keeps the launcher from being seen, and its end. */
const covers: Record<string, () => () => void> = {
  'the page is hidden'() {
    const hide = (isHidden: boolean) => {
      // An own property hides the getter that document inherits; it is configurable so that it can
      // be defined again.
      Object.defineProperty(document, 'hidden', { configurable: true, value: isHidden });
      document.dispatchEvent(new Event('visibilitychange'));
    };
    hide(true);
    return () => hide(false);
  },
  'the assistant is open'() {
    launcher.setOpen(true);
    return () => launcher.setOpen(false);
  },
  'something covers the canvas'() {
    main.ariaHidden = 'true';
    return () => {
      main.ariaHidden = null;
    };
  },
};

test.each(Object.entries(covers))('while %s, nothing is drawn and no frame is asked for', async (_, cover) => {
  await isMoving();
  const uncover = cover();
  onTestFinished(uncover);
  const frames = vi.spyOn(window, 'requestAnimationFrame');
  onTestFinished(() => frames.mockRestore());
  // The rest of the page may still have had a frame to ask for.
  const goesOn = async () => {
    frames.mockClear();
    return [await drawn(), frames.mock.calls.length];
  };
  await expect.poll(goesOn).toEqual([0, 0]);
  uncover();
  await isMoving();
});

test('a canvas that is being moved has all frames for itself; at rest, the cloud takes fifteen a second at the most', async () => {
  markViewportGesture(60_000);
  expect(await drawn()).toBe(0);
  markViewportGesture(0);
  await isMoving();
  const began = performance.now();
  const count = await drawn(1000);
  // Fifteen a second are 0.015 a millisecond, so 0.016 leaves a little room for timing.
  expect(count / (performance.now() - began)).toBeLessThanOrEqual(0.016);
});

test('while nobody uses the window, the cloud is still', async () => {
  await isMoving();
  // 25 seconds are beyond the 20 after which motion takes the window for unused. The key press
  // below then stores this same frozen time, so the gap is 0 and drawing goes on.
  const later = performance.now() + 25_000;
  const clock = vi.spyOn(performance, 'now').mockReturnValue(later);
  onTestFinished(() => clock.mockRestore());
  await expect.poll(() => drawn()).toBe(0);
  dispatchEvent(new KeyboardEvent('keydown', { key: 'a' }));
  await isMoving();
});

test('who wants no motion sees none: the cloud is drawn once, and the cube when it is wanted', async () => {
  // The media query is made when motion starts, so the launcher from beforeEach gives way to one
  // that finds it matching.
  launcher.button.remove();
  const { matchMedia } = window;
  const calm = vi.spyOn(window, 'matchMedia').mockImplementation((query) => {
    const list = matchMedia.call(window, query);
    return query.includes('reduced-motion') ? Object.defineProperty(list, 'matches', { value: true }) : list;
  });
  launcher = startLauncher(toggle);
  calm.mockRestore();
  await expect.poll(() => drawn()).toBe(0);
  launcher.button.dispatchEvent(new PointerEvent('pointerenter'));
  showPublished();
  await expect.poll(window.VDCopilotMotion.isAssembled).toBe(true);
  await expect.poll(() => drawn()).toBe(0);
});

test('it opens the assistant, on a touch screen with the second tap; without a project it says what is missing', async () => {
  await page.getByRole('button', { name: 'vizu' }).click();
  expect(toggle).toHaveBeenCalledTimes(1);

  await page.elementLocator(document.body).hover({ position: { x: 5, y: 5 } });
  await expect.poll(state).toBe('idle');
  showPublished();
  // A touch counts as a first tap only while the cube is not assembled, so the cube from the click
  // above has to fall apart first.
  await expect.poll(window.VDCopilotMotion.isAssembled).toBe(false);
  const tap = () => {
    launcher.button.dispatchEvent(new PointerEvent('pointerdown', { pointerType: 'touch' }));
    launcher.button.dispatchEvent(new MouseEvent('click', { detail: 1, bubbles: true }));
  };
  tap();
  expect([toggle.mock.calls.length, state()]).toEqual([1, 'active']);
  await expect.poll(window.VDCopilotMotion.isAssembled).toBe(true);
  tap();
  expect(toggle).toHaveBeenCalledTimes(2);

  changeProject(null);
  tap();
  expect([toggle.mock.calls.length, toasts().at(-1)]).toEqual([2, '请先新建或打开项目']);
  dispatchEvent(new CustomEvent('project-opened'));
  expect(state()).toBe('idle');
});

test('the cube has its particles on its edges and, evenly spread, on its faces', () => {
  const particles = makeParticles();
  const outer = particles.map(({ tight: { x, y, z } }) => [x, y, z].filter((at) => Math.abs(at) === 0.86).length);
  const onEdges = particles.filter(({ isOnEdge }) => isOnEdge).length;
  // 260 * 0.58 is 150.8, so 150 particles stand on edges, where two coordinates are at 0.86, or
  // three at a corner. A face particle has just one: its grid of five steps reaches 0.688 at the
  // most.
  expect([particles.length, onEdges, outer.slice(0, onEdges).every((count) => count >= 2)]).toEqual([260, 150, true]);
  expect(outer.slice(onEdges)).toEqual(Array.from({ length: 110 }, () => 1));
  expect(new Set(particles.map(({ tight }) => JSON.stringify(tight))).size).toBe(260);
});
