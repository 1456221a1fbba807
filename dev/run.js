import { spawn } from 'node:child_process';
import { readdirSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';

/**
 * Runs one of the installed tools and keeps what it says.
 * @param {string} script the tool's script, or its program when it is no script
 * @param {string[]} words
 * @returns {Promise<{ passed: boolean, text: string }>}
 */
export function runTool(script, ...words) {
  return new Promise((resolve) => {
    const child = spawn(process.execPath, [`node_modules/${script}`, ...words]);
    let text = '';
    for (const stream of [child.stdout, child.stderr]) {
      stream.setEncoding('utf8').on('data', (part) => {
        text += part;
      });
    }
    child.on('close', (code) => resolve({ passed: code === 0, text: text.trim() }));
  });
}

/** For so many milliseconds, an application that was started from an earlier build finds its files. */
const STILL_OPEN = 24 * 60 * 60_000;

/** Builds the application. An open one goes on using the files of its own build, unless `isAnew`. */
export async function build({ isAnew = false } = {}) {
  for (const part of isAnew ? ['main', 'preload', 'renderer'] : [])
    rmSync(join('out', part), { recursive: true, force: true });
  const built = await runTool('electron-vite/bin/electron-vite.js', 'build');
  if (built.passed) removeFormerScripts(Date.now() - STILL_OPEN);
  return built;
}

/** Removes scripts and styles of the page that no build has written since then. @param {number} time */
export function removeFormerScripts(time) {
  const folder = 'out/renderer/assets';
  for (const path of readdirSync(folder).map((name) => join(folder, name)))
    if (/\.(js|css|map)$/.test(path) && statSync(path).mtimeMs < time) rmSync(path, { force: true });
}
