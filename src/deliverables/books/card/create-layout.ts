import { makeNode } from '../../../canvas/editing/making/make-node';
import { isMediaConnectionSource } from '../../../canvas/graph/node-ports';
import type { CanvasNode } from '../../../canvas/stage/canvas-node';
import { requireProject } from '../../../canvas/stage/project-scope';
import { selection } from '../../../canvas/stage/selection';
import type { Point } from '../../../canvas/stage/view/view';
import { isSoftNode } from '../../furnishing/soft-node';
import { bookOf } from './connected-items';
import { bookName } from './layout-card';
import { layoutKind } from './layout-kind';
import type { LayoutNode } from './layout-node';
import { openBook } from './open-book';

interface NewBook {
  /** Whoever makes more than the book ends the change. */
  silentAfter?: boolean;
  /** Unless this is false, a book with pictures is opened. */
  openEditor?: boolean;
}

/**
 * Makes a book of a node, where one is given, and of all that is selected and can be in one. It comes to lie at the point or
 * near it, without one beside its first picture.
 */
export function createLayoutNode(
  at?: Point | null,
  source?: CanvasNode | null,
  { silentAfter, openEditor = true }: NewBook = {},
): LayoutNode | null {
  if (!requireProject()) return null;
  const chosen = new Set([...(source ? [source] : []), ...selection()]);
  const from = [...chosen].filter((node) => isMediaConnectionSource(node) || isSoftNode(node));
  const layout = bookOf(from);
  const name = `${bookName(layout.designMode)}节点`;
  const card = makeNode(layoutKind, {
    record: { layout },
    prefix: 'lay',
    from,
    step: `创建${name}`,
    ...(at && { near: at }),
    ...(!silentAfter && { message: `已创建${name}` }),
  });
  if (from.length > 0 && openEditor) openBook(card);
  return card;
}
