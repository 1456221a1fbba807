/*
 * Builds a tiny page with Vite, source map included, and checks that `whoNames` leads from a
 * file's name back to the source lines that mention it.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from 'vite';
import { afterAll, expect, test } from 'vitest';
import { whoNames } from './source-places';

const sources = mkdtempSync(join(tmpdir(), 'sources-'));
afterAll(() => rmSync(sources, { recursive: true }));

test('what the built page names is found in its sources', async () => {
  const page = join(sources, 'src', 'page');
  mkdirSync(page, { recursive: true });
  writeFileSync(join(page, 'index.html'), '<script type="module" src="./start.ts"></script>\n<img src="/lost.png">');
  writeFileSync(join(page, 'start.ts'), "interface Gone {}\n\nconsole.log(\n  'told',\n);\nnew Worker('/work.js');\n");
  const built = join(sources, 'out');
  await build({ root: page, configFile: false, logLevel: 'error', build: { outDir: built, sourcemap: true } });
  expect(whoNames('work.js', { built, sources })).toEqual(['src/page/start.ts:6']);
  // The page itself is searched in its source, without a map.
  expect(whoNames('lost.png', { built, sources })).toEqual(['src/page/index.html:2']);
});
