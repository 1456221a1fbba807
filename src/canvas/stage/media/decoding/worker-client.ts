/*
 * Hands over a way to start the picture worker, not a started one, with its address relative to
 * this module.
 */
import { createJobWorker, type JobWorker } from '../../../../shell/workers/job-worker';
import type { PictureWorkerJobs } from './picture-worker';

export type PictureWorker = JobWorker<PictureWorkerJobs>;

export function createPictureWorker(): PictureWorker {
  return createJobWorker(() => new Worker(new URL('./picture-worker.ts', import.meta.url), { type: 'module' }));
}
