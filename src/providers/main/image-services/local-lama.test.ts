/*
 * Runs local panorama repairs end to end with real child processes, where a Node.js script stands
 * at the place of the Python interpreters. The script reads `plan` in its working folder to learn
 * how a step ends, appends its arguments to `steps`, and copies its input to its output when it
 * succeeds. Tests install such a runtime under `root`, call `repairLocally`, and compare the
 * answer, the recorded steps and the messages that the window heard. Both folders are shared by
 * all tests, and the last test ends local repairs for the whole module, so it has to stay last.
 */
import { spawn } from 'node:child_process';
import {
  chmodSync,
  closeSync,
  existsSync,
  mkdirSync,
  openSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { removeFolder } from '../../../../dev/remove-folder.js';
import { userDataPath } from '../../../desktop/main/files';
import { endLocalRepairs, removeLeftRepairs, repairLocally } from './local-lama/repair';
import { localLamaStatus } from './local-lama/runtime';
import { openWindow } from './test-window';

// Spying keeps the real `spawn` at work while recording its results, from which the last test
// takes the child process.
vi.mock('node:child_process', { spy: true });

// Windows starts no script, whatever its name: Node.js runs it there.
if (process.platform === 'win32') {
  // The unmocked module is needed here: calling the imported `spawn` from its own replacement
  // would run in circles.
  const own = await vi.importActual<typeof import('node:child_process')>('node:child_process');
  vi.mocked(spawn).mockImplementation(((program: string, words: string[], options: object) =>
    own.spawn(process.execPath, [program, ...words], options)) as typeof spawn);
}

/** Speaks as the runtime's interpreters do: `plan` says how each step ends. */
const PROGRAM = `#!${process.execPath}
const { appendFileSync, copyFileSync, readFileSync } = require('node:fs');
const words = process.argv.slice(2);
const value = (name) => words[words.indexOf(name) + 1];
const step = words.includes('-c') ? 'seam' : value('--backend');
appendFileSync('steps', JSON.stringify({ program: __filename.slice(process.cwd().length + 1), words }) + '\\n');
const plan = JSON.parse(readFileSync('plan', 'utf8'))[step] ?? {};
process.stdout.write('[inpaint] model lo');
setTimeout(() => process.stdout.write('aded\\nTop repaired\\n'), 50);
if (plan.say) process.stderr.write(plan.say);
if (plan.wait) setTimeout(() => {}, 60_000);
else setTimeout(() => {
  const [from, to] = step === 'seam' ? words.slice(-3) : [value('--input'), value('--output')];
  if (!plan.code && !plan.nothing) copyFileSync(from, to);
  process.exitCode = plan.code ?? 0;
}, 60);
`;
const PYTHON = process.platform === 'win32' ? 'python.exe' : 'bin/python3';
/**
 * The bytes are no real JPEG. Nothing decodes them, since the script merely copies files, so the
 * result carries the same base64 text under another type.
 */
const PICTURE = `data:image/jpeg;base64,${Buffer.from('a panorama').toString('base64')}`;
const root = userDataPath('lama-runtime');

function install(file: string, content = '', at = root): void {
  mkdirSync(dirname(join(at, file)), { recursive: true });
  writeFileSync(join(at, file), content);
  chmodSync(join(at, file), 0o755);
}

/**
 * Writes the three files that `findRuntime` asks for, and the plan. A plan is keyed by step, as in
 * `{ torch: { code: 1 } }`; a step without an entry succeeds. The finer interpreter is left out,
 * so the mode is `fast` unless a test adds it.
 */
function installRuntime(plan: object = {}, at = root): void {
  install(`runtime/${PYTHON}`, PROGRAM, at);
  install('engine/panorama_poles.py', '', at);
  install('models/lama/lama_fp32.onnx', '', at);
  install('plan', JSON.stringify(plan), at);
}

/**
 * One JSON line for each program that ran, in order of start. Reading throws when none has run,
 * because the file is missing then.
 */
const steps = (): Array<{ program: string; words: string[] }> =>
  readFileSync(join(root, 'steps'), 'utf8')
    .trim()
    .split('\n')
    .map((line) => JSON.parse(line));
const work = userDataPath('lama-work');
const leftovers = () => readdirSync(work);

// Removing the root also removes `steps` and `plan`, so that no test counts the programs of the
// one before.
beforeEach(() => {
  vi.unstubAllEnvs();
  removeFolder(root);
});

test('the first whole runtime is the one that works', async () => {
  expect(localLamaStatus()).toEqual({ ok: false, message: '未找到本地 LaMa 修复组件' });
  expect(await repairLocally({ imageDataURL: PICTURE }, openWindow().work)).toEqual(localLamaStatus());
  installRuntime();
  const own = userDataPath('own runtime');
  vi.stubEnv('VIRDA_LAMA_ROOT', own);
  // The folder named by the environment comes first in the search, but without its model it is
  // passed over and `root` answers. Once the model is there, it wins.
  installRuntime({}, own);
  rmSync(join(own, 'models'), { recursive: true });
  expect(localLamaStatus()).toEqual({ ok: true, label: '本地 LaMa', mode: 'fast', root });
  install('models/lama/lama_fp32.onnx', '', own);
  // An empty file is enough, as the status looks only at whether the interpreter exists and starts
  // nothing.
  install(`iopaint_runtime/${PYTHON}`, '', own);
  expect(localLamaStatus()).toMatchObject({ mode: 'refine', root: own });
});

test('a panorama is repaired in two steps, and the window hears how far they are', async () => {
  installRuntime();
  const { work, heard } = openWindow();
  const answer = await repairLocally({ imageDataURL: PICTURE, radius: 7.5 }, work);
  expect(answer).toEqual({
    ok: true,
    engine: 'local-lama-onnx',
    warning: '',
    dataURL: PICTURE.replace('jpeg', 'png'),
  });
  const [seam, poles] = steps();
  expect(seam?.words).toEqual([
    '-X',
    'utf8',
    '-c',
    expect.stringContaining('_correct_center_seam'),
    expect.stringMatching(/panorama\.jpg$/),
    expect.stringMatching(/panorama-seam\.png$/),
    root,
  ]);
  // The first two words are the `-X utf8` that every step gets. `basename` shortens the paths and
  // leaves the options as they are; 7.5 lies between 6 and 24 and passes unchanged.
  expect(
    poles?.words
      .slice(2)
      .map((word) => basename(word))
      .join(' '),
  ).toBe(
    'panorama_poles.py --input panorama-seam.png --output panorama-repaired.png --poles both --radius 7.5 --backend onnx --strategy structure',
  );
  // The script writes "model lo" and "aded" 50 ms apart, so the first message appears only if the
  // pieces are joined into one line before matching. Both steps run the same script, hence the
  // same news twice.
  const news = ['LaMa 精修模型已加载', '顶部极点已补全'];
  expect(heard.map(({ message }) => message)).toEqual([
    '校正全景中心接缝',
    '接缝梯度校正中',
    ...news,
    '加载 IOPaint LaMa 1024 精修',
    'ONNX LaMa 快速修复中',
    ...news,
  ]);
  expect(leftovers()).toEqual([]);
});

// Zero counts as not given and becomes 12, whereas 3 is raised to 6 and 40 lowered to 24.
test.each([
  [undefined, '12'],
  [0, '12'],
  [3, '6'],
  [40, '24'],
])('the radius %s is passed as %s', async (radius, passed) => {
  installRuntime();
  await repairLocally({ imageDataURL: PICTURE, radius }, openWindow().work);
  expect(steps()[1]?.words).toEqual(expect.arrayContaining(['--radius', passed]));
});

test('where the fine runtime fails, the fast one does the work', async () => {
  installRuntime({ torch: { code: 1 } });
  install(`iopaint_runtime/${PYTHON}`, PROGRAM);
  const { work, heard } = openWindow();
  const warning = 'IOPaint 精修未完成，已回退到 ONNX 快速模式';
  const answer = await repairLocally({ imageDataURL: PICTURE }, work);
  expect(answer).toMatchObject({ ok: true, engine: 'local-lama-onnx', warning });
  // Seam, fine attempt, fast attempt: the first folder of each path tells which interpreter ran.
  expect(steps().map(({ program }) => program.split(/[\\/]/)[0])).toEqual(['runtime', 'iopaint_runtime', 'runtime']);
  expect(heard).toContainEqual(expect.objectContaining({ phase: 'fallback', message: warning }));

  install('plan', '{}');
  expect(await repairLocally({ imageDataURL: PICTURE }, work)).toMatchObject({
    engine: 'local-lama-torch',
    warning: '',
  });
});

// The detail keeps the last 1200 characters: the four of the error message leave room for 1196 of
// the 2000 x. In the second row the exit code is 0 but no file was made; as nothing came on
// stderr, stdout is shown.
test.each([
  ['seam', { code: 2, say: `${'x'.repeat(2000)}内存不足` }, /^x{1196}内存不足$/],
  ['onnx', { nothing: true }, /^\[inpaint\] model loaded\nTop repaired$/],
])('a %s step that fails with %j ends the job with its last words', async (step, plan, message) => {
  installRuntime({ [step]: plan });
  const answer = await repairLocally({ imageDataURL: PICTURE }, openWindow().work);
  expect(answer).toMatchObject({ ok: false, message: expect.stringMatching(message) });
  expect(leftovers()).toEqual([]);
});

test.runIf(process.platform !== 'win32')('an interpreter that cannot be started is told', async () => {
  installRuntime();
  const python = join(root, 'runtime', PYTHON);
  const { work, heard } = openWindow();
  // Without the execute bit, Node.js reports the failure through the `error` event of the child.
  chmodSync(python, 0o644);
  expect(await repairLocally({ imageDataURL: PICTURE }, work)).toMatchObject({ ok: false, message: '退出代码 error' });
  expect(heard.at(-1)).toMatchObject({ phase: 'error', message: expect.stringContaining('EACCES') });

  chmodSync(python, 0o755);
  // A program that is open for writing cannot be executed. Node.js throws this failure out of
  // `spawn` itself, so the other path of `start` is covered here.
  const beingWritten = openSync(python, 'r+');
  expect(await repairLocally({ imageDataURL: PICTURE }, work)).toMatchObject({ ok: false, message: '退出代码 error' });
  expect(heard.at(-1)).toMatchObject({ phase: 'error', message: expect.stringContaining('ETXTBSY') });
  closeSync(beingWritten);
});

test('a cancel kills the running program, and the next one never starts', async () => {
  installRuntime({ seam: { wait: true } });
  const { work, heard, cancel } = openWindow();
  const repair = repairLocally({ imageDataURL: PICTURE }, work);
  // This message proves that the program is running; with `wait` it then stays alive until it is
  // killed.
  await vi.waitFor(() => expect(heard.at(-1)?.message).toBe('顶部极点已补全'));
  cancel.abort();
  await expect(repair).rejects.toThrow();
  expect(steps()).toHaveLength(1);
  expect(leftovers()).toEqual([]);
});

test('a program that takes longer than five minutes is killed', async () => {
  installRuntime({ seam: { wait: true } });
  // The timers must be fake before the repair starts, so that the five-minute limit is set on
  // them. The child is a process of its own and keeps real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const { work, heard } = openWindow();
  const repair = repairLocally({ imageDataURL: PICTURE }, work);
  await vi.waitFor(() => expect(heard.at(-1)?.message).toBe('顶部极点已补全'));
  vi.advanceTimersByTime(5 * 60_000);
  vi.useRealTimers();
  expect(await repair).toMatchObject({ ok: false, message: '本地接缝校正超过 5 分钟' });
});

test('a picture that is none is refused', async () => {
  // A missing runtime is answered before the picture is looked at, so one has to be installed to
  // reach this refusal.
  installRuntime();
  const message = '本地 LaMa 图片必须是 PNG、JPEG 或 WebP data URL';
  expect(await repairLocally({ imageDataURL: 'data:image/gif;base64,' }, openWindow().work)).toEqual({
    ok: false,
    message,
  });
});

test('a running repair ends with the application, and what a crash has left goes with the next start', async () => {
  installRuntime({ seam: { wait: true } });
  const { work: window, heard } = openWindow();
  // The failure is caught at once, since the repair rejects while `endLocalRepairs` is still being
  // awaited.
  const repair = repairLocally({ imageDataURL: PICTURE }, window).catch((failure) => failure.name);
  await vi.waitFor(() => expect(heard.at(-1)?.message).toBe('顶部极点已补全'));
  expect(leftovers()).toHaveLength(1);
  await endLocalRepairs();
  const [program] = vi.mocked(spawn).mock.results.slice(-1);
  // The repair is awaited first in the list, so the signal and the folder are read after it has
  // settled.
  expect([await repair, program?.value.signalCode, leftovers()]).toEqual(['AbortError', 'SIGKILL', []]);

  install('repair-1/panorama.jpg', '', work);
  await removeLeftRepairs();
  expect(existsSync(work)).toBe(false);
});
