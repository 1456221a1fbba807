import { changeFields } from '../../canvas/editing/history/fields';
import type { ToolNode } from '../tool-node';
import type { DrawOp, StoredOp } from './shapes';

/** How the user draws on the pictures of a tool. */
export interface Drawing<Own extends object = object> {
  /** What can be drawn; the first one until the user chooses another. */
  pens: readonly DrawOp['type'][];
  /** What is drawn are areas, and not marks that point at something. */
  isArea?: true;
  /** All that is drawn on the picture that the card shows. */
  read(card: ToolNode<Own>): readonly StoredOp[];
  /** The card's fields with every drawing that it has changed, each given with the node of its picture. */
  change(card: ToolNode<Own>, change: ChangeOps): Partial<ToolNode<Own>>;
}

type ChangeOps = (ops: readonly StoredOp[], sourceId: string) => StoredOp[];

/** Changes what is drawn on the picture that the card shows, or on another of its pictures, as one undo step. */
export function changeDrawing<Own extends object>(
  card: ToolNode<Own>,
  drawing: Drawing<Own>,
  change: (ops: readonly StoredOp[]) => StoredOp[],
  vdSourceId = card.vdSourceId,
): void {
  const fields = drawing.change(card, (ops, sourceId) => (sourceId === vdSourceId ? change(ops) : [...ops]));
  // What was said of the drawing before no longer holds.
  card.vdModeText = '';
  // With it, an undo shows the picture on which something changes.
  changeFields(card, { ...fields, vdSourceId });
}

/** Takes away what was drawn last. */
export function dropLastStroke<Own extends object>(card: ToolNode<Own>, drawing: Drawing<Own>): void {
  if (drawing.read(card).length > 0) changeDrawing(card, drawing, (ops) => ops.slice(0, -1));
}

export function clearDrawing<Own extends object>(card: ToolNode<Own>, drawing: Drawing<Own>): void {
  if (drawing.read(card).length > 0) changeDrawing(card, drawing, () => []);
}
