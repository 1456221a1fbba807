import type { LayoutNode } from './layout-node';

let editor: ((card: LayoutNode) => unknown) | undefined;

/** Whoever lets the user edit a book tells here how it is opened. */
export function registerBookEditor(open: (card: LayoutNode) => unknown): void {
  editor = open;
}

/** Opens a book large. */
export function openBook(card: LayoutNode): void {
  editor?.(card);
}
