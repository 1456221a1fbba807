import { jobsAside } from '../../shell/workers/jobs-aside';
import type { ProviderJobs } from './jobs';

/** Has a job done in a worker. Fails when the job fails. */
export const aside = jobsAside<ProviderJobs>(
  () => new Worker(new URL('./jobs.ts', import.meta.url), { type: 'module' }),
);
