import { changeFields } from '../../canvas/editing/history/fields';
import { nodeById } from '../../canvas/stage/node-list';
import { say } from '../../canvas/stage/say';
import type { SoftItem } from './items';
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

/** One that is open in its editor, which has a copy of it. */
interface OpenList extends SoftList {
  /** Its node has these now, too. */
  add(found: readonly SoftItem[]): void;
}

/** By the ids of their nodes. */
const open = new Map<string, OpenList>();

/** Tells that a list is open in its editor. Answers the function that ends it. */
export function beginEditing(nodeId: string, list: OpenList): () => void {
  open.set(nodeId, list);
  return () => void open.delete(nodeId);
}

export function openList(nodeId: string): OpenList | undefined {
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
      if (now)
        changeFields<SoftNode>(now, { vdSoft: { ...now.vdSoft, items: withChange(now.vdSoft.items, itemId, fields) } });
    },
    tell(words, tone) {
      if (tone !== 'busy') say(words, tone === 'failed');
    },
  };
  return open.get(nodeId) ?? onNode;
}

export function withChange(items: readonly SoftItem[], itemId: string, fields: Partial<SoftItem>): SoftItem[] {
  return items.map((item) => (item.id === itemId ? { ...item, ...fields } : item));
}
