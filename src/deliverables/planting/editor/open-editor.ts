/*
 * Keeps a working copy of a card's products in a dialog, next to a run that may write on the same
 * card. `config` is what the user edits, `held` is what the card has or is offered, and `base` is
 * the state of the card that both were last brought in line with. Edits go through
 * `editor.change`, which draws and reports the change; `write` puts them on the card. When work on
 * the card reports progress, `takeProgress` brings the placements into both copies and only then
 * moves `base` on.
 */
import './planting-editor.css';
import { keepDraft } from '../../../canvas/editing/writing/drafts';
import { afterMutation } from '../../../canvas/stage/after-mutation';
import { pushUndoCommand } from '../../../canvas/stage/history/history';
import { mediaOutputDataURL } from '../../../canvas/stage/media/outputs';
import type { CanvasNode } from '../../../canvas/stage/node-kinds';
import { nodeById } from '../../../canvas/stage/node-list';
import { cancelNodeWork, followNodeWork, hadJustTurned, workOn } from '../../../canvas/stage/node-work/node-work';
import { say } from '../../../canvas/stage/say';
import { clonePlain } from '../../../contract/plain';
import { openDialog } from '../../../shell/dialogs';
import { guarded } from '../../../shell/guarded';
import {
  keepingPlacements,
  type SoftPlantConfig,
  softPlantItemDefaults,
  storedSoftPlant,
  withRunsSince,
} from '../planting';
import { runSoftPlant } from '../run-planting';
import {
  changePlanting,
  followEdits,
  isSoftPlantNode,
  labelOf,
  plantingOf,
  softPlantShownNode,
  syncSoftPlantProductSlots,
} from '../soft-plant-node';
import { editorView, type PlantingEditor } from './editor-view';
import { productPicker } from './product-picker';
import type { ShownSpace } from './space-stage';

