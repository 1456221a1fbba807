import { drawn, fileAt } from '../../shell/workers/off-screen';
import { serveJobs } from '../../shell/workers/serve-jobs';

const jobs = {
  /** The picture at an address, so many times as large, as a PNG. */
  async enlarge({ address, factor }: { address: string; factor: number }): Promise<Blob> {
    const picture = await createImageBitmap(await fileAt(address));
    try {
      const size = { width: Math.ceil(picture.width * factor), height: Math.ceil(picture.height * factor) };
      return await drawn(picture, size).convertToBlob({ type: 'image/png' });
    } finally {
      picture.close();
    }
  },
};

export type EnlargingJobs = typeof jobs;

serveJobs(jobs);
