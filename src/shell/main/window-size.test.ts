/*
 * Plays screens that come, change and go by emitting the screen module's events and replacing the
 * list of displays, and reads what is then asked of the window. The first test is about sizes, the
 * second about position. There the window is a plain variable that setBounds writes and getBounds
 * reads, so a move made by the code is seen by its next step.
 */
import { EventEmitter } from 'node:events';
import { type BrowserWindow, type Display, type Rectangle, screen } from 'electron';
import { afterEach, expect, test, vi } from 'vitest';
import { followScreens, windowSizes } from './window-size';

const LARGE = display({ x: 1280, y: 0, width: 2560, height: 1440 });
/** A laptop of 1920 × 1080 at 150 %. */
const LAPTOP = display({ x: 0, y: 0, width: 1280, height: 720 });

/** With a taskbar at its lower end. */
function display(bounds: Rectangle): Display {
  // Takes 48 off the height, so the free area is 1392 high on LARGE and 672 on LAPTOP.
  const workArea = { ...bounds, height: bounds.height - 48 };
  return { bounds, workArea, workAreaSize: workArea } as Partial<Display> as Display;
}

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('a window fits on every screen that there is, also on one that comes later', () => {
  vi.spyOn(screen, 'getPrimaryDisplay').mockReturnValue(LARGE);
  const displays = vi.spyOn(screen, 'getAllDisplays').mockReturnValue([LARGE]);
  expect(windowSizes()).toEqual({ width: 1480, height: 920, minWidth: 1120, minHeight: 700 });

  const setMinimumSize = vi.fn();
  const window = Object.assign(new EventEmitter(), { setMinimumSize });
  followScreens(window as unknown as BrowserWindow);
  displays.mockReturnValue([LARGE, LAPTOP]);
  screen.emit('display-added');
  // The smallest height is cut from 700 to the laptop's 672; the width of 1120 fits both screens.
  expect(setMinimumSize.mock.calls).toEqual([[1120, 672]]);
  window.emit('closed');
  screen.emit('display-removed');
  // Still one call: the listeners on the screen have gone with the window.
  expect(setMinimumSize).toHaveBeenCalledOnce();

  vi.mocked(screen.getPrimaryDisplay).mockReturnValue(LAPTOP);
  expect(windowSizes()).toEqual({ width: 1280, height: 672, minWidth: 1120, minHeight: 672 });
});

test('when its screen goes, the window comes whole onto the one that is left, and has its size again when it is back', () => {
  vi.useFakeTimers();
  const displays = vi.spyOn(screen, 'getAllDisplays').mockReturnValue([LAPTOP, LARGE]);
  screen.getDisplayMatching = () => LAPTOP;
  // On both screens.
  let bounds: Rectangle = { x: 900, y: 40, width: 1480, height: 660 };
  let isMaximized = false;
  const setBounds = vi.fn((wanted: Rectangle) => {
    bounds = wanted;
  });
  const others = { setMinimumSize() {}, isMinimized: () => false, isFullScreen: () => false };
  const asked = { getBounds: () => bounds, isMaximized: () => isMaximized };
  const window = Object.assign(new EventEmitter(), { ...others, ...asked, setBounds });
  followScreens(window as unknown as BrowserWindow);
  const change = (...event: unknown[]) => {
    screen.emit(...(event as [string]));
    // Longer than the 1000 ms for which the move is put off, so a move that is due has been tried
    // when this returns.
    vi.advanceTimersByTime(5000);
  };

  // The corners, taken 16 further in, lie at 916 and 2364 across, one on each screen, so the
  // window is in sight and stays.
  change('display-metrics-changed', {}, LARGE, ['bounds']);
  displays.mockReturnValue([LAPTOP]);
  // Its right corners are now on no screen, yet a change of the work area alone does not move the
  // window.
  change('display-metrics-changed', {}, LAPTOP, ['workArea']);
  expect(setBounds).not.toHaveBeenCalled();

  // Windows moves it, and leaves it as large as it was.
  const moved = { x: 120, y: 40, width: 1480, height: 920 };
  bounds = moved;
  // A maximised window is not moved, but the move stays due until unmaximize asks for it again.
  isMaximized = true;
  change('display-removed', {}, LARGE);
  expect(setBounds).not.toHaveBeenCalled();
  isMaximized = false;
  window.emit('unmaximize');
  vi.advanceTimersByTime(5000);
  // 1480 × 920 is cut to 1280 × 672, which leaves no room to shift, so the corner lands on 0, 0.
  expect(bounds).toEqual(LAPTOP.workArea);

  displays.mockReturnValue([{ ...LARGE, bounds: { ...LARGE.bounds, x: 0 } }]);
  change('display-added', {}, LARGE);
  // The window still lies where it was brought, so its earlier bounds count again, and those are
  // in sight on the screen that is back.
  expect(bounds).toEqual(moved);
  window.emit('closed');
});
