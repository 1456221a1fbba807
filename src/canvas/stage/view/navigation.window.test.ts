/*
 * Drives pans and zooms with a mouse and compares what the user sees under way with what is drawn
 * in the end. `view()` is the view that has been committed and `shownView()` the one on the
 * screen, so many tests assert both, along with the number of layer draws between them. Timers run
 * only when a test advances them, while frames go on by themselves: a step is typically a mouse
 * action, then time, then a frame, then the assertions.
 */
import type { CDPSession } from '@vitest/browser-playwright';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import { clearScene } from '../clearing';
import { nodeFromTarget, registerNodeKind } from '../node-kinds';
import { layers, mount, stage, wrap } from '../stage';
import { nextFrame, openTestCanvas, putCard } from '../test-canvas';
import { mouse } from '../test-mouse';
import { panelsWorld } from './panels-world';
import { clientToWorld, setView, shownView, view } from './view';

// Photographs are read as 800 × 600 pixels, so the page must have just that size.
await page.viewport(800, 600);
openTestCanvas();
const grid = wrap().querySelector<HTMLCanvasElement>('.canvas-grid');

/** Time stands still in each test, so that a slow machine does not end a zoom between two steps of the wheel. */
beforeEach(async () => {
  clearScene();
  setView({ x: 0, y: 0, scale: 1 });
  await mouse.move(1, 1);
  // `requestAnimationFrame` is left real, or `nextFrame` would wait for a clock that nobody moves.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
  onTestFinished(() => {
    vi.useRealTimers();
  });
});

/** Counts every draw of every layer from now on. */
async function countDraws(): Promise<() => number> {
  // Lets what the setup has queued run out and be drawn first, so that it is not counted.
  vi.advanceTimersByTime(500);
  await nextFrame();
  let draws = 0;
  for (const layer of Object.values(layers())) layer.on('draw.counted', () => draws++);
  onTestFinished(() => {
    for (const layer of Object.values(layers())) layer.off('draw.counted');
  });
  // Each layer counts for itself: one draw of the whole canvas adds as many as there are layers.
  return () => draws;
}

/** What is found on the screen before and after a change; the grid is left out. */
async function aroundChange<Found>(
  change: () => unknown,
  find: (photo: Uint8ClampedArray) => Found,
): Promise<[before: Found, after: Found]> {
  if (grid) grid.hidden = true;
  const before = find(await photograph());
  await change();
  await nextFrame();
  const after = find(await photograph());
  if (grid) grid.hidden = false;
  return [before, after];
}

/** The middle of all that is darker than the ground, and how much of it there is, in pixels. */
function drawingIn(photo: Uint8ClampedArray): { x: number; y: number; area: number } {
  const sum = { x: 0, y: 0, area: 0 };
  for (let place = 0; place < photo.length; place += 4) {
    // A red of 0x88 counts as a whole pixel and 255 as none; a blurred edge of 196 adds about a
    // half. So the sums hardly change when an edge falls between two pixels.
    const darkness = (255 - (photo[place] ?? 255)) / (255 - 0x88);
    sum.x += darkness * ((place / 4) % 800);
    sum.y += darkness * Math.floor(place / 4 / 800);
    sum.area += darkness;
  }
  return { x: sum.x / sum.area, y: sum.y / sum.area, area: sum.area };
}

async function photograph(): Promise<Uint8ClampedArray> {
  const session: CDPSession = cdp();
  // A screenshot has the transforms of a preview in it, which the pixels of the layers' own
  // canvases would not show.
  const { data } = await session.send('Page.captureScreenshot');
  const picture = await createImageBitmap(await (await fetch(`data:image/png;base64,${data}`)).blob());
  const context = new OffscreenCanvas(800, 600).getContext('2d');
  context?.drawImage(picture, 0, 0);
  return context?.getImageData(0, 0, 800, 600).data ?? new Uint8ClampedArray();
}

