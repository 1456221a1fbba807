import { THUMB_TIERS, type ThumbTier } from '../../../contract/canvas-state';
import { asDataURL } from '../../../shell/workers/off-screen';
import { decodeAside } from './decoding/decode-aside';
import { decodeInlineThumb } from './decoding/inline-thumbs';
import { oneOriginalAtATime } from './decoding/original-turns';
import { createPictureWorker } from './decoding/worker-client';
import { createOriginalThumbs } from './original-thumbs';
import { createPictureCache, type PictureCache } from './picture-cache';
import { type Picture, pictureSize, type Size } from './pictures';
import type { ImageRuntimeOptions } from './runtime-options';

export interface ImageRuntime {
  /** The full original, decoded. */
  getFull(src: string): Promise<Picture>;
  /** The picture with about `edge` pixels on its longer side. */
  getThumb(src: string, edge?: number): Promise<Picture>;
  /**
   * The picture with about `edge` pixels if it is in memory now; nothing is read. The texture planner shows it without a
   * wait.
   */
  heldThumb(src: string, edge?: number): Picture | undefined;
  /** Sees to it that the thumbnails of these sizes are stored. */
  warmThumb(src: string, tiers?: readonly number[]): Promise<boolean>;
  readDataURL(src: string): Promise<string>;
  /** Forgets all that is held of a picture. */
  invalidate(src: string): void;
  stats(): ImageRuntimeStats;
  /** Gives all memory back. Whatever is asked for later is made without a worker. */
  dispose(): void;
}

interface ImageRuntimeStats {
  fullCount: number;
  fullMB: number;
  thumbCount: number;
  thumbMB: number;
  pending: number;
  worker: boolean;
  workerPending: number;
  cacheHits: number;
  cacheMisses: number;
  timings: { src: string; size: ThumbTier; readMs: number; decodeMs: number; hit: true }[];
}

const MB = 2 ** 20;
const FULL_BUDGET = 192 * MB;
const THUMB_BUDGET = 160 * MB;
const TIMINGS = 30;

/**
 * The decoded pictures of one project, within a budget of memory.
 *
 * This is how a picture gets from the disk to its card: the texture planner asks for the size in which the card is seen.
 * If that is not in memory, a worker decodes the stored thumbnail. If there is none, a worker makes it from the original,
 * with all other sizes that are wanted, and stores them; so each original is decoded once.
 */
