import type { Book } from '../plan/book';
import type { SoftPage } from '../plan/page-plan';
import type { PagePiece } from './pieces';
import type { Sheet } from './sheet';
import { setText } from './type';

/** What stands on a page of furnishing between its head and its foot. */
export async function furnishingPieces({ items }: SoftPage, _book: Book, sheet: Sheet): Promise<PagePiece[]> {
  const { margin, top, unit, width, style } = sheet;
  const place = { x: margin, y: top, width: width - 2 * margin };
  if (items.length > 0) return [];
  return [setText('还没有软装明细，双击软装节点即可录入。', { size: unit * 0.012, color: style.muted }, place)];
}
