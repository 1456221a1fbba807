import { fitted } from '../../../../shell/workers/off-screen';
import { serveJobs } from '../../../../shell/workers/serve-jobs';
import type { Size } from '../pictures';
import { type Baking, bake, staysAsItIs } from './baking';
import { type Decoded, decodeAtLeast } from './decode';
import { encodeThumbs, inSizes } from './resizing';

/** What the page can have done beside its own work, by name. */
export interface PictureJobs {
  /** The picture in each of these sizes, and its full size. Infinity stands for the whole. */
  decode(job: { address: string; edges: readonly number[] }): Promise<{ full: Size; pictures: ImageBitmap[] }>;
  encode(job: { picture: ImageBitmap; edges: readonly number[] }): Promise<string[]>;
  /** The picture as a data URL; empty when it may stay as it is, and would only be encoded anew. */
  bake(job: { address: string; baking: Baking; mayStay: boolean }): Promise<string>;
}

const jobs: PictureJobs = {
  async decode({ address, edges }) {
    const decoded = await decodeAtLeast(address, Math.max(...edges));
    const { drawable, full } = decoded;
    // It may be as small as it should be, like most thumbnails.
    const [edge = 0] = edges;
    if (edges.length === 1 && drawable instanceof ImageBitmap) {
      if (edge >= Math.max(drawable.width, drawable.height)) return { full, pictures: [drawable] };
      if (decoded.isOpaque) return { full, pictures: [await opaqueCopy(drawable, edge)] };
    }
    return { full, pictures: using(decoded, () => inSizes(decoded, edges)) };
  },

  encode({ picture, edges }) {
    return encodeThumbs(picture, edges).finally(() => picture.close());
  },

  async bake({ address, baking, mayStay }) {
    const isWhole = !baking.maxEdge && !(mayStay && staysAsItIs({ width: 1, height: 1 }, baking));
    // Also a picture that stays as it is must be one.
    const decoded = await decodeAtLeast(address, isWhole ? Number.POSITIVE_INFINITY : baking.maxEdge || 1);
    const { drawable, full } = decoded;
    return using(decoded, () => (mayStay && staysAsItIs(full, baking) ? '' : bake(drawable, full, baking)));
  },
};

/** Without transparency, a picture is drawn a fifth faster. What a canvas has made always counts as transparent. */
async function opaqueCopy(drawable: ImageBitmap, edge: number): Promise<ImageBitmap> {
  const { width, height } = fitted(drawable, edge);
  const size = { resizeWidth: width, resizeHeight: height, resizeQuality: 'medium' } as const;
  return createImageBitmap(drawable, { ...size, premultiplyAlpha: 'none' }).finally(() => drawable.close());
}

/** The decoded original is drawn before the first wait, and can go at once: it may take 100 MB. */
function using<Result>({ drawable }: Decoded, run: () => Result): Result {
  try {
    return run();
  } finally {
    if ('close' in drawable) drawable.close();
  }
}

serveJobs(jobs, (answer) =>
  typeof answer === 'object' && answer && 'pictures' in answer ? (answer.pictures as ImageBitmap[]) : [],
);
