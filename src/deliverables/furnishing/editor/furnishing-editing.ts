import { isSame, merged } from '../../../canvas/editing/writing/merged';
import { followMutations } from '../../../canvas/stage/after-mutation';
import type { CanvasNode } from '../../../canvas/stage/canvas-node';
import { nodeNow } from '../../../canvas/stage/node-list';
import { beginOrCancel, followNodeWork } from '../../../canvas/stage/node-work/node-work';
import type { ProjectScope } from '../../../canvas/stage/project-scope';
import { say } from '../../../canvas/stage/say';
import { groupsAtInputs } from '../../../generation/runs/expand-inputs';
import { followEngines } from '../../../providers/engine-news';
import type { VisionTarget } from '../../../providers/vision';
import { extractSoftItemsForNode, isExtracting } from '../extraction/extract';
import { newSoftItem, type SoftConfig, type SoftItem } from '../items';
import { beginEditing, type ProgressTone, rewriteList, withChange } from '../lists';
import { matchByLink, matchByPicture } from '../matching';
import type { SoftNode } from '../soft-node';
import { softInputSources } from '../sources';
import { softVisionTarget } from '../vision-choices';

/** What has failed is read within so many milliseconds. */
const READING = 4000;

/** A list that is being edited, and what the user can do with it. */
export interface Editing {
  readonly list: SoftConfig;
  readonly told: { words: string; tone: ProgressTone };
  /** The renderings that are connected. */
  readonly sources: readonly CanvasNode[];
  /** Who is asked what is in them. */
  readonly target: VisionTarget | null;
  readonly isExtracting: boolean;
  /** Whether there is something to be put back. */
  readonly hasDeleted: boolean;
  isSearched(item: SoftItem): boolean;
  change(fields: Partial<SoftConfig>): void;
  changeItem(item: SoftItem, fields: Partial<SoftItem>): void;
  add(): void;
  remove(item: SoftItem): void;
  putBack(): void;
  /** Has the renderings looked at, or ends that. */
  extract(): Promise<void>;
  /** Reads the page of its product. */
  lookUp(item: SoftItem, link: string): Promise<void>;
  /** Looks for a product by the piece's picture. */
  search(item: SoftItem): Promise<void>;
}

/** A row was added or deleted. */
interface RowStep {
  before: SoftItem[];
  after: SoftItem[];
  /** The fields in which the user has typed since then, with what stood there before and after it. */
  typed: Map<HTMLInputElement, { before: string; after: string }>;
}

