import './planting-editor.css';
import { html, nothing } from 'lit-html';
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
import { icon } from '../../../shell/icons';
import { keepingPlacements, type SoftPlantConfig, softPlantItemDefaults, storedSoftPlant } from '../planting';
import { runSoftPlant } from '../run-planting';
import {
  changePlanting,
  isSoftPlantNode,
  labelOf,
  plantingOf,
  type SoftPlantNode,
  softPlantPendingItems,
  softPlantReadyItems,
  softPlantShownNode,
  softPlantSources,
  syncSoftPlantProductSlots,
} from '../soft-plant-node';
import { linkedStrip } from './linked-strip';
import { productPicker } from './product-picker';
import { productRow } from './product-row';
import { settingsRow } from './settings-row';
import { type ShownSpace, spaceStage } from './space-stage';

/** What is seen of an editor, beside what it edits. */
export interface PlantingEditor {
  readonly card: SoftPlantNode;
  readonly config: SoftPlantConfig;
  /** The id of the product that boxes are drawn for; empty without any. */
  readonly active: string;
  /** Changes what is edited, and shows it, with a word on it where there is one. */
  change(write: (config: SoftPlantConfig) => void, hint?: string): void;
  choose(id: string, hint?: string): void;
  /** Opens the list of pictures for a product, at a button. */
  pick(id: string, at: HTMLElement): void;
}

