import { EventEmitter } from 'node:events';
import { type BrowserWindow, type Display, screen } from 'electron';
import { expect, test, vi } from 'vitest';
import { followScreens, windowSizes } from './window-size';

const LARGE = { workAreaSize: { width: 2560, height: 1400 } } as Display;
/** A laptop of 1920 × 1080 at 150 %. */
const LAPTOP = { workAreaSize: { width: 1280, height: 672 } } as Display;

test('a window fits on every screen that there is, also on one that comes later', () => {
  vi.spyOn(screen, 'getPrimaryDisplay').mockReturnValue(LARGE);
  const displays = vi.spyOn(screen, 'getAllDisplays').mockReturnValue([LARGE]);
  expect(windowSizes()).toEqual({ width: 1480, height: 920, minWidth: 1120, minHeight: 700 });

  const setMinimumSize = vi.fn();
  const window = Object.assign(new EventEmitter(), { setMinimumSize });
  followScreens(window as unknown as BrowserWindow);
  displays.mockReturnValue([LARGE, LAPTOP]);
  screen.emit('display-added');
  expect(setMinimumSize.mock.calls).toEqual([[1120, 672]]);
  window.emit('closed');
  screen.emit('display-removed');
  expect(setMinimumSize).toHaveBeenCalledOnce();

  vi.mocked(screen.getPrimaryDisplay).mockReturnValue(LAPTOP);
  expect(windowSizes()).toEqual({ width: 1280, height: 672, minWidth: 1120, minHeight: 672 });
});
