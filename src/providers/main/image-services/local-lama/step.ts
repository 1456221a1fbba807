import { type ChildProcessByStdio, spawn } from 'node:child_process';
import type { Readable } from 'node:stream';
import { failureText } from '../../../../contract/plain';
import type { Job } from '../jobs';

const LIMIT = 5 * 60_000;
const KEPT_LETTERS = 16_000;
const SHOWN_LETTERS = 1200;

/** What the programs say on the way, and how the user is told. */
const NEWS: Array<[line: RegExp, message: string]> = [
  [/\[inpaint\].*loaded/i, 'LaMa 精修模型已加载'],
  [/top repaired/i, '顶部极点已补全'],
  [/bottom repaired/i, '底部极点已补全'],
];

export interface StepEnd {
  /** The exit code; or that the program was killed after its time, or could not be started. */
  code: number | 'late' | 'error' | null;
  /** The last thing that it has said, for the user to read when it failed. */
  detail: string;
}

/** Runs one program of the runtime to its end. Fails only when the job was cancelled. */
export async function runStep(
  { signal, tell }: Job,
  { python, root, label }: { python: string; root: string; label: string },
  words: string[],
): Promise<StepEnd> {
  tell('running', label);
  signal.throwIfAborted();
  const fail = (failure: unknown) => {
    tell('error', failureText(failure, '本地 LaMa 启动失败'));
    return 'error' as const;
  };
  const child = start(python, root, words);
  // Some failures come at once, such as that of a program which Windows cannot read.
  if (child instanceof Error) return { code: fail(child), detail: '退出代码 error' };
  const kill = () => child.kill('SIGKILL');
  signal.addEventListener('abort', kill);
  let isLate = false;
  const timer = setTimeout(() => {
    isLate = true;
    kill();
  }, LIMIT);
  const hear = (line: string) => {
    const [, message] = NEWS.find(([pattern]) => pattern.test(line)) ?? [];
    if (message) tell('running', message);
  };
  const [errors, output] = [child.stderr, child.stdout].map((stream) => keepEnd(stream, hear));
  const code = await new Promise<StepEnd['code']>((resolve) => {
    child.on('error', (failure) => resolve(fail(failure)));
    child.on('close', resolve);
    // What a killed program has started itself may hold its output open.
    child.on('exit', (ended) => (isLate || signal.aborted) && resolve(ended));
  });
  clearTimeout(timer);
  signal.removeEventListener('abort', kill);
  signal.throwIfAborted();
  const said = errors?.() || output?.() || `退出代码 ${code}`;
  return { code: isLate ? 'late' : code, detail: said.slice(-SHOWN_LETTERS) };
}

function start(python: string, root: string, words: string[]): ChildProcessByStdio<null, Readable, Readable> | Error {
  try {
    return spawn(python, ['-X', 'utf8', ...words], {
      cwd: root,
      windowsHide: true,
      stdio: ['ignore', 'pipe', 'pipe'],
    });
  } catch (failure) {
    return failure as Error;
  }
}

/** Reads what a program says, line by line; answers what gives the end of it. */
function keepEnd(stream: Readable, hear: (line: string) => void): () => string {
  let kept = '';
  let line = '';
  stream.setEncoding('utf8').on('data', (part: string) => {
    kept = (kept + part).slice(-KEPT_LETTERS);
    const lines = (line + part).split(/\r?\n/);
    line = (lines.pop() ?? '').slice(-KEPT_LETTERS);
    lines.forEach(hear);
  });
  stream.on('end', () => hear(line));
  return () => kept.trim();
}
