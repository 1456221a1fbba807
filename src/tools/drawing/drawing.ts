import { changeFields } from '../../canvas/editing/history/fields';
import type { ToolNode } from '../tool-node';
import { sourceOf } from '../tool-source';
import type { DrawOp, StoredOp } from './shapes';

/** How the user draws on the pictures of a tool. */
export interface Drawing<Own extends object = object> {
  /** What can be drawn; the first one until the user chooses another. */
  pens: readonly DrawOp['type'][];
  /** What is drawn are areas, and not marks that point at something. */
  isArea?: true;
  /** All that is drawn on the picture that the card shows. */
  read(card: ToolNode<Own>): readonly StoredOp[];
  /**
   * The card's fields with every drawing that it has changed, each given with the node of its picture. `on` is the one on which
   * the user has drawn.
   */
  change(card: ToolNode<Own>, change: ChangeOps, on?: string): Partial<ToolNode<Own>>;
  /** What the user is told when the card has others by now than that picture; empty while it has it. */
  leftOn?(card: ToolNode<Own>, on: string): string;
}

type ChangeOps = (ops: readonly StoredOp[], sourceId: string) => StoredOp[];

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
