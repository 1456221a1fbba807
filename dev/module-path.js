import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { basename, join } from 'node:path';
import { fileURLToPath } from 'node:url';

/** Within the project, where programs find their packages. */
const OUT = fileURLToPath(new URL('../out', import.meta.url));
const MARK = '?modulePath';

/**
 * Lets sources run without the whole build: there as here, `import path from './program?modulePath'` answers the path of
 * that module, built to run in a process of its own.
 * @returns {import('vite').Plugin}
 */
export function modulePath() {
  return {
    name: 'module-path',
    enforce: 'pre',
    async load(id) {
      if (!id.endsWith(MARK)) return null;
      const source = id.slice(0, -MARK.length);
      mkdirSync(OUT, { recursive: true });
      const outDir = mkdtempSync(join(OUT, 'program-'));
      process.once('exit', () => rmSync(outDir, { recursive: true, force: true }));
      const { build } = await import('vite');
      await build({ configFile: false, logLevel: 'warn', build: { ssr: source, outDir } });
      return `export default ${JSON.stringify(join(outDir, basename(source).replace(/\.ts$/, '.js')))}`;
    },
  };
}
