import { spareWorker } from '../../../../shell/workers/spare-worker';
import { createPictureWorker } from './worker-client';

/** A worker for pictures that no project's runtime sees to: those on their way out, and those that are addresses. */
export const withSpareWorker = spareWorker(createPictureWorker);
