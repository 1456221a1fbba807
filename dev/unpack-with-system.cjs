/**
 * Loaded before Electron's own script for its program. On Windows, its unpacker needs a library that a new computer does not
 * have; the system's own tool unpacks as well.
 */
const { spawnSync } = require('node:child_process');
const { closeSync, mkdirSync, openSync } = require('node:fs');
const { join } = require('node:path');

const UNPACKER = require.resolve('@electron-internal/extract-zip', {
  paths: [require.resolve('electron/package.json')],
});

/** @param {string} archive @param {{ dir: string }} place */
async function extract(archive, { dir }) {
  mkdirSync(dir, { recursive: true });
  const file = openSync(archive, 'r');
  // The tool does not understand every name, so it is told none.
  const tar = join(process.env.SystemRoot ?? 'C:\\Windows', 'System32', 'tar.exe');
  const { status, error } = spawnSync(tar, ['-xf', '-'], { cwd: dir, stdio: [file, 'inherit', 'inherit'] });
  closeSync(file);
  if (status !== 0) throw error ?? new Error(`tar.exe ends with ${status}`);
}

require.cache[UNPACKER] = /** @type {NodeJS.Module} */ ({ id: UNPACKER, loaded: true, exports: { extract } });
