import { ownStep } from '../../canvas/editing/writing/own-step';
import { fedBy } from '../../canvas/graph/connected';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { pushUndoCommand } from '../../canvas/stage/history/history';
import { nodeById } from '../../canvas/stage/node-list';
import { say } from '../../canvas/stage/say';
import { redrawAround } from '../../canvas/stage/scene/redrawing-nodes';
import type { SoftConfig, SoftItem } from './items';
import { isSoftNode, type SoftNode } from './soft-node';

/** How something is told: what goes on, what has been done, and what has failed. */
export type ProgressTone = 'busy' | 'done' | 'failed';

/** A list of furnishing where it is worked on now. */
interface SoftList {
  items(): readonly SoftItem[];
  /** Writes these fields onto a piece, if it is still there. */
  change(itemId: string, fields: Partial<SoftItem>): void;
  tell(words: string, tone: ProgressTone): void;
}

/** By the ids of their nodes. */
const open = new Map<string, SoftList>();

/** Tells that a list is open in its editor. Answers the function that ends it. */
export function beginEditing(nodeId: string, list: SoftList): () => void {
  open.set(nodeId, list);
  return () => void open.delete(nodeId);
}

export function openList(nodeId: string): SoftList | undefined {
  return open.get(nodeId);
}

/** The list in its open editor; else that of the node, which each change writes onto as one undo step. */
export function listOf(nodeId: string): SoftList {
  const node = () => {
    const now = nodeById(nodeId);
    return isSoftNode(now) ? now : undefined;
  };
  const onNode: SoftList = {
    items: () => node()?.vdSoft.items ?? [],
    change(itemId, fields) {
      const now = node();
      if (now) rewriteList(now, { ...now.vdSoft, items: withChange(now.vdSoft.items, itemId, fields) });
    },
    tell(words, tone) {
      if (tone !== 'busy') say(words, tone === 'failed');
    },
  };
  return open.get(nodeId) ?? onNode;
}

interface Rewriting {
  message?: string;
  /** Where the undo step stands among the others; behind them all unless told otherwise. */
  moment?: number;
}

/** Gives a node another list as an undo step, which takes back only this change, and ends the change. */
export function rewriteList(node: SoftNode, list: SoftConfig, { message, moment }: Rewriting = {}): void {
  const { vdId: id, vdSoft: before } = node;
  const write = (change: (now: SoftConfig) => SoftConfig) => {
    const live = nodeById(id);
    if (!isSoftNode(live)) return;
    redrawAround([live], () => {
      live.vdSoft = change(live.vdSoft);
    });
  };
  write(() => list);
  pushUndoCommand(ownStep(before, list, write), moment);
  afterMutation(message, message ? undefined : [node, ...fedBy(node)]);
}

export function withChange(items: readonly SoftItem[], itemId: string, fields: Partial<SoftItem>): SoftItem[] {
  return items.map((item) => (item.id === itemId ? { ...item, ...fields } : item));
}
