import { availableParallelism } from 'node:os';
import { utilityProcess } from 'electron';
import type { PictureMessage, PictureProcessJobs } from './picture-process';
import program from './picture-process?modulePath';

/** After so many milliseconds without any answer, a process with work to do is given up. */
const PATIENCE = 180_000;

type PayloadOf<Name extends keyof PictureProcessJobs> = Parameters<PictureProcessJobs[Name]>[0];
type AnswerOf<Name extends keyof PictureProcessJobs> = Awaited<ReturnType<PictureProcessJobs[Name]>>;

/** The process has ended with the job under way: it may be that job's fault or another's. */
export class ProcessGone extends Error {}

/** One process that works on pictures, several at a time. */
export interface DecodingProcess {
  run<Name extends keyof PictureProcessJobs>(name: Name, job: PayloadOf<Name>): Promise<AnswerOf<Name>>;
  isRunning(): boolean;
  end(): void;
}

interface WaitingJob {
  resolve(answer: unknown): void;
  reject(failure: Error): void;
}

export function startDecodingProcess(): DecodingProcess {
  const waiting = new Map<number, WaitingJob>();
  let isRunning = true;
  let lastId = 0;
  let silence: NodeJS.Timeout | undefined;
  // Each picture takes one of the threads that otherwise read files.
  const env = { ...process.env, UV_THREADPOOL_SIZE: String(availableParallelism()) };
  const child = utilityProcess.fork(program, [], { serviceName: 'Pictures', env });

  const failWaiting = (how: string) => {
    isRunning = false;
    clearTimeout(silence);
    for (const { reject } of waiting.values()) reject(new ProcessGone(`the process for pictures ${how}`));
    waiting.clear();
  };
  const giveUp = () => {
    child.kill();
    // Where a virus scanner has kept it from starting, nobody tells that it has ended.
    failWaiting('does not answer');
  };
  const watch = () => {
    clearTimeout(silence);
    if (waiting.size > 0) silence = setTimeout(giveUp, PATIENCE);
  };
  child.on('message', ({ id, answer, failure }: { id: number; answer?: unknown; failure?: string }) => {
    const one = waiting.get(id);
    waiting.delete(id);
    watch();
    if (failure === undefined) one?.resolve(answer);
    else one?.reject(new Error(failure));
  });
  child.on('exit', (code) => failWaiting(`ended with ${code}`));
  // Told before the end of a process that has no memory left. Where nobody listens, it is a failure of this one.
  child.on('error', () => {});

  return {
    run: (name, job) =>
      new Promise<never>((resolve, reject) => {
        if (!isRunning) throw new ProcessGone('the process for pictures has ended');
        const id = ++lastId;
        waiting.set(id, { resolve: resolve as WaitingJob['resolve'], reject });
        watch();
        child.postMessage({ id, name, job: job as never } satisfies PictureMessage);
      }),
    isRunning: () => isRunning,
    end() {
      if (isRunning) child.postMessage('end');
      isRunning = false;
    },
  };
}
