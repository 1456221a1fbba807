import type { Jobs, JobWorker } from './job-worker';

/** After so many milliseconds without work, a spare worker's memory is given back. */
const PATIENCE = 10_000;

/** Lends a worker to whoever has work for one now and then. */
export function spareWorker<Done extends Jobs<keyof Done>>(create: () => JobWorker<Done>) {
  let worker: JobWorker<Done> | undefined;
  let jobs = 0;
  let timer: number | undefined;
  const dismiss = () => {
    worker?.stop();
    worker = undefined;
  };
  return async <Result>(run: (worker: JobWorker<Done>) => Promise<Result>): Promise<Result> => {
    clearTimeout(timer);
    worker ??= create();
    jobs += 1;
    try {
      return await run(worker);
    } finally {
      jobs -= 1;
      if (jobs === 0) timer = window.setTimeout(dismiss, PATIENCE);
    }
  };
}
