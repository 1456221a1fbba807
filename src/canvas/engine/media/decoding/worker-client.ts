import type { PictureJobs } from './picture-worker';

/** After so many milliseconds without an answer, whoever waits does the work itself. */
const PATIENCE = 20_000;

type Job<Name extends keyof PictureJobs> = Parameters<PictureJobs[Name]>[0];
type Answer<Name extends keyof PictureJobs> = Awaited<ReturnType<PictureJobs[Name]>>;

/** One worker, begun with its first job. Once it has failed, it is not begun again. */
export interface PictureWorker {
  /** Fails when the job fails, and when there is nobody to do it. */
  run<Name extends keyof PictureJobs>(
    name: Name,
    job: Job<Name>,
    transfer?: Transferable[],
    patience?: number,
  ): Promise<Answer<Name>>;
  isRunning(): boolean;
  waiting(): number;
  stop(): void;
}

interface Waiting {
  resolve(answer: unknown): void;
  reject(failure: unknown): void;
  timer: number;
}

export function createPictureWorker(): PictureWorker {
  const waiting = new Map<number, Waiting>();
  let worker: Worker | undefined;
  let isBroken = false;
  let lastId = 0;

  const end = (reason: string) => {
    worker?.terminate();
    worker = undefined;
    for (const id of [...waiting.keys()]) take(id)?.reject(new Error(reason));
  };
  const take = (id: number): Waiting | undefined => {
    const one = waiting.get(id);
    waiting.delete(id);
    clearTimeout(one?.timer);
    return one;
  };
  const start = (): Worker => {
    const started = new Worker(new URL('./picture-worker.ts', import.meta.url), { type: 'module' });
    started.addEventListener('message', ({ data }) => {
      const one = take(data.id);
      if ('failure' in data) one?.reject(data.failure);
      else one?.resolve(data.answer);
    });
    started.addEventListener('error', (event) => {
      console.error('[images] the worker has failed', event.message);
      isBroken = true;
      end('worker error');
    });
    return started;
  };

  return {
    run(name, job, transfer = [], patience = PATIENCE) {
      return new Promise((resolve, reject) => {
        if (isBroken) throw new Error('no worker');
        try {
          worker ??= start();
        } catch (failure) {
          isBroken = true;
          throw failure;
        }
        const id = ++lastId;
        worker.postMessage({ id, name, job }, transfer);
        // Whatever it hangs on, the next job gets another worker.
        const timer = window.setTimeout(() => end('worker timeout'), patience);
        waiting.set(id, { resolve, reject, timer });
      });
    },
    isRunning: () => !!worker,
    waiting: () => waiting.size,
    stop() {
      isBroken = true;
      end('disposed');
    },
  };
}
