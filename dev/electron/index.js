/**
 * Stands in for Electron where its program cannot be had: the part of its interface that this application uses,
 * on Node.js and an installed Chromium. It knows nothing of the application, and importing it starts nothing.
 */
import { EventEmitter } from 'node:events';
import { app } from './app.js';

export { app } from './app.js';
export { BrowserWindow } from './browser-window.js';
export { ClipboardItem, clipboard } from './clipboard.js';
export { dialog } from './dialog.js';
export { ipcMain } from './ipc.js';
export { net } from './net.js';
export { protocol } from './protocol.js';
export { safeStorage } from './safe-storage.js';
export { session } from './session.js';
export { shell } from './shell.js';
export { utilityProcess } from './utility-process.js';

export const screen = Object.assign(new EventEmitter(), {
  getPrimaryDisplay() {
    app.refuseBeforeReady('screen');
    const workAreaSize = { width: 1920, height: 1040 };
    return { workAreaSize, workArea: { x: 0, y: 0, ...workAreaSize } };
  },
  getAllDisplays: () => [screen.getPrimaryDisplay()],
  getDisplayMatching: () => screen.getPrimaryDisplay(),
});

/** @type {Set<number>} */
const blockers = new Set();
let lastBlocker = 0;

/** The computer sleeps when it likes; this only says who would keep it awake. @satisfies {Electron.PowerSaveBlocker} */
export const powerSaveBlocker = {
  start() {
    lastBlocker += 1;
    blockers.add(lastBlocker);
    return lastBlocker;
  },
  /** @param {number} id */
  stop: (id) => blockers.delete(id),
  /** @param {number} id */
  isStarted: (id) => blockers.has(id),
};

export const Menu = { setApplicationMenu() {}, buildFromTemplate: () => null };
