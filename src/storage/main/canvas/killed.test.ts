/*
 * Runs real saving processes and looks at what they leave on the disk: killed again and again,
 * stopped by a file size limit, or facing a folder without write permission. Vite first bundles
 * the saving and the killing program into a temporary folder that all tests share. The tests then
 * judge by the printed answers and, in the last two, by the project folder as well.
 */
import { execFile } from 'node:child_process';
import { chmodSync, mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import { build } from 'vite';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { modulePath } from '../../../../dev/module-path.js';
import { loadCanvasState } from './load-canvas';
import { newProjectFolder } from './test-canvas';
import { saveNumber } from './test-saves';

/**
 * The lanes run side by side with seeds 0 to 7, which makes 8 * 26 = 208 kills.
 */
const LANES = 8;
const KILLS = 26;
const programs = mkdtempSync(join(tmpdir(), 'saving-'));
const saving = join(programs, 'saving.mjs');
const killing = join(programs, 'killing.mjs');
const run = promisify(execFile);

beforeAll(async () => {
  const fileHere = (path: string) => fileURLToPath(new URL(path, import.meta.url));
  // Dependencies are bundled as well, since the temporary folder has no node_modules to find them
  // in. The `.mjs` names make Node read the output as modules without a package.json.
  await build({
    configFile: false,
    logLevel: 'warn',
    plugins: [modulePath()],
    resolve: { alias: { electron: fileHere('../../../../dev/electron/app.js') } },
    ssr: { noExternal: true },
    build: {
      ssr: true,
      outDir: programs,
      emptyOutDir: false,
      rollupOptions: {
        input: { saving: fileHere('./test-saving-process.ts'), killing: fileHere('./test-killing-process.ts') },
        output: { entryFileNames: '[name].mjs', chunkFileNames: '[name].mjs' },
      },
    },
  });
});

afterAll(() => rmSync(programs, { recursive: true }));

test(`${LANES * KILLS} times killed while saving: every answered save is there, and nothing older`, async () => {
  // An empty environment: settings of the machine would only slow every start.
  const lane = (seed: number) => run(process.execPath, [killing, saving, String(seed), String(KILLS)], { env: {} });
  // A lane that exits with an error code rejects here and fails the test.
  const reports = await Promise.all(Array.from({ length: LANES }, (_, seed) => lane(seed)));
  const compactions = reports
    .map(({ stdout }) => JSON.parse(stdout))
    .map(({ compact = 0, full = 0 }) => compact + full);
  // Makes sure that enough saves rewrote the base file, not just added to the journal.
  expect(compactions.reduce((sum, count) => sum + count)).toBeGreaterThan(50);
}, 600_000);

test.runIf(process.platform === 'linux')('a disk that takes half a line more leaves no half line', async () => {
  const projectPath = newProjectFolder();
  // With XFSZ ignored, a write beyond the limit fails with an error instead of ending the process.
  // The first argument after the script becomes `$0`, here the Node program, and the rest `$@`.
  const limited = `trap '' XFSZ; ulimit -f 40; exec "$0" "$@"`;
  const { stdout } = await run('sh', ['-c', limited, process.execPath, saving, projectPath, '1']);
  const answers = stdout.trim().split('\n');
  expect(answers.filter((answer) => answer.startsWith('refused')).length).toBe(3);
  // The last answer that starts with a digit is the last save that was confirmed. Without one this
  // is NaN, and the next check fails.
  const last = Number.parseInt(answers.findLast((answer) => /^\d/.test(answer)) ?? '', 10);
  expect(last).toBeGreaterThan(3);
  const loaded = await loadCanvasState(projectPath);
  // Half a line left in the journal would show as the warning `trailing`.
  expect(loaded).toMatchObject({ source: 'primary', journalWarning: '' });
  expect(saveNumber(loaded.state)).toBe(last);
  rmSync(projectPath, { recursive: true });
});

test.runIf(process.platform === 'linux')('a folder that cannot be written refuses the save in words', async () => {
  const projectPath = newProjectFolder();
  // Permissions do not hold for root.
  const user = process.getuid?.() === 0 ? { uid: 65534 } : {};
  // Takes writing away, yet lets another user read the programs: mkdtempSync makes folders that
  // only their owner can enter.
  for (const folder of [projectPath, programs]) chmodSync(folder, 0o555);
  const { stdout } = await run(process.execPath, [saving, projectPath, '1'], user);
  expect(stdout).toBe(`opened\n${'refused 没有访问权限\n'.repeat(3)}`);
  expect(readdirSync(projectPath)).toEqual(['project.vd']);
  // Writing has to come back, or neither this project nor the shared programs could be deleted.
  for (const folder of [projectPath, programs]) chmodSync(folder, 0o755);
  rmSync(projectPath, { recursive: true });
});
