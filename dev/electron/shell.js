import { spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { dirname } from 'node:path';
import { onScreen } from './screen.js';

/**
 * Hands things over to the system's own programs; without a screen it only says so.
 * @satisfies {Partial<Electron.Shell>}
 */
export const shell = {
  /** @param {string} address */
  async openExternal(address) {
    open(address);
  },
  /** @param {string} path */
  async openPath(path) {
    if (!existsSync(path)) return 'Failed to open path';
    open(path);
    return '';
  },
  /** @param {string} path */
  showItemInFolder(path) {
    open(dirname(path));
  },
};

/** @param {string} target */
function open(target) {
  if (!onScreen) {
    console.log(`[stand-in] to be opened outside: ${target}`);
    return;
  }
  const program = process.platform === 'darwin' ? 'open' : process.platform === 'win32' ? 'explorer' : 'xdg-open';
  spawn(program, [target], { stdio: 'ignore', detached: true })
    .on('error', (failure) => console.warn(`[stand-in] ${target} cannot be opened: ${failure.message}`))
    .unref();
}
