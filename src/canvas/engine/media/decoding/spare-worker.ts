import { createPictureWorker, type PictureWorker } from './worker-client';

/** After so many milliseconds without work, its memory is given back. */
const PATIENCE = 10_000;

let worker: PictureWorker | undefined;
let jobs = 0;
let timer: number | undefined;

/** A worker for pictures that no project's runtime sees to: those on their way out, and those that are addresses. */
export async function withSpareWorker<Result>(run: (worker: PictureWorker) => Promise<Result>): Promise<Result> {
  clearTimeout(timer);
  worker ??= createPictureWorker();
  jobs += 1;
  try {
    return await run(worker);
  } finally {
    jobs -= 1;
    if (jobs === 0) timer = window.setTimeout(dismiss, PATIENCE);
  }
}

function dismiss(): void {
  worker?.stop();
  worker = undefined;
}
