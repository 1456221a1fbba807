import { isSame } from '../../../canvas/editing/writing/merged';
import { followMutations } from '../../../canvas/stage/after-mutation';
import type { CanvasNode } from '../../../canvas/stage/canvas-node';
import { nodeNow } from '../../../canvas/stage/node-list';
import { beginOrCancel, followNodeWork } from '../../../canvas/stage/node-work/node-work';
import type { ProjectScope } from '../../../canvas/stage/project-scope';
import { say } from '../../../canvas/stage/say';
import { groupsAtInputs } from '../../../generation/runs/expand-inputs';
import { followEngines } from '../../../providers/engine-news';
import type { VisionTarget } from '../../../providers/vision';
import { isEditableActiveElement } from '../../../shell/keys/focus';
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

/** A list as it is being edited: a copy, which the node gets in the end. `draw` is called after each change. */
export function editingOf(node: SoftNode, scope: ProjectScope, draw: () => void) {
  const { vdId: nodeId } = node;
  const live = () => nodeNow(node);
  const searched = new Set<string>();
  /** The last one is put back first. */
  const deleted: { item: SoftItem; place: number }[] = [];
  let isDeletionLast = false;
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
      return deleted.length > 0;
    },
    /** The user has typed nothing since rows were last deleted or put back. */
    get isDeletionLast() {
      return isDeletionLast && editing.hasDeleted;
    },
    isSearched: ({ id }: SoftItem) => searched.has(id),
    held: () => live().vdSoft,
    change(fields: Partial<SoftConfig>) {
      // Whoever goes on by hand has done with what failed.
      const isRead = performance.now() - toldAt > READING;
      if (editing.told.tone === 'failed' && isRead) editing.told = { words: '', tone: 'done' };
      // With a button pressed since then, the browser would take back what was typed before the deletion.
      if (isEditableActiveElement()) isDeletionLast = false;
      take(fields);
    },
    changeItem: ({ id }: SoftItem, fields: Partial<SoftItem>) =>
      editing.change({ items: withChange(editing.list.items, id, fields) }),
    add: () => editing.change({ items: [...editing.list.items, newSoftItem()] }),
    remove(item: SoftItem) {
      const { items } = editing.list;
      deleted.push({ item, place: items.indexOf(item) });
      editing.told = { words: `已删除「${item.name || '未命名软装'}」`, tone: 'done' };
      editing.change({ items: items.filter((other) => other !== item) });
      isDeletionLast = true;
    },
    putBack() {
      const last = deleted.pop();
      if (!last) return;
      const items = editing.list.items.toSpliced(last.place, 0, last.item);
      tell('', 'done');
      editing.change({ items });
      isDeletionLast = true;
    },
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
