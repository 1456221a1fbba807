/** After so many milliseconds without an answer, whoever waits does the work itself. */
const PATIENCE = 20_000;

/** What a worker can do, by name. */
export type Jobs<Names extends PropertyKey> = Record<Names, (job: never) => Promise<unknown>>;

type PayloadOf<Done extends Jobs<keyof Done>, Name extends keyof Done> = Parameters<Done[Name]>[0];
type AnswerOf<Done extends Jobs<keyof Done>, Name extends keyof Done> = Awaited<ReturnType<Done[Name]>>;

/** One worker, begun with its first job. Once it has failed, it is not begun again. */
export interface JobWorker<Done extends Jobs<keyof Done>> {
  /** Fails when the job fails, and when there is nobody to do it. */
  run<Name extends keyof Done>(
    name: Name,
    job: PayloadOf<Done, Name>,
    transfer?: Transferable[],
    patience?: number,
  ): Promise<AnswerOf<Done, Name>>;
  isRunning(): boolean;
  waiting(): number;
  stop(): void;
}

interface WaitingJob {
  resolve(answer: unknown): void;
  reject(failure: unknown): void;
  timer: number;
}

/** `begin` makes the worker, whose script calls `serveJobs`. */
export function createJobWorker<Done extends Jobs<keyof Done>>(begin: () => Worker): JobWorker<Done> {
  const waiting = new Map<number, WaitingJob>();
  let worker: Worker | undefined;
  let isBroken = false;
  let lastId = 0;

  const end = (reason: string) => {
    worker?.terminate();
    worker = undefined;
    for (const id of [...waiting.keys()]) take(id)?.reject(new Error(reason));
  };
  const take = (id: number): WaitingJob | undefined => {
    const one = waiting.get(id);
    waiting.delete(id);
    clearTimeout(one?.timer);
    return one;
  };
  const start = (): Worker => {
    const started = begin();
    started.addEventListener('message', ({ data }) => {
      const one = take(data.id);
      if ('failure' in data) one?.reject(data.failure);
      else one?.resolve(data.answer);
    });
    started.addEventListener('error', (event) => {
      console.error('[workers] a worker has failed', event.message);
      isBroken = true;
      end('worker error');
    });
    return started;
  };

  return {
    run: (name, job, transfer = [], patience = PATIENCE) =>
      new Promise<never>((resolve, reject) => {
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
        waiting.set(id, { resolve: resolve as WaitingJob['resolve'], reject, timer });
      }),
    isRunning: () => !!worker,
    waiting: () => waiting.size,
    stop() {
      isBroken = true;
      end('disposed');
    },
  };
}

/** A worker would look for the page's own addresses beside its script. */
export function absolute(address: string): string {
  return /^(data|blob):/i.test(address) ? address : new URL(address, document.baseURI).href;
}
