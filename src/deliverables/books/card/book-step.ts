import { type OwnStep, ownStep } from '../../../canvas/editing/writing/own-step';
import { pushUndoCommand } from '../../../canvas/stage/history/history';
import { nodeById } from '../../../canvas/stage/node-list';
import type { LayoutConfig } from '../config/layout-config';
import { mergedBook } from '../plan/merged-book';
import { changeBook } from './connected-items';
import { isLayoutNode, type LayoutNode } from './layout-node';

/** The undo step of a change that a book has had. */
export function bookStep(id: string, before: LayoutConfig, after: LayoutConfig): OwnStep<LayoutConfig> {
  const write = (change: (now: LayoutConfig) => LayoutConfig) => {
    const card = nodeById(id);
    if (isLayoutNode(card)) changeBook(card, change(card.vdLayout));
  };
  return ownStep(before, after, write, mergedBook);
}

/** Gives a card another book as an undo step. The caller ends the change. */
export function rewriteBook(card: LayoutNode, layout: LayoutConfig): void {
  pushUndoCommand(bookStep(card.vdId, card.vdLayout, layout));
  changeBook(card, layout);
}
