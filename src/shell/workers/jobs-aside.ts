import { createJobWorker, type Jobs, type JobWorker } from './job-worker';
import { spareWorker } from './spare-worker';

/** A photograph of 24 megapixels takes some seconds, and much longer on a busy machine. */
const PATIENCE = 120_000;

/** Has jobs with whole pictures done in a worker, which is there as long as there are any. `begin` makes it. */
export function jobsAside<Done extends Jobs<keyof Done>>(begin: () => Worker): JobWorker<Done>['run'] {
  const withWorker = spareWorker(() => createJobWorker<Done>(begin));
  return (name, job, transfer, patience = PATIENCE) =>
    withWorker((worker) => worker.run(name, job, transfer, patience));
}