test('a wheel zoom draws nothing until its steps have ended, and then once what is seen already', async () => {
  putCard('one', 100, 100);
  putCard('two', 300.3, 220.7, 120, 90);
  const draws = await countDraws();
  const under = clientToWorld(310, 255);
  // No movement counts for more than a notch, and none when it goes sideways.
  for (const deltaY of [-120, -360, 0, 120, -120, -120]) await mouse.wheel(310, 255, deltaY);
  // A touchpad sends many small ones.
  for (const deltaY of [-60, -40, -20]) {
    mount().dispatchEvent(new WheelEvent('wheel', { deltaY, clientX: 310, clientY: 255, bubbles: true }));
  }
  await nextFrame();
  expect([draws(), view()]).toEqual([0, { x: 0, y: 0, scale: 1 }]);
  // The first six turns add up to 1 + 1 + 0 - 1 + 1 + 1 = 3 notches, and the three small ones, 120
  // together, to a fourth: 1.15 to the power of 4 is 1.749, shown as 175%.
  expect(shownView().scale).toBeCloseTo(1.15 ** 4, 6);
  expect(document.getElementById('st-zoom')?.textContent).toBe('175%');

  // The zoom is committed 180 milliseconds after its last step: one before that, the view is still
  // the old one. The photograph in between takes no time on the faked clock.
  vi.advanceTimersByTime(179);
  expect(view().scale).toBe(1);
  const [before, after] = await aroundChange(() => vi.advanceTimersByTime(1), drawingIn);
  expect(Math.hypot(after.x - before.x, after.y - before.y)).toBeLessThan(0.2);
  expect(after.area / before.area).toBeCloseTo(1, 2);
  expect(draws()).toBe(Object.keys(layers()).length);
  expect(view().scale).toBeCloseTo(1.15 ** 4, 6);
  expect(clientToWorld(310, 255).x).toBeCloseTo(under.x, 6);
  expect(clientToWorld(310, 255).y).toBeCloseTo(under.y, 6);
});

test('a pan draws nothing until the button is let go, be it outside the window, and then once what is seen already', async () => {
  putCard('one', 300, 300);
  const panel = document.createElement('div');
  panel.textContent = '面板';
  panelsWorld().append(panel);
  const draws = await countDraws();
  await mouse.move(10, 10);
  // Listens only after the pointer has come to its start, as that move is no part of the pan.
  const noticed = vi.fn();
  for (const type of ['pointerdown', 'mousedown', 'pointermove', 'pointerup', 'click']) {
    panel.addEventListener(type, noticed);
  }
  await mouse.press(10, 10, 'middle');
  for (const x of [100, 200.4, -90.3]) await mouse.move(x, 30.2);
  await nextFrame();
  // The way is shown in whole pixels: from 10 to -90.3 it is -100.3, which becomes -100, and from
  // 10 to 30.2 it is 20.2, which becomes 20.
  expect([draws(), view(), shownView()]).toEqual([0, { x: 0, y: 0, scale: 1 }, { x: -100, y: 20, scale: 1 }]);
  expect(grid?.getBoundingClientRect().x).toBe(0);

  const [before, after] = await aroundChange(
    () => mouse.release(-90, 30),
    (photo) => photo,
  );
  // A pan by whole pixels changes no edge, so every byte must be the same, where the zoom above is
  // allowed a small difference.
  expect(after.every((value, place) => value === before[place])).toBe(true);
  expect([draws(), view()]).toEqual([Object.keys(layers()).length, { x: -100, y: 20, scale: 1 }]);
  expect(noticed).not.toHaveBeenCalled();
  panel.remove();
});

test('what a moving view has come to show is drawn on the way, at most twenty times a second', async () => {
  const draws = await countDraws();
  const all = Object.keys(layers()).length;
  const after = async (wait: number) => {
    vi.advanceTimersByTime(wait);
    await nextFrame();
    // The first number is how many times all layers have been drawn, the second how far the
    // committed view has come.
    return [draws() / all, view().x];
  };
  await mouse.press(300, 300, 'middle');
  await mouse.move(310, 300);
  expect(await after(0)).toEqual([1, 10]);
  await mouse.move(330, 300);
  // Only 40 milliseconds have passed since the last draw; the 10 that follow make it 50, a
  // twentieth of a second.
  expect(await after(40)).toEqual([1, 10]);
  expect(await after(10)).toEqual([2, 30]);
  expect(grid?.getBoundingClientRect().x).toBe(0);
  await mouse.release(330, 300);

  // Further in, there is nothing that is not drawn.
  await after(500);
  await mouse.wheel(400, 300, -120);
  expect((await after(100))[1]).toBe(30);
  await mouse.wheel(400, 300, 120);
  await mouse.wheel(400, 300, 120);
  // One notch in and two out leave a scale of 1 / 1.15, which shows more than was drawn, so the
  // view is committed without waiting for the zoom to end.
  expect((await after(0))[1]).not.toBe(30);
});

