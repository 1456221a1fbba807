/** `npm run bench`: runs the scripts `bench/*.bench.ts` one after the other. Each prints its own ratios. */
import { existsSync, mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { ensureChromium, ensurePackages } from './install.js';
import { modulePath } from './module-path.js';
import { build } from './run.js';

// The paths below, such as `bench` and `./bench/…`, are relative, so the command works from any
// folder.
process.chdir(fileURLToPath(new URL('..', import.meta.url)));
const wanted = process.argv[2] ?? '';
const files = existsSync('bench') ? readdirSync('bench').filter((name) => name.endsWith('.bench.ts')) : [];
/**
 * Part of a name is enough: `undo` chooses `undo.bench.ts`.
 */
const chosen = files.filter((name) => name.includes(wanted)).sort();
if (chosen.length === 0) console.log(`There is nothing to measure: bench/ has no ${wanted && `*${wanted}`}*.bench.ts.`);
else await measure(chosen);

/** @param {string[]} names */
async function measure(names) {
  ensurePackages();
  ensureChromium();
  // A failed build ends the command with its own text before anything is measured.
  const { passed, text } = await build({ isAnew: true });
  if (!passed) throw new Error(text);
  const userData = mkdtempSync(join(tmpdir(), 'bench-'));
  // Set before any script is loaded: `platformPath` looks here first for user data, and child
  // processes inherit it by default.
  process.env.XDG_CONFIG_HOME = userData;
  const { runnerImport } = await import('vite');
  const electron = fileURLToPath(new URL('electron/index.js', import.meta.url));
  for (const name of names) {
    console.log(`\n${name.replace('.bench.ts', '')}`);
    await runnerImport(`./bench/${name}`, {
      configFile: false,
      logLevel: 'error',
      plugins: [modulePath()],
      resolve: { alias: { electron } },
    });
  }
  rmSync(userData, { recursive: true });
}
