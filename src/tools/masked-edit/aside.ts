import { createJobWorker, type JobWorker } from '../../shell/workers/job-worker';
import { spareWorker } from '../../shell/workers/spare-worker';
import type { MaskedEditJobs } from './edit-worker';

/** A photograph of 24 megapixels takes some seconds, and much longer on a busy machine. */
const PATIENCE = 120_000;

const withWorker = spareWorker(() =>
  createJobWorker<MaskedEditJobs>(() => new Worker(new URL('./edit-worker.ts', import.meta.url), { type: 'module' })),
);

/** Has a job done with the pixels of an edit, in a worker. */
export const inEditWorker: JobWorker<MaskedEditJobs>['run'] = (name, job) =>
  withWorker((worker) => worker.run(name, job, [], PATIENCE));