test('a press in the middle of a zoom is for what the user sees there', async () => {
  const pressed = vi.fn();
  stage().on('mousedown.tested', ({ target }) => pressed(nodeFromTarget(target)?.vdId));
  onTestFinished(() => {
    stage().off('mousedown.tested');
  });
  putCard('middle', 350, 250);
  putCard('outside', 1000, 250);
  await nextFrame();
  for (const step of [1, 1, 1, 1, 1]) await mouse.wheel(400, 300, 120 * step);
  // 600 world units from the pointer, where nothing has been drawn yet.
  await mouse.press(400 + 650 / 1.15 ** 5, 300);
  await mouse.release(400, 300);
  for (const step of [1, 1, 1, 1, 1]) await mouse.wheel(400, 300, -120 * step);
  // Back at a scale of 1, the card reaches to 450. At half the scale it would end at about 425,
  // and this press would miss it.
  await mouse.press(445, 300);
  await mouse.release(445, 300);
  expect(pressed.mock.calls.flat()).toEqual(['outside', 'middle']);
  expect(stage().getRelativePointerPosition()).toEqual(clientToWorld(445, 300));
});

test('with Space held a drag pans, also over a picture; Space on a button stays with the button', async () => {
  putCard('card', 100, 100);
  await nextFrame();
  const drag = async (x: number, y: number) => {
    await mouse.press(x, y);
    await mouse.move(x + 50, y + 20);
    await mouse.release(x + 50, y + 20);
    return view().x;
  };
  expect(await drag(400, 400)).toBe(0);
  // Presses Space without letting it go; `{/ }` further down releases it.
  await userEvent.keyboard('{ >}');
  expect(await drag(150, 150)).toBe(50);
  expect(await drag(400, 400)).toBe(100);
  // The stage knows where the pointer is now, though it has seen nothing of the pan.
  expect(stage().getRelativePointerPosition()).toEqual(clientToWorld(450, 420));
  await userEvent.keyboard('{/ }');
  expect(await drag(400, 400)).toBe(100);

  const button = document.createElement('button');
  document.body.append(button);
  button.focus();
  await userEvent.keyboard('{ >}');
  // The focused button has the keys, so Space does not arm a pan and the view stays at 100.
  expect(await drag(400, 400)).toBe(100);
  await userEvent.keyboard('{/ }');
  button.remove();
});

test('a middle click pastes nothing, wherever it is, but into a field', () => {
  const field = document.createElement('input');
  document.body.append(field);
  const isKept = (element: Element) =>
    !element.dispatchEvent(new MouseEvent('mouseup', { button: 1, bubbles: true, cancelable: true }));
  expect([document.body, mount(), field].map(isKept)).toEqual([true, true, false]);
  field.remove();
});

test('a pan ends where it stands when the window loses the user', async () => {
  await mouse.press(300, 300, 'middle');
  await mouse.move(330, 300);
  dispatchEvent(new Event('blur'));
  // Were the pan still going on, this would take the view to 100.
  await mouse.move(400, 300);
  await mouse.release(400, 300);
  expect(view().x).toBe(30);
});

test('the wheel turned in the middle of a pan zooms the canvas as it lies there', async () => {
  await mouse.press(300, 300, 'middle');
  await mouse.move(400, 300);
  const under = clientToWorld(400, 300);
  await mouse.wheel(400, 300, -120);
  // Long enough for the zoom to be over while the button is still held; the next move must carry
  // on from the zoomed view.
  vi.advanceTimersByTime(500);
  await mouse.move(410, 300);
  await mouse.release(410, 300);
  expect(view().scale).toBeCloseTo(1.15, 6);
  // The point under the pointer at the turn of the wheel has gone along with the last 10 pixels.
  expect(clientToWorld(410, 300).x).toBeCloseTo(under.x, 6);
  expect(mount().style.transform).toBe('');
});

test('a node can take the wheel, where it is turned over it and no zoom of the canvas has begun', async () => {
  const turned: unknown[] = [];
  registerNodeKind({
    type: 'panorama',
    build: ({ id }) => putCard(id),
    write: ({ vdId: id, vdType: type }) => ({ id, type }),
    turnWheel(_, notches, at) {
      // Noted before the answer, so a turn that the node declines is counted as well.
      turned.push([notches, at]);
      // Its head is the canvas's.
      return at.y > 20;
    },
  });
  putCard('panorama', 100, 100, 200, 200, 'panorama').scale({ x: 2, y: 2 });
  await mouse.wheel(300, 200, -120);
  // The node stands at 100, 100 and is scaled by 2, so the pointer at 300, 200 is at (300 - 100) /
  // 2 = 100 and (200 - 100) / 2 = 50 within it.
  expect([turned, shownView().scale]).toEqual([[[1, { x: 100, y: 50 }]], 1]);
  await mouse.wheel(300, 110, 120);
  await mouse.wheel(300, 200, 120);
  // The second turn is at a height of 5 in the node, which declines it, and the canvas begins to
  // zoom. The third is over the node's own part, but it is not asked any more, so both zoom the
  // canvas.
  expect(turned).toHaveLength(2);
  expect(shownView().scale).toBeCloseTo(1.15 ** -2, 6);
});
