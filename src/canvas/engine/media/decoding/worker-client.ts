/*
 * Gives the page a client for the picture worker, typed by the jobs served there.
 */
import { createJobWorker, type JobWorker } from '../../../../shell/workers/job-worker';
import type { PictureJobs } from './picture-worker';

export type PictureWorker = JobWorker<PictureJobs>;

export function createPictureWorker(): PictureWorker {
  // The script's address is resolved against this module, not against the page.
  return createJobWorker(() => new Worker(new URL('./picture-worker.ts', import.meta.url), { type: 'module' }));
}
