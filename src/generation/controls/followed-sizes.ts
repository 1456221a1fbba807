import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { mediaNodeSizeForOutput } from '../../canvas/stage/media/outputs';
import { SIZE_TIERS } from '../../providers/registry/model-entry';
import { followedSize } from '../../providers/requests/followed-size';

export const AS_SOURCE = '跟随原图';

interface Following {
  engineId: string;
  model?: string;
  /** What the results are to be as large as. */
  sources: readonly CanvasNode[];
  /** The most pixels on the longer side of what is sent. */
  sent?: number;
}

/** What the choice is called that follows the source pictures, with the sizes that are ordered then: they are paid for. */
export function followingLabel({ engineId, model, sources, sent }: Following): string {
  const sizes = sources.map(mediaNodeSizeForOutput).filter(({ w, h }) => w && h);
  const ordered = new Set(sizes.map((size) => followedSize(engineId, model, size, sent)));
  const named = SIZE_TIERS.filter((tier) => tier !== 'auto' && ordered.has(tier));
  const [least, most] = [named[0], named.at(-1)];
  if (!least) return AS_SOURCE;
  // A panel has no room for more words before two sizes, and would cut off the larger one.
  return least === most ? `${AS_SOURCE} · ${least}` : `原图 · ${least}–${most}`;
}
