import type { ThumbTier } from '../../../contract/canvas-state';
import { decodeAside } from './decoding/decode-aside';
import { originalsTurn, PHOTOGRAPHS_AT_ONCE } from './decoding/original-turns';
import { encodeThumbs } from './decoding/resizing';
import { withSpareWorker } from './decoding/spare-worker';
import type { PictureWorker } from './decoding/worker-client';
import type { Size } from './pictures';
import type { ImageRuntimeOptions } from './runtime-options';

/** The sizes that are stored. All smaller ones are made from the largest. */
const STORED: readonly ThumbTier[] = [32, 256, 1024];
const LARGEST: ThumbTier = 1024;

interface OriginalThumbs {
  /**
   * The picture in this size, and its full size. Null when the original was being decoded already, without this size
   * among the wanted ones: what came of that is stored by now.
   */
  make(src: string, tier: ThumbTier): Promise<{ picture: ImageBitmap; full: Size } | null>;
  /** Stores the thumbnails of an original; answers whether they are there. */
  store(src: string): Promise<boolean>;
}

/** One decoding of an original, for all that is wanted of it when its turn comes. */
interface Decoding {
  tiers: Set<ThumbTier>;
  isBegun: boolean;
  made: Promise<Made>;
  stored: Promise<boolean>;
}

interface Made {
  full: Size;
  thumbs: Map<ThumbTier, ImageBitmap>;
  /** To be stored: one more of the largest, for the worker to have back. A copy would hold the page up. */
  largest?: ImageBitmap;
}

/** Makes thumbnails from originals, and stores them so that each original is decoded but once. */
export function createOriginalThumbs(
  worker: PictureWorker,
  locate: (src: string) => Promise<string>,
  writeThumb: ImageRuntimeOptions['writeThumb'],
): OriginalThumbs {
  const orders = new Map<string, Decoding>();

  const decode = async (src: string, wanted: ReadonlySet<ThumbTier>): Promise<Made> => {
    const tiers = [...wanted];
    const edges = writeThumb ? [...tiers, LARGEST] : tiers;
    const { full, pictures } = await decodeAside(worker, { name: src, address: await locate(src) }, edges);
    const thumbs = new Map(tiers.flatMap((tier, place) => (pictures[place] ? [[tier, pictures[place]]] : [])));
    return { full, thumbs, largest: pictures[tiers.length] };
  };

  const store = async (src: string, { full, largest }: Made): Promise<boolean> => {
    if (!writeThumb || !largest) return false;
    // The runtime's own worker has the next original to decode meanwhile.
    const encoded = await withSpareWorker((spare) =>
      spare.run('encode', { picture: largest, edges: STORED }, [largest]),
    ).catch(() => (largest.width ? encodeThumbs(largest, STORED) : []));
    largest.close();
    const answers = await Promise.all(
      encoded.map((dataURL, place) => writeThumb(src, STORED[place] ?? LARGEST, { dataURL, ...full })),
    );
    return answers.length > 0 && answers.every(({ ok }) => ok);
  };

  const begin = (src: string): Decoding => {
    const tiers = new Set<ThumbTier>();
    const turn = originalsTurn(/\.jpe?g$/i.test(src) ? 1 : PHOTOGRAPHS_AT_ONCE);
    const made = turn.then(() => {
      order.isBegun = true;
      return decode(src, tiers);
    });
    const stored = made
      .then(
        (made) => store(src, made),
        // Whoever wanted to see the picture is told.
        () => false,
      )
      .catch((failure) => {
        console.warn(`[images] no thumbnails of ${src} could be stored`, failure);
        return false;
      })
      .finally(async () => {
        orders.delete(src);
        // Not before it is stored: those that wait for it would pile up.
        (await turn)();
      });
    const order: Decoding = { tiers, isBegun: false, made, stored };
    orders.set(src, order);
    return order;
  };

  return {
    async make(src, tier) {
      const current = orders.get(src);
      if (current?.isBegun) {
        await current.stored;
        return null;
      }
      const order = current ?? begin(src);
      order.tiers.add(tier);
      const { full, thumbs } = await order.made;
      const picture = thumbs.get(tier);
      return picture ? { picture, full } : null;
    },
    store: (src) => (orders.get(src) ?? begin(src)).stored,
  };
}