/** A list as it is being edited: a copy, which the node gets in the end. `draw` is called after each change. */
export function editingOf(node: SoftNode, scope: ProjectScope, draw: () => void) {
  const { vdId: nodeId } = node;
  const live = () => nodeNow(node);
  const searched = new Set<string>();
  const rowSteps: RowStep[] = [];
  let toldAt = 0;

  const editing = {
    // Replaced by each change, and never patched.
    list: node.vdSoft,
    told: { words: '', tone: 'busy' } as Editing['told'],
    get sources() {
      return softInputSources(live());
    },
    get target() {
      const { visionEngine: engineId, visionModel: model } = editing.list;
      return softVisionTarget({ engineId, model });
    },
    get isExtracting() {
      return isExtracting(live());
    },
    get hasDeleted() {
      return rowSteps.some(isDeletion);
    },
    /**
     * A row was added or deleted last. What has been typed since then, the browser takes back before; it cannot where something
     * else has been written over it, such as 12000 for 1.2万.
     */
    get isRowLast() {
      const typed = [...(rowSteps.at(-1)?.typed ?? [])];
      const isDone = typed.every(
        ([field, { before, after }]) => before === after || field.value !== after || !field.isConnected,
      );
      return rowSteps.length > 0 && isDone;
    },
    /** The user is about to type, or has typed. */
    type({ target, type }: Event) {
      const typed = rowSteps.at(-1)?.typed;
      if (!typed || !(target instanceof HTMLInputElement)) return;
      const { value } = target;
      const { before, after } = typed.get(target) ?? { before: value, after: value };
      typed.set(target, { before: type === 'input' || value === after ? before : value, after: value });
    },
    isSearched: ({ id }: SoftItem) => searched.has(id),
    held: () => live().vdSoft,
    change(fields: Partial<SoftConfig>) {
      // Whoever goes on by hand has done with what failed.
      const isRead = performance.now() - toldAt > READING;
      if (editing.told.tone === 'failed' && isRead) editing.told = { words: '', tone: 'done' };
      take(fields);
    },
    changeItem: ({ id }: SoftItem, fields: Partial<SoftItem>) =>
      editing.change({ items: withChange(editing.list.items, id, fields) }),
    add: () => changeRows([...editing.list.items, newSoftItem()]),
    remove(item: SoftItem) {
      editing.told = { words: `已删除「${item.name || '未命名软装'}」`, tone: 'done' };
      changeRows(editing.list.items.filter((other) => other !== item));
    },
    putBack: () => takeBack(rowSteps.findLast(isDeletion)),
    undoRow: () => takeBack(rowSteps.at(-1)),
    async extract() {
      await beginOrCancel(live(), extractAll);
    },
    lookUp: ({ id: itemId }: SoftItem, link: string) => matchByLink({ scope, nodeId, itemId }, link),
    async search({ id: itemId }: SoftItem) {
      if (searched.has(itemId)) return;
      searched.add(itemId);
      await matchByPicture({ scope, nodeId, itemId }).finally(() => searched.delete(itemId));
      draw();
    },
    /** Goes on with another list. */
    take,
    /** Writes the list onto the node. */
    write() {
      const message = '软装提取与选品已更新';
      if (isSame(editing.list, live().vdSoft)) say(message);
      else rewriteList(live(), editing.list, { message });
    },
    end() {
      endEditing();
      unfollow();
      unfollowCrops();
      unfollowEngines();
    },
  };

  async function extractAll(): Promise<void> {
    if (editing.sources.length === 0 && groupsAtInputs(live()).length === 0) {
      tell('先把一张或多张效果图连到软装节点左侧，再进行识图提取。', 'failed');
      return;
    }
    const { ending, message } = await extractSoftItemsForNode(live(), editing.target ?? undefined);
    tell(message, ending === 'made' || ending === 'cancelled' ? 'done' : 'failed');
  }

  function changeRows(after: SoftItem[]): void {
    rowSteps.push({ before: editing.list.items, after, typed: new Map() });
    editing.change({ items: after });
  }

  function takeBack(step?: RowStep): void {
    if (!step) return;
    rowSteps.splice(rowSteps.indexOf(step), 1);
    tell('', 'done');
    editing.change({ items: merged(step.after, editing.list.items, step.before) });
  }

  /** What comes by itself is no answer to what was told. */
  function take(fields: Partial<SoftConfig>): void {
    editing.list = { ...editing.list, ...fields };
    draw();
  }

  function tell(words: string, tone: Editing['told']['tone']): void {
    toldAt = performance.now();
    editing.told = { words, tone };
    draw();
  }

  const endEditing = beginEditing(nodeId, {
    items: () => editing.list.items,
    change: (itemId, fields) => take({ items: withChange(editing.list.items, itemId, fields) }),
    tell,
  });
  // Looked for once more, a piece can be seen in a newer rendering.
  const crops = new Map(node.vdSoft.items.map(({ id, cropThumb }) => [id, cropThumb]));
  const unfollowCrops = followMutations('overlays', () => {
    for (const { id, cropThumb } of live().vdSoft.items) {
      if (cropThumb && cropThumb !== crops.get(id)) take({ items: withChange(editing.list.items, id, { cropThumb }) });
      crops.set(id, cropThumb);
    }
  });
  // The key that was missing can be there now.
  const unfollowEngines = followEngines(() => {
    if (editing.told.tone === 'failed') tell('', 'done');
    else draw();
  });
  const unfollow = followNodeWork((work) => {
    if (work.nodeId !== nodeId) return;
    if (editing.isExtracting) tell(work.words, 'busy');
    else if (editing.told.tone === 'busy') tell('', 'done');
  });
  return editing;
}

function isDeletion({ before, after }: RowStep): boolean {
  return after.length < before.length;
}