export function createImageRuntime(options: ImageRuntimeOptions): ImageRuntime {
  const { read, readThumb, writeThumb, fullBudgetBytes, thumbBudgetBytes } = options;
  if (typeof read !== 'function') throw new Error('image runtime requires read(src)');
  const fulls = createPictureCache(fullBudgetBytes || FULL_BUDGET);
  const thumbs = createPictureCache(thumbBudgetBytes || THUMB_BUDGET);
  const pending = new Map<string, Promise<Picture>>();
  const worker = createPictureWorker();
  const originals = createOriginalThumbs(worker, locate, writeThumb);
  const timings: ImageRuntimeStats['timings'] = [];
  let cacheHits = 0;
  let cacheMisses = 0;

  async function locate(src: string): Promise<string> {
    const answer = await read(src);
    const address = answer?.ok && (answer.dataURL || answer.url);
    if (!address) throw new Error(answer?.msg || `无法读取图片 ${src}`);
    return address;
  }

  /** From memory, or loaded once for all who ask meanwhile. A failure is not remembered. */
  async function held(cache: PictureCache, name: string, load: () => Promise<Picture>): Promise<Picture> {
    const picture = cache.use(name) ?? pending.get(name);
    if (picture) return picture;
    const loading = load();
    pending.set(name, loading);
    try {
      cache.put(name, await loading);
      return await loading;
    } finally {
      pending.delete(name);
    }
  }

  async function readFull(src: string): Promise<Picture> {
    const { full, pictures } = await oneOriginalAtATime(async () =>
      decodeAside(worker, { name: src, address: await locate(src) }, [Number.POSITIVE_INFINITY]),
    );
    const [picture] = pictures;
    if (!picture) throw new Error('图片解码失败');
    return madeFrom(src, picture, full);
  }

  async function readStoredThumb(src: string, tier: ThumbTier): Promise<Picture | null> {
    const begun = performance.now();
    const answer = await readThumb?.(src, tier).catch(() => null);
    const address = answer?.ok && (answer.dataURL || answer.url);
    if (!address) {
      cacheMisses += 1;
      return null;
    }
    cacheHits += 1;
    const read = performance.now();
    const { width = 0, height = 0 } = answer;
    try {
      const inline = tier === 32 ? await decodeInlineThumb(address) : null;
      const { full, pictures } = inline
        ? { full: pictureSize(inline), pictures: [inline] }
        : await decodeAside(worker, { name: src, address }, [tier]);
      const [picture] = pictures;
      if (!picture || isTooSmall(full, { width, height }, tier)) return null;
      if (timings.length < TIMINGS) {
        timings.push({ src, size: tier, readMs: read - begun, decodeMs: performance.now() - read, hit: true });
      }
      return madeFrom(src, picture, { width, height });
    } catch {
      return null;
    }
  }

  async function makeThumb(src: string, tier: ThumbTier): Promise<Picture> {
    for (;;) {
      const stored = await readStoredThumb(src, tier);
      if (stored) return stored;
      const made = await originals.make(src, tier);
      if (made) return madeFrom(src, made.picture, made.full);
    }
  }

  async function isAtHand(src: string, tier: ThumbTier): Promise<boolean> {
    if (thumbs.peek(thumbName(src, tier))) return true;
    const answer = await readThumb?.(src, tier).catch(() => null);
    return !!answer?.ok && !!(answer.url || answer.dataURL);
  }

  return {
    getFull: (src) => held(fulls, src, () => readFull(src)),

    getThumb(src, edge) {
      const tier = thumbTier(edge);
      return held(thumbs, thumbName(src, tier), () => makeThumb(src, tier));
    },

    heldThumb: (src, edge) => thumbs.peek(thumbName(src, thumbTier(edge))),

    async warmThumb(src, tiers = [32, 256]) {
      const sizes = [...new Set(tiers.map(thumbTier))];
      const areAtHand = await Promise.all(sizes.map((tier) => isAtHand(src, tier)));
      return areAtHand.every(Boolean) || originals.store(src);
    },

    async readDataURL(src) {
      const address = await locate(src);
      if (address.startsWith('data:')) return address;
      const answer = await fetch(address).catch(() => null);
      const file = answer?.ok ? await answer.blob() : null;
      if (!file?.type.startsWith('image/')) throw new Error(`无法读取图片 ${src}`);
      return asDataURL(file);
    },

    invalidate(src) {
      fulls.drop(src);
      for (const tier of THUMB_TIERS) thumbs.drop(thumbName(src, tier));
    },

    stats: () => ({
      fullCount: fulls.count(),
      fullMB: Math.round(fulls.bytes() / MB),
      thumbCount: thumbs.count(),
      thumbMB: Math.round(thumbs.bytes() / MB),
      pending: pending.size,
      worker: worker.isRunning(),
      workerPending: worker.waiting(),
      cacheHits,
      cacheMisses,
      timings: [...timings],
    }),

    dispose() {
      worker.stop();
      fulls.clear();
      thumbs.clear();
    },
  };
}

/** The size that a thumbnail comes in for so many pixels. */
function thumbTier(edge?: number): ThumbTier {
  const wanted = Math.max(1, Math.round(edge || 256));
  if (wanted <= 64) return 32;
  return THUMB_TIERS.find((tier) => tier > 32 && tier >= wanted) ?? 1024;
}

function thumbName(src: string, tier: ThumbTier): string {
  return `${tier} ${src}`;
}

/** A size that is not known is left out. */
function madeFrom(src: string, picture: ImageBitmap, { width, height }: Size): Picture {
  const size = width > 0 && height > 0 ? { _vdNaturalWidth: width, _vdNaturalHeight: height } : {};
  return Object.assign(picture, size, { _vdSrc: src });
}

/** Earlier versions stored smaller thumbnails under the name of the largest: pictures stayed blurred for good. */
function isTooSmall(stored: Size, original: Size, tier: ThumbTier): boolean {
  const wanted = Math.min(tier, Math.max(original.width, original.height));
  return Math.max(stored.width, stored.height) < wanted - 1;
}
