/*
 * Fits a region into the window's content area, in whole pixels, and gives that part as a data
 * URL. A missing window, an empty picture and a failed capture become messages.
 */
import type { Outcome } from '../../../contract/outcome';
import { failureText } from '../../../contract/plain';
import type { PageRegion } from '../../../contract/requests';
import { mainWindow } from '../../../shell/main/window';

/** A part of the page as it is on the screen. What lies outside the window is left out. */
export async function capturePage(region: PageRegion): Promise<Outcome<{ dataURL: string }>> {
  const window = mainWindow();
  if (!window || window.isDestroyed()) return { ok: false, msg: '窗口不可用' };
  const [width = 1, height = 1] = window.getContentSize();
  // The corner comes first, as the room for the size is counted from it; stopping at width - 1
  // leaves one pixel.
  const x = within(region.x, 0, width - 1);
  const y = within(region.y, 0, height - 1);
  try {
    const picture = await window.webContents.capturePage({
      x,
      y,
      width: within(region.width || width, 1, width - x),
      height: within(region.height || height, 1, height - y),
    });
    return picture.isEmpty() ? { ok: false, msg: '截图为空' } : { ok: true, dataURL: picture.toDataURL() };
  } catch (failure) {
    return { ok: false, msg: failureText(failure) };
  }
}

/**
 * Rounds before it limits: 100.4 gives 100, and 5000 with a most of 1479 gives 1479.
 */
function within(value: number, least: number, most: number): number {
  return Math.max(least, Math.min(most, Math.round(value)));
}
