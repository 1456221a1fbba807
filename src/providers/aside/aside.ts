import { createJobWorker, type JobWorker } from '../../shell/workers/job-worker';
import { spareWorker } from '../../shell/workers/spare-worker';
import type { ProviderJobs } from './jobs';

/** Four pictures of 4K on a slow machine wait for one another. */
const PATIENCE = 120_000;

const withWorker = spareWorker(() =>
  createJobWorker<ProviderJobs>(() => new Worker(new URL('./jobs.ts', import.meta.url), { type: 'module' })),
);

/** Has a job done in a worker. Fails when the job fails. */
export const aside: JobWorker<ProviderJobs>['run'] = (name, job) =>
  withWorker((worker) => worker.run(name, job, [], PATIENCE));
