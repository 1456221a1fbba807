import { jobsAside } from '../../shell/workers/jobs-aside';
import type { EnlargingJobs } from './worker';

/** A picture of 80 megapixels takes long to be written. */
const PATIENCE = 300_000;

const aside = jobsAside<EnlargingJobs>(() => new Worker(new URL('./worker.ts', import.meta.url), { type: 'module' }));

/** The picture at an address so many times as large, as a PNG. */
export function enlarged(address: string, factor: number): Promise<Blob> {
  return aside('enlarge', { address, factor }, [], PATIENCE);
}
