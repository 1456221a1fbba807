import { changeFields } from '../../canvas/editing/history/fields';
import type { ToolNode } from '../tool-node';
import { sourceOf } from '../tool-source';
import type { Drawing } from '../tools';
import type { StoredOp } from './shapes';

/**
 * Changes what is drawn on the picture that the card shows, as one undo step, or on that of another node: it can have left the
 * card while the user drew.
 */
export function changeDrawing<Own extends object>(
  card: ToolNode<Own>,
  drawing: Drawing<Own>,
  change: (ops: readonly StoredOp[]) => StoredOp[],
  on = sourceOf(card)?.vdId ?? card.vdSourceId,
): void {
  const fields = drawing.change(card, (ops, sourceId) => (sourceId === on ? change(ops) : [...ops]), on);
  // What was said of the drawing before no longer holds.
  card.vdModeText = '';
  changeFields(card, fields, drawing.leftOn?.(card, on));
}

/** Takes away what was drawn last. */
export function dropLastStroke<Own extends object>(card: ToolNode<Own>, drawing: Drawing<Own>): void {
  if (drawing.read(card).length > 0) changeDrawing(card, drawing, (ops) => ops.slice(0, -1));
}

export function clearDrawing<Own extends object>(card: ToolNode<Own>, drawing: Drawing<Own>): void {
  if (drawing.read(card).length > 0) changeDrawing(card, drawing, () => []);
}
