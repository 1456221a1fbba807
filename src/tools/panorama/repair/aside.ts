import { createJobWorker, type JobWorker } from '../../../shell/workers/job-worker';
import { spareWorker } from '../../../shell/workers/spare-worker';
import type { PanoramaJobs } from './repair-worker';

/** A panorama of 8192 pixels takes some seconds to be written, and much longer on a busy machine. */
const PATIENCE = 120_000;

const withWorker = spareWorker(() =>
  createJobWorker<PanoramaJobs>(() => new Worker(new URL('./repair-worker.ts', import.meta.url), { type: 'module' })),
);

/** Has something done with the pixels of a panorama, in a worker. */
export const inPanoramaWorker: JobWorker<PanoramaJobs>['run'] = (name, job) =>
  withWorker((worker) => worker.run(name, job, [], PATIENCE));
