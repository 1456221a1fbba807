/*
 * Opens the furnishing editor on a working copy of the node's list and ties it to a draft.
 * `editingOf` holds the copy and what goes on around it; each change replaces the list, tells the
 * draft and draws shell and body again. Extraction and matching report back through the handlers
 * registered with `beginEditing`, so their finds land in the copy. The node itself gets the list
 * only in `write`, and `end` has to run on closing to release the registrations.
 */
import './soft-editor.css';
import { render } from 'lit-html';
import { changeFields } from '../../../canvas/editing/history/fields';
import { keepDraft } from '../../../canvas/editing/writing/drafts';
import { nodeById } from '../../../canvas/stage/node-list';
import { cancelNodeWork, followNodeWork, hadJustTurned } from '../../../canvas/stage/node-work/node-work';
import { type ProjectScope, requireProject } from '../../../canvas/stage/project-scope';
import { say } from '../../../canvas/stage/say';
import { makeEditor } from '../../../tools/workbench/editor-shell';
import { extractSoftItemsForNode, isExtracting } from '../extraction/extract';
import { mergeSoftItems } from '../extraction/merging';
import { newSoftItem, SOFT_TITLE, type SoftConfig, type SoftItem, storedSoftConfig } from '../items';
import { beginEditing, changed as withChange } from '../lists';
import { matchByLink, matchByPicture } from '../matching';
import { isSoftNode, type SoftNode } from '../soft-node';
import { softInputSources } from '../sources';
import { softVisionTarget } from '../vision-choices';
import { openRenderings } from './renderings';
import { type Editing, editorBody, editorFooter, editorTools } from './view';

const ABOUT = '清单只显示单价、不计算合计，品牌与价格请复核后保存';

/** Lets the user go through the furnishing of a room, find products for it, and take it along as a list. */
export function openSoftEditor(node: SoftNode): void {
  const scope = requireProject();
  if (!scope) return;
  keepDraft(node, ({ changed, save, leave }) => {
    // `draw` reads `shell` and `renderings`, which are set further down, so nothing may change the
    // list before both exist.
    const editing = editingOf(node, scope, () => {
      changed();
      draw();
    });
    const { held } = editing;
    const shell = makeEditor({
      title: SOFT_TITLE,
      source: ABOUT,
      tools: () => editorTools(editing),
      footer: () => editorFooter(editing, save),
      mayLeave() {
        leave();
        // The shell must not close by itself: leaving is handed to the draft, which gets `close`
        // below.
        return false;
      },
      closed: editing.end,
    });
    shell.mask.classList.add('soft-editor');
    const renderings = openRenderings(shell.stage, () => editing.sources, draw);
    draw();

    function draw(): void {
      shell.update();
      render(editorBody(editing, renderings), shell.stage);
    }

    return {
      // Both sides are stripped alike, so thumbnails by themselves make no difference between
      // draft and node.
      content: () => withoutThumbs(editing.list),
      held: () => withoutThumbs(held()),
      resume: (content) => editing.change(withThumbs(storedSoftConfig(content), editing.list.items)),
      save: editing.write,
      close: shell.close,
    };
  });
}

