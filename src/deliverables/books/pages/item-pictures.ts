import { mediaOutputDataURL } from '../../../canvas/stage/media/outputs';
import { layoutItemSourceRecord } from '../config/items';
import type { LayoutItem } from '../config/layout-config';

/** A book's picture as its node shows it, with at most so many pixels on its longer side. Empty when it cannot be read. */
export async function layoutItemImageDataURL(item: LayoutItem, maxEdge = 1800): Promise<string> {
  return mediaOutputDataURL(layoutItemSourceRecord(item), { maxEdge }).catch(() => '');
}
