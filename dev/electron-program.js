import { spawnSync } from 'node:child_process';
import { createRequire } from 'node:module';
import { Missing } from './install.js';

/** Electron refuses to run as root in its sandbox. */
export const asRoot = process.getuid?.() === 0 ? ['--no-sandbox'] : [];

/**
 * The path of Electron's program, which its own script fetches where it is missing or not whole. Null on Linux when it
 * cannot be had or does not run: there, Chromium can stand in for it.
 */
export function electronProgram() {
  const { status } = spawnSync(process.execPath, ['node_modules/electron/install.js'], { stdio: 'inherit' });
  const why = status === 0 ? whyNot(programPath()) : 'it could not be fetched';
  if (!why) return programPath();
  if (process.platform !== 'linux') throw new Missing(`Electron cannot run: ${why}.`);
  console.log(`Electron cannot run here: ${why}.`);
  return null;
}

/** Outside of Electron, the package is the path of the program. */
function programPath() {
  return String(createRequire(import.meta.url)('electron'));
}

/** @param {string} program */
function whyNot(program) {
  const { status, stderr, error } = spawnSync(program, ['--version', ...asRoot], { encoding: 'utf8' });
  return status === 0 ? '' : error?.message || stderr.trim() || `it ends with ${status}`;
}
