import { readFileSync } from 'node:fs';
import { removeFormerScripts } from './run.js';

/** What has changed: the main process, the page, or nothing of it but its styles, which have a new address then. */
/** @typedef {'application' | 'page' | { styles: string }} Change */

const PARTS = /** @type {const} */ (['main', 'preload', 'renderer']);

/**
 * Builds the application, and again whenever its sources change. What cannot be built is said in the terminal.
 * @param {(change: Change) => void} show called when all of it is built
 */
export async function followBuilds(show) {
  const { resolveConfig } = await import('electron-vite');
  const { build } = await import('vite');
  process.env.NODE_ENV_ELECTRON_VITE = 'production';
  // The page that is open goes on using the files of its own build.
  const watching = { logLevel: /** @type {const} */ ('warn'), build: { watch: {}, emptyOutDir: false } };
  const { config } = await resolveConfig(watching, 'build', 'production');

  /** @type {Set<string>} */
  const unfinished = new Set(PARTS);
  /** The parts that each changed file belongs to. @type {Map<string, Set<string>>} */
  const changed = new Map();
  let pageBegun = 0;

  for (const part of PARTS) {
    const watcher = /** @type {import('vite').Rolldown.RolldownWatcher} */ (await build(config?.[part]));
    let failed = false;
    watcher.on('change', (file) => {
      unfinished.add(part);
      changed.set(file, new Set(changed.get(file)).add(part));
    });
    watcher.on('event', (event) => {
      if (event.code === 'START') {
        failed = false;
        if (part === 'renderer') pageBegun = Date.now();
      }
      if (event.code === 'ERROR') failed = true;
      if ('result' in event) event.result.close();
      if (event.code !== 'END' || failed) return;
      unfinished.delete(part);
      if (unfinished.size > 0) return;
      const change = kindOf(changed);
      changed.clear();
      if (typeof change === 'string') removeFormerScripts(pageBegun);
      show(change);
    });
  }
}

/** @param {Map<string, Set<string>>} changed @returns {Change} */
function kindOf(changed) {
  const parts = new Set([...changed.values()].flatMap((names) => [...names]));
  if (changed.size === 0 || parts.has('main') || parts.has('preload')) return 'application';
  if (![...changed.keys()].every((file) => file.endsWith('.css'))) return 'page';
  const [, styles = ''] = /href="\.(\/assets\/[^"]+\.css)"/.exec(readFileSync('out/renderer/index.html', 'utf8')) ?? [];
  return { styles };
}
