import { isDeepStrictEqual } from 'node:util';
import { type BrowserWindow, type Display, type Event, type Rectangle, type Size, screen } from 'electron';
import { clamp } from '../../contract/numbers';

const USUAL: Size = { width: 1480, height: 920 };
const SMALLEST: Size = { width: 1120, height: 700 };

/** So many milliseconds after a screen has gone or changed, the system has moved its windows. */
const SETTLED = 1000;
/** A corner may lie so far outside of all screens: sizes are rounded, and shadows count. */
const SLACK = 16;

/** The sizes that a new window begins with and cannot be smaller than. None exceeds a screen's free area. */
export function windowSizes() {
  return { ...fittingSize(USUAL), ...smallest() };
}

function fittingSize(size: Size): Size {
  return within(size, [screen.getPrimaryDisplay()]);
}

/** Where a window of this size opens before another one: in the middle of the screen that shows it. */
export function placeBefore(other: BrowserWindow, size: Size): Rectangle {
  const { workArea } = screen.getDisplayMatching(other.getBounds());
  const [width, height] = [Math.min(size.width, workArea.width), Math.min(size.height, workArea.height)];
  const middle = (start: number, room: number) => Math.round(start + room / 2);
  return {
    x: middle(workArea.x, workArea.width - width),
    y: middle(workArea.y, workArea.height - height),
    width,
    height,
  };
}

/**
 * Whichever screens come and go, the window can be made as small as the smallest, and none of it is out of reach, with its
 * own buttons, when the screen that it was on has gone.
 */
export function followScreens(window: BrowserWindow): void {
  const bringIn = bringingIn(window);
  const follow = (_event: Event, _display: Display, changes: string[] = ['bounds']) => {
    const { minWidth, minHeight } = smallest();
    window.setMinimumSize(minWidth, minHeight);
    // A taskbar comes and goes.
    if (changes.some((change) => change !== 'workArea')) bringIn();
  };
  screen.on('display-added', follow);
  screen.on('display-removed', follow);
  screen.on('display-metrics-changed', follow);
  window.on('closed', () => {
    screen.off('display-added', follow);
    screen.off('display-removed', follow);
    screen.off('display-metrics-changed', follow);
  });
}

/** Answers what brings the window onto the screens that there are, once these have settled and it has a size of its own. */
function bringingIn(window: BrowserWindow): () => void {
  let isDue = false;
  let timer: NodeJS.Timeout | undefined;
  /** Where it was brought, and from where: a screen that was only switched off gets it back as it was. */
  let brought: { from: Rectangle; to: Rectangle } | undefined;

  const move = () => {
    if (window.isMinimized() || window.isMaximized() || window.isFullScreen()) return;
    isDue = false;
    const now = window.getBounds();
    const from = brought && isDeepStrictEqual(now, brought.to) ? brought.from : now;
    const to = isInSight(from) ? from : inside(from, screen.getDisplayMatching(from).workArea);
    if (isDeepStrictEqual(to, now)) return;
    window.setBounds(to);
    brought = { from, to: window.getBounds() };
  };
  const moveLater = () => {
    clearTimeout(timer);
    if (isDue) timer = setTimeout(move, SETTLED);
  };
  window.on('restore', moveLater);
  window.on('unmaximize', moveLater);
  window.on('leave-full-screen', moveLater);
  window.on('closed', () => clearTimeout(timer));
  return () => {
    isDue = true;
    moveLater();
  };
}

/** Whether all corners lie on screens, be it on several. */
function isInSight({ x, y, width, height }: Rectangle): boolean {
  const corners = [x + SLACK, x + width - SLACK].flatMap((left) =>
    [y + SLACK, y + height - SLACK].map((top) => ({ left, top })),
  );
  const screens = screen.getAllDisplays().map(({ bounds }) => bounds);
  return corners.every(({ left, top }) =>
    screens.some((each) => left >= each.x && left < each.x + each.width && top >= each.y && top < each.y + each.height),
  );
}

/** No larger than the area, and as near as can be to where it was. */
function inside(bounds: Rectangle, area: Rectangle): Rectangle {
  const [width, height] = [Math.min(bounds.width, area.width), Math.min(bounds.height, area.height)];
  return {
    x: clamp(bounds.x, area.x, area.x + area.width - width),
    y: clamp(bounds.y, area.y, area.y + area.height - height),
    width,
    height,
  };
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
