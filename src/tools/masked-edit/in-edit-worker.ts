import { jobsAside } from '../../shell/workers/jobs-aside';
import type { MaskedEditJobs } from './edit-worker';

/** Has a job done with the pixels of an edit, in a worker. */
export const inEditWorker = jobsAside<MaskedEditJobs>(
  () => new Worker(new URL('./edit-worker.ts', import.meta.url), { type: 'module' }),
);
