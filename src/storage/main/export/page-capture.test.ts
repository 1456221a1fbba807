/*
 * Checks which rectangle reaches Electron for a wanted region, and what comes back when there is
 * no picture. The main window is mocked: openWindow puts one of 1480 × 920 in place, whose
 * capturePage is the shared mock `capture`.
 */
import type { BrowserWindow } from 'electron';
import { expect, test, vi } from 'vitest';
import { mainWindow } from '../../../shell/main/window';
import { capturePage } from './page-capture';

vi.mock('../../../shell/main/window');

const capture = vi.fn();

function openWindow(): void {
  // Holds just the members that capturePage uses, hence the cast.
  vi.mocked(mainWindow).mockReturnValue({
    isDestroyed: () => false,
    getContentSize: () => [1480, 920],
    webContents: { capturePage: capture },
  } as unknown as BrowserWindow);
}

// At x 1400, 80 of the 300 wanted pixels are left. Width 0 and a missing height reach to the
// edges: 1480 - 480 and 920 - 20. A region wholly outside shrinks to the last pixel.
test.each([
  [
    { x: 100.4, y: 50, width: 300, height: 200.6 },
    { x: 100, y: 50, width: 300, height: 201 },
  ],
  [
    { x: 1400, y: -20, width: 300, height: 200 },
    { x: 1400, y: 0, width: 80, height: 200 },
  ],
  [
    { x: 480, y: 20, width: 0 },
    { x: 480, y: 20, width: 1000, height: 900 },
  ],
  [
    { x: 5000, y: 5000, width: 10, height: 10 },
    { x: 1479, y: 919, width: 1, height: 1 },
  ],
])('of %o, what lies in the window is captured', async (region, captured) => {
  openWindow();
  capture.mockResolvedValue({ isEmpty: () => false, toDataURL: () => 'data:image/png;base64,AA' });
  expect(await capturePage(region)).toEqual({ ok: true, dataURL: 'data:image/png;base64,AA' });
  expect(capture).toHaveBeenLastCalledWith(captured);
});

// The case without a window comes first, as openWindow replaces that null for the other two.
test('a capture that does not work says why', async () => {
  vi.mocked(mainWindow).mockReturnValue(null);
  expect(await capturePage({ x: 0, y: 0 })).toEqual({ ok: false, msg: '窗口不可用' });
  openWindow();
  capture.mockResolvedValue({ isEmpty: () => true });
  expect(await capturePage({ x: 0, y: 0 })).toEqual({ ok: false, msg: '截图为空' });
  capture.mockRejectedValue(new Error('the page has gone'));
  expect(await capturePage({ x: 0, y: 0 })).toEqual({ ok: false, msg: 'the page has gone' });
});
