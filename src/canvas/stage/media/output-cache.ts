/** Pictures that have left the canvas, and are likely to leave it once more. */
const MEDIA_OUTPUT_CACHE_LIMIT = 12;
const MEDIA_OUTPUT_CACHE_BYTES = 64 * 2 ** 20;

interface Output {
  task: Promise<string>;
  /** Known once it is there. */
  bytes: number;
}

/** By what was asked for, the oldest first. */
const mediaOutputCache = new Map<string, Output>();

export function rememberedMediaOutput(key: string): Promise<string> | undefined {
  return mediaOutputCache.get(key)?.task;
}

/**
 * Whoever asks for the same while it is being made, or a while later, gets it too. A failure is not kept, nor is nothing:
 * a disk can be back soon.
 */
export function rememberMediaOutput(key: string, task: Promise<string>): Promise<string> {
  const output: Output = { task, bytes: 0 };
  mediaOutputCache.delete(key);
  mediaOutputCache.set(key, output);
  evict();
  void task
    .catch(() => '')
    .then((dataURL) => {
      if (mediaOutputCache.get(key) !== output) return;
      // A character takes two bytes.
      output.bytes = 2 * dataURL.length;
      if (dataURL) evict();
      else mediaOutputCache.delete(key);
    });
  return task;
}

export function clearMediaOutputCache(): void {
  mediaOutputCache.clear();
}

function evict(): void {
  let total = [...mediaOutputCache.values()].reduce((sum, { bytes }) => sum + bytes, 0);
  for (const [key, { bytes }] of mediaOutputCache) {
    if (mediaOutputCache.size <= MEDIA_OUTPUT_CACHE_LIMIT && total <= MEDIA_OUTPUT_CACHE_BYTES) return;
    mediaOutputCache.delete(key);
    total -= bytes;
  }
}
