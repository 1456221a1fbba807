/*
 * Answers what the page asks of its window and opens links for it. The window is looked up anew at
 * each request, so once it has closed nothing happens and its states are answered as false.
 * Closing has two ways: window:close passes through the close handshake in window.ts, while
 * window:force-close first allows the close there.
 */
import { app, shell } from 'electron';
import { z } from 'zod';
import type { Outcome } from '../../contract/outcome';
import { failureText } from '../../contract/plain';
import { handle, handleSync, nothing, receive } from '../../desktop/main/seam';
import { noteUnsaved } from './uninterrupted';
import { closeTaken, forceClose, mainWindow, showWindow } from './window';

export function registerWindowRequests(): void {
  handle('window:minimize', nothing, () => {
    mainWindow()?.minimize();
    return true;
  });
  handle('window:toggle-maximize', nothing, () => {
    const window = mainWindow();
    if (window?.isMaximized()) window.unmaximize();
    else window?.maximize();
    return window?.isMaximized() ?? false;
  });
  handle('window:maximized-state', nothing, () => mainWindow()?.isMaximized() ?? false);
  handle('window:set-fullscreen', z.unknown(), (enabled) => {
    // Whatever the page sends is accepted, but only true itself turns full screen on; 1 or a text
    // turns it off.
    mainWindow()?.setFullScreen(enabled === true);
    return mainWindow()?.isFullScreen() ?? false;
  });
  handle('window:fullscreen-state', nothing, () => mainWindow()?.isFullScreen() ?? false);
  handle('window:close', nothing, () => {
    mainWindow()?.close();
    // Says that the close was asked for, not that it happened: the window's close event may still
    // be prevented.
    return true;
  });
  handle('window:force-close', nothing, forceClose);
  receive('window:close-taken', nothing, closeTaken);
  receive('window:show', nothing, showWindow);
  receive('project:unsaved', z.boolean(), noteUnsaved);
  handle('app:openExternal', z.string(), openWebLink);
  handleSync('app:version', nothing, () => app.getVersion());
}

/** Opens a web address in the system's browser. Nothing else is handed to the system: it might run it. */
export async function openWebLink(address: string): Promise<Outcome> {
  try {
    // Throws for a text that is no address; the catch below makes an answer of it.
    const { protocol, href } = new URL(address);
    if (protocol !== 'https:' && protocol !== 'http:') return { ok: false, msg: '仅支持打开网页链接' };
    // The parsed form is opened, so it is the same address whose protocol was checked.
    await shell.openExternal(href);
    return { ok: true };
  } catch (failure) {
    return { ok: false, msg: failureText(failure, '无法打开链接') };
  }
}