/** Lets the user say which products stand where in a space, and have them placed. */
export function openSoftPlantEditor(card: CanvasNode): void {
  if (!isSoftPlantNode(card)) return;
  const { vdId: id } = card;
  keepDraft(card, ({ changed, save, leave }) => {
    let base = plantingOf(card);
    let config = clonePlain(base);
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
        picking = wanted;
        active = wanted;
        update();
        picker.show(at);
      },
    };
    const picker = productPicker(editor, () => picking);
    const dialog = openDialog({ content: content() });
    dialog.element.id = 'softplant-mask';
    dialog.element.append(picker.element);
    const unfollow = followNodeWork(({ nodeId }) => nodeId === id && takeProgress());
    void showSpace();

    function update(): void {
      dialog.update(content());
      picker.update();
    }

    /** What a run has done meanwhile is seen at once. */
    function takeProgress(): void {
      const now = plantingOf(live());
      config = keepingPlacements(config, base, now);
      held = keepingPlacements(held, base, now);
      base = now;
      update();
      void showSpace();
    }

    async function showSpace(): Promise<void> {
      const node = softPlantShownNode(live());
      if (node && node.vdId === shownId) return;
      shownId = node?.vdId ?? '';
      const picture = node && (await mediaOutputDataURL(node, 1600).catch(() => ''));
      if (shownId !== (node?.vdId ?? '')) return;
      if (picture) space = { picture, label: labelOf(node) || '空间图已就绪' };
      else if (node) space = { words: '空间图读取失败，请确认它是本项目的图片' };
      else space = { words: '先把空间图连接到软装植入节点的左侧第一个输入口', label: '未接空间图' };
      update();
    }

    /** Writes what is edited onto the node, as one undo step. What runs have done since then stays, whatever is undone. */
    function write(): void {
      const before = plantingOf(live());
      const after = clonePlain(keepingPlacements(config, base, before));
      const put = (wanted: SoftPlantConfig, since: SoftPlantConfig) =>
        changePlanting(id, (now) => clonePlain(keepingPlacements(wanted, since, now)));
      put(after, before);
      if (JSON.stringify(after) !== JSON.stringify(before)) {
        pushUndoCommand({ undo: () => put(before, after), redo: () => put(after, before) });
      }
      base = after;
      config = clonePlain(after);
      held = clonePlain(after);
    }

    async function run(): Promise<void> {
      const card = live();
      if (hadJustTurned(card, performance.now())) return;
      if (workOn(card)) {
        cancelNodeWork(id);
        editor.choose(active, '当前这件完成后停止');
        return;
      }
      write();
      afterMutation();
      const { ending, message, failed } = await runSoftPlant(live());
      if (failed && ending === 'made') say(`完成，${failed} 件失败`, true);
      // What has failed says so in its row.
      hint = failed || ending === 'made' ? '' : message;
      if (dialog.element.isConnected) takeProgress();
    }

    function content() {
      const { items } = config;
      const pending = softPlantPendingItems(config).length;
      const work = workOn(live());
      const linked = softPlantSources(live(), 'product');
      return html`
        <header>
          <h2>软装植入</h2>
          <button id="sp-close" class="icon-button dialog-close" type="button" title="关闭" aria-label="关闭" @click=${leave}>
            ${icon('close', 16)}
          </button>
        </header>
        <p>
          指定商品，按件落进空间。每件单独生成一次，前一件的结果会作为下一件的底图；有落位框时只改框内，没有框时整张重绘。
        </p>
        ${settingsRow(editor)}
        <div class="sp-columns">
          ${spaceStage(editor, space)}
          <section>
            <div class="sp-head">
              <button id="sp-add" class="button" type="button" @click=${addProduct}>＋ 添加商品</button>
              <button id="sp-sync" class="button" type="button" @click=${sync}>同步连线商品</button>
              <span class="sp-told" id="sp-hint" role="status">${work?.words ?? (hint || usualHint(config))}</span>
            </div>
            <div id="sp-rows">
              ${
                items.length
                  ? items.map((item, place) => productRow(editor, item, place))
                  : html`
                      <p class="sp-none">
                        还没有要植入的商品。<br />点「添加商品」选一张商品图，或把商品图连到节点左侧第二个输入口。
                      </p>
                    `
              }
            </div>
            ${linkedStrip(editor, linked)}
          </section>
        </div>
        <footer>
          <span id="sp-summary">${summary(config)}</span>
          <button id="sp-save" class="button" type="button" @click=${save}>保存</button>
          <button
            id="sp-run"
            class="button ${work ? '' : 'primary'}"
            type="button"
            ?disabled=${!work && !pending}
            @click=${() => guarded(run)}
          >${work ? (work.signal.aborted ? '正在停止…' : '停止') : `生成未植入项${pending ? `（${pending} 张）` : ''}`}</button>
        </footer>
      `;
    }

    function addProduct(): void {
      const item = softPlantItemDefaults();
      editor.change(({ items }) => items.push(item));
      const button = dialog.element.querySelector<HTMLElement>(`[data-item="${item.id}"] .sp-pick-button`);
      if (button) editor.pick(item.id, button);
    }

    function sync(): void {
      let added = 0;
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
        config = storedSoftPlant(content);
        active = config.items[0]?.id ?? '';
        update();
      },
      save() {
        write();
        afterMutation('软装植入已保存');
      },
      close() {
        unfollow();
        dialog.close();
      },
    };
  });
}

function countsOf(config: SoftPlantConfig) {
  const { items } = config;
  return {
    all: items.length,
    done: items.filter(({ status }) => status === 'done').length,
    missing: items.length - softPlantReadyItems(config).length,
    pending: softPlantPendingItems(config).length,
  };
}

function usualHint(config: SoftPlantConfig): string {
  const { pending, missing } = countsOf(config);
  if (pending) return `本次将消耗 ${pending} 张`;
  return missing ? `给 ${missing} 件选好商品图才能生成` : '';
}

function summary(config: SoftPlantConfig) {
  const { all, done, missing, pending } = countsOf(config);
  return html`
    共 <b>${all}</b> 件 · 已植入 ${done}
    ${missing ? html` · 缺商品图 <b class="sp-missing">${missing}</b> 件` : nothing}
    ${pending ? html` · 待生成 <b class="sp-pending">${pending}</b> 张` : missing ? nothing : ' · 无待生成项'}
  `;
}
