import type { Box } from '../../../canvas/stage/view/box';
import { type SoftConfig, softItemPlacements } from '../../furnishing/items';
import type { LayoutItem } from '../config/layout-config';

/** A spot of a picture where a piece of furnishing stands, in shares of its width and height. */
export interface SoftMarker {
  x: number;
  y: number;
  /** What stands there. */
  name: string;
}

/** Where the pieces of these lists are seen in a picture: in the one that was looked at for them, and in no other. */
export function softMarkersForLayoutItem({ sourceNodeId }: LayoutItem, softs: readonly SoftConfig[]): SoftMarker[] {
  return softs
    .flatMap(({ items }) => items)
    .flatMap((item) =>
      softItemPlacements(item).flatMap(({ sourceNodeId: seenIn, box: [x1, y1, x2, y2] }) =>
        sourceNodeId && seenIn === sourceNodeId
          ? { x: (x1 + x2) / 2, y: (y1 + y2) / 2, name: item.name || '软装' }
          : [],
      ),
    );
}

/** So large is the disc of a marker on a picture in this box. */
export function markerRadius({ width, height }: Pick<Box, 'width' | 'height'>): number {
  return Math.max(3, Math.min(width, height) * 0.009);
}
