import { serveJobs } from '../../shell/workers/serve-jobs';
import { analyzed, conditioned, tinted } from '../colours/colour-jobs';
import { decodedSize } from '../pictures/image-size';
import { shrunk } from '../pictures/shrink';
import { sideBySide } from '../pictures/side-by-side';

/** What is done with pictures beside the page's own work: as texts they have millions of letters. */
const jobs = { decodedSize, shrunk, sideBySide, analyzed, conditioned, tinted };

export type ProviderJobs = typeof jobs;

serveJobs(jobs);
