import { type BrowserWindow, type Display, type Size, screen } from 'electron';

const USUAL: Size = { width: 1480, height: 920 };
const SMALLEST: Size = { width: 1120, height: 700 };

/** The sizes that a new window begins with and cannot be smaller than. None exceeds a screen's free area. */
export function windowSizes() {
  const { width, height } = within(USUAL, [screen.getPrimaryDisplay()]);
  return { width, height, ...smallest() };
}

/** The window can always be made as small as the smallest screen, whichever screens come and go. */
export function followScreens(window: BrowserWindow): void {
  const adapt = () => {
    const { minWidth, minHeight } = smallest();
    window.setMinimumSize(minWidth, minHeight);
  };
  screen.on('display-added', adapt);
  screen.on('display-removed', adapt);
  screen.on('display-metrics-changed', adapt);
  window.on('closed', () => {
    screen.off('display-added', adapt);
    screen.off('display-removed', adapt);
    screen.off('display-metrics-changed', adapt);
  });
}

function smallest() {
  const { width, height } = within(SMALLEST, screen.getAllDisplays());
  return { minWidth: width, minHeight: height };
}

function within({ width, height }: Size, displays: Display[]): Size {
  return {
    width: Math.min(width, ...displays.map(({ workAreaSize }) => workAreaSize.width)),
    height: Math.min(height, ...displays.map(({ workAreaSize }) => workAreaSize.height)),
  };
}