/** A list as it is being edited: a copy, which the node gets in the end. `draw` is called after each change. */
function editingOf(node: SoftNode, scope: ProjectScope, draw: () => void) {
  const { vdId: nodeId } = node;
  // Looked up at each use, since the node can be replaced while the editor is open. If it is gone
  // or no longer a furnishing node, the one the editor was opened with serves.
  const live = () => {
    const now = nodeById(nodeId);
    return isSoftNode(now) ? now : node;
  };
  const searched = new Set<string>();
  // Only the last deletion can be undone: the next one overwrites it, and `tell` drops it.
  let deleted: { item: SoftItem; place: number } | null = null;

  const editing = {
    // Replaced by each change, and never patched.
    list: node.vdSoft,
    told: { words: '', tone: 'busy' } as Editing['told'],
    get sources() {
      return softInputSources(live());
    },
    get target() {
      // The choice in the edited list counts, even before it is saved.
      const { visionEngine: engineId, visionModel: model } = editing.list;
      return softVisionTarget({ engineId, model });
    },
    get isExtracting() {
      return isExtracting(live());
    },
    get deleted() {
      return deleted?.item ?? null;
    },
    isSearched: ({ id }: SoftItem) => searched.has(id),
    held: () => live().vdSoft,
    change(fields: Partial<SoftConfig>) {
      editing.list = { ...editing.list, ...fields };
      draw();
    },
    changeItem: ({ id }: SoftItem, fields: Partial<SoftItem>) =>
      editing.change({ items: withChange(editing.list.items, id, fields) }),
    add: () => editing.change({ items: [...editing.list.items, newSoftItem()] }),
    remove(item: SoftItem) {
      const { items } = editing.list;
      // Goes by identity, as does the filter below, so `item` has to be the very object in the
      // current list.
      deleted = { item, place: items.indexOf(item) };
      // Set directly, because `tell` would forget the deletion that has just been noted.
      editing.told = { words: `已删除「${item.name || '未命名软装'}」`, tone: 'done' };
      editing.change({ items: items.filter((other) => other !== item) });
    },
    putBack() {
      if (!deleted) return;
      // With B taken from A, B, C, `place` is 1, and putting it in at 1 turns A, C into A, B, C
      // again. This has to come before `tell`, which clears `deleted`.
      const items = editing.list.items.toSpliced(deleted.place, 0, deleted.item);
      tell('', 'done');
      editing.change({ items });
    },
    async extract() {
      // A double click is one press.
      if (hadJustTurned(live(), performance.now())) return;
      // The same button starts and stops, so a press during a run cancels it.
      if (editing.isExtracting) {
        cancelNodeWork(nodeId);
        return;
      }
      const { ending, message } = await extractSoftItemsForNode(live(), editing.target ?? undefined);
      // Ending it on purpose is no failure.
      tell(message, ending === 'made' || ending === 'cancelled' ? 'done' : 'failed');
    },
    lookUp: ({ id: itemId }: SoftItem, link: string) => matchByLink({ scope, nodeId, itemId }, link),
    async search({ id: itemId }: SoftItem) {
      if (searched.has(itemId)) return;
      searched.add(itemId);
      // Released in `finally`, so that a failed search can be started again.
      await matchByPicture({ scope, nodeId, itemId }).finally(() => searched.delete(itemId));
      draw();
    },
    /** Writes the list onto the node. */
    write() {
      const message = '软装提取与选品已更新';
      // An unchanged list gets the same message, but the node is left as it is. Otherwise the room
      // is written twice, in the list and as the node's own field.
      if (JSON.stringify(editing.list) === JSON.stringify(live().vdSoft)) say(message);
      else changeFields<SoftNode>(live(), { vdSoft: editing.list, vdRoom: editing.list.room }, message);
    },
    end() {
      endEditing();
      unfollow();
    },
  };

  function tell(words: string, tone: Editing['told']['tone']): void {
    deleted = null;
    editing.told = { words, tone };
    draw();
  }

  const endEditing = beginEditing(nodeId, {
    items: () => editing.list.items,
    change: (itemId, fields) => editing.change({ items: withChange(editing.list.items, itemId, fields) }),
    // The finds are merged into the edited list, not the node's, so changes made meanwhile stay.
    // Engine and model are taken over from the node.
    add(found) {
      const { visionEngine, visionModel } = live().vdSoft;
      editing.change({ items: mergeSoftItems(editing.list.items, found).items, visionEngine, visionModel });
    },
    tell,
  });
  const unfollow = followNodeWork((work) => {
    if (work.nodeId !== nodeId) return;
    // Progress is shown while the run lasts. Afterwards only busy words are cleared, so a result
    // that `extract` has told stays.
    if (editing.isExtracting) tell(work.words, 'busy');
    else if (editing.told.tone === 'busy') tell('', 'done');
  });
  return editing;
}

/** What lies on the disk while a list is edited. How its pieces look is known without that. */
function withoutThumbs(list: SoftConfig): SoftConfig {
  return { ...list, items: list.items.map((item) => ({ ...item, cropThumb: '', productThumb: '' })) };
}

function withThumbs(list: SoftConfig, known: readonly SoftItem[]): SoftConfig {
  const items = list.items.map((item) => {
    // A product thumbnail is reused only while the piece still has the same product picture; the
    // crop needs just the id. A piece that is not known gets neither.
    const { cropThumb = '', productThumb = '', productImage } = known.find(({ id }) => id === item.id) ?? {};
    return { ...item, cropThumb, productThumb: productImage === item.productImage ? productThumb : '' };
  });
  return { ...list, items };
}
