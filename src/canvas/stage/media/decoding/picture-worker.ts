import { serveJobs } from '../../../../shell/workers/serve-jobs';
import type { Size } from '../pictures';
import { type Baking, bake, staysAsItIs } from './baking';
import { decodeAtLeast } from './decode';
import { encodeThumbs, inSizes, opaqueInSizes } from './resizing';

/** What the page can have done beside its own work, by name. */
export interface PictureWorkerJobs {
  /** The picture in each of these sizes, and its full size. Infinity stands for the whole. */
  decode(job: { address: string; edges: readonly number[] }): Promise<{ full: Size; pictures: ImageBitmap[] }>;
  encode(job: { picture: ImageBitmap; edges: readonly number[] }): Promise<string[]>;
  /** The picture as a data URL; empty when it may stay as it is, and would only be encoded anew. */
  bake(job: { address: string; baking: Baking; mayStay: boolean }): Promise<string>;
}

const jobs: PictureWorkerJobs = {
  async decode({ address, edges }) {
    const decoded = await decodeAtLeast(address, Math.max(...edges));
    const { drawable, full, isOpaque } = decoded;
    // It may be as small as it should be, like most thumbnails.
    const isReady = edges.length === 1 && Math.max(...edges) >= Math.max(drawable.width, drawable.height);
    if (isReady) return { full, pictures: [drawable] };
    try {
      return { full, pictures: isOpaque ? await opaqueInSizes(decoded, edges) : inSizes(decoded, edges) };
    } finally {
      drawable.close();
    }
  },

  encode({ picture, edges }) {
    return encodeThumbs(picture, edges).finally(() => picture.close());
  },

  async bake({ address, baking, mayStay }) {
    const isWhole = !baking.maxEdge && !(mayStay && staysAsItIs({ width: 1, height: 1 }, baking));
    // Also a picture that stays as it is must be one.
    const decoded = await decodeAtLeast(address, isWhole ? Number.POSITIVE_INFINITY : baking.maxEdge || 1);
    const { drawable, full } = decoded;
    try {
      return mayStay && staysAsItIs(full, baking) ? '' : bake(drawable, full, baking);
    } finally {
      // It has been drawn before the first wait, and can go at once: it may take 100 MB.
      drawable.close();
    }
  },
};

serveJobs(jobs, (answer) =>
  typeof answer === 'object' && answer && 'pictures' in answer ? (answer.pictures as ImageBitmap[]) : [],
);
