import { mediaNodeSizeForOutput } from '../../canvas/stage/media/outputs';
import type { CanvasNode } from '../../canvas/stage/node-kinds';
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
  ordered.delete('auto');
  return ordered.size ? `${AS_SOURCE} · ${[...ordered].join(' / ')}` : AS_SOURCE;
}
