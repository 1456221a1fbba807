import { jobsAside } from '../../../shell/workers/jobs-aside';
import type { PanoramaJobs } from './repair-worker';

/** Has something done with the pixels of a panorama, in a worker. */
export const inPanoramaWorker = jobsAside<PanoramaJobs>(
  () => new Worker(new URL('./repair-worker.ts', import.meta.url), { type: 'module' }),
);