/** Lets the user say which products stand where in a space, and have them placed. */
export function openSoftPlantEditor(card: CanvasNode): void {
  if (!isSoftPlantNode(card)) return;
  const { vdId: id } = card;
  keepDraft(card, ({ changed, save, leave }) => {
    let base = plantingOf(card);
    let config = clonePlain(base);
    // Adds connected products before `held` is copied, so that an offer alone does not look like
    // an edit.
    syncSoftPlantProductSlots(card, config);
    /** What the node has, or is offered by what is connected. */
    let held = clonePlain(config);
    let active = config.items[0]?.id ?? '';
    let hint = '';
    let space: ShownSpace = { words: '正在载入图片…' };
    let shownId = '';
    let picking = '';

    const live = () => {
      const now = nodeById(id);
      // Falls back to the card the editor was opened with when the node is gone, so readers need
      // not deal with none.
      return isSoftPlantNode(now) ? now : card;
    };
    const editor: PlantingEditor = {
      get card() {
        return live();
      },
      get config() {
        return config;
      },
      get active() {
        return active;
      },
      change(write, words = '') {
        write(config);
        // When the active product was removed, the last one takes over; an empty list gives an
        // empty id.
        if (!config.items.some((item) => item.id === active)) active = config.items.at(-1)?.id ?? '';
        hint = words;
        update();
        changed();
      },
      choose(wanted, words = '') {
        active = wanted;
        hint = words;
        update();
      },
      pick(wanted, at) {
        // Both are set before `update`, so that the choice is drawn for the right product when it
        // opens.
        picking = wanted;
        active = wanted;
        update();
        picker.show(at);
      },
    };
    // Gets a function and not the value, as `picking` changes after this.
    const picker = productPicker(editor, () => picking);
    const dialog = openDialog({ content: content() });
    dialog.element.id = 'softplant-mask';
    dialog.element.append(picker.element);
    const unfollow = followNodeWork(({ nodeId }) => nodeId === id && takeProgress());
    const endEdits = followEdits(id, () => {
      write();
      changed();
    });
    void showSpace();

    function update(): void {
      dialog.update(content());
      picker.update();
    }

    /** What a run has done meanwhile is seen at once. */
    function takeProgress(): void {
      const now = plantingOf(live());
      // Both copies are compared with the old `base`, so `base` may change only after them.
      // Otherwise nothing would seem to have happened since.
      config = withRunsSince(config, base, now);
      held = keepingPlacements(held, base, now);
      base = now;
      update();
      void showSpace();
    }

    async function showSpace(): Promise<void> {
      const node = softPlantShownNode(live());
      if (node && node.vdId === shownId) return;
      // Set before the wait, so that further calls for the same node return early.
      shownId = node?.vdId ?? '';
      const picture = node && (await mediaOutputDataURL(node, 1600).catch(() => ''));
      // Another node has become the shown one meanwhile, so this late picture is dropped.
      if (shownId !== (node?.vdId ?? '')) return;
      if (picture) space = { picture, label: labelOf(node) || '空间图已就绪' };
      else if (node) space = { words: '空间图读取失败，请确认它是本项目的图片' };
      else space = { words: '先把空间图连接到软装植入节点的左侧第一个输入口', label: '未接空间图' };
      update();
    }

    /** Writes what is edited onto the node, as one undo step. What runs have done since then stays, whatever is undone. */
    function write(): void {
      const before = plantingOf(live());
      // Starts from the edits and brings in what runs have placed on the card since `base`.
      const after = clonePlain(keepingPlacements(config, base, before));
      // Undo and redo pass the state they start from as `since`, so that placements made after it
      // are kept when the other state is put back.
      const put = (wanted: SoftPlantConfig, since: SoftPlantConfig) =>
        changePlanting(id, (now) => clonePlain(keepingPlacements(wanted, since, now)));
      put(after, before);
      // Nothing changed means no undo step, or the user would have to undo something that cannot
      // be seen.
      if (JSON.stringify(after) !== JSON.stringify(before)) {
        pushUndoCommand({ undo: () => put(before, after), redo: () => put(after, before) });
      }
      // From here on, later progress is measured against what was just written, and the copies
      // keep edits off the card's own data.
      base = after;
      config = clonePlain(after);
      held = clonePlain(after);
    }

    async function run(): Promise<void> {
      const card = live();
      // A press that comes right after the work has turned is ignored, or a double press could
      // start what it just ended.
      if (hadJustTurned(card, performance.now())) return;
      // While work is going on, the same button ends it.
      if (workOn(card)) {
        cancelNodeWork(id);
        update();
        return;
      }
      // The run reads the card and not the editor, so the edits have to be there first.
      write();
      afterMutation();
      // After a crash, nobody is asked about what the node has.
      changed();
      const { ending, message, failed } = await runSoftPlant(live());
      if (failed && ending === 'made') say(`完成，${failed} 件失败`, true);
      // What has failed says so in its row.
      hint = failed || ending === 'made' ? '' : message;
      // The dialog may have been closed during the run; then there is nothing to draw.
      if (dialog.element.isConnected) takeProgress();
    }

    function content() {
      return editorView(editor, { hint, space, acts: { leave, save, addProduct, sync, run: () => guarded(run) } });
    }

    function addProduct(): void {
      const item = softPlantItemDefaults();
      editor.change(({ items }) => items.push(item));
      // The row can be found because `change` has already drawn it.
      const button = dialog.element.querySelector<HTMLElement>(`[data-item="${item.id}"] .sp-pick-button`);
      if (button) editor.pick(item.id, button);
    }

    function sync(): void {
      let added = 0;
      // The callback has run by the time `change` returns, so `added` holds the final count below.
      editor.change((edited) => {
        // Asked for, those come back, too, that were taken off the list.
        edited.dropped = [];
        added = syncSoftPlantProductSlots(live(), edited);
      });
      say(added ? `已同步 ${added} 张连线商品` : '没有新的连线商品可同步');
    }

    return {
      content: () => config,
      held: () => held,
      resume(content) {
        // The draft is its own starting point here: what the card has beyond it comes from runs
        // and is added.
        const earlier = storedSoftPlant(content);
        // Runs may have got further since then.
        config = clonePlain(withRunsSince(earlier, earlier, base));
        active = config.items[0]?.id ?? '';
        update();
      },
      save() {
        write();
        afterMutation('软装植入已保存');
      },
      close() {
        // Stops listening before the dialog goes, so that no progress is drawn into a closed one.
        unfollow();
        endEdits();
        dialog.close();
      },
    };
  });
}
