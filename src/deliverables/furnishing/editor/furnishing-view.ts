/*
 * Turns the state of an open furnishing list into the editor's toolbar, body and footer, as
 * lit-html templates that hold no state themselves. Edits go to the methods of `Editing`, which
 * replace the list and have everything drawn again, so the next templates read the new values.
 * Nothing is read back from the page, apart from the text of a field in its own event.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { guard } from 'lit-html/directives/guard.js';
import { SET_UP_VISION } from '../../../providers/vision';
import { guarded } from '../../../shell/guarded';
import { repeat } from '../../../shell/repeat';
import { exportSoftList } from '../exporting';
import { SOFT_STATUSES, type SoftItem, softStatusCounts } from '../items';
import { visionModelList } from '../vision-choices';
import type { Editing } from './furnishing-editing';
import { itemRow } from './item-rows';
import type { Renderings } from './renderings';

const ABOUT_MODELS =
  '视觉识图负责提取名称、类别、材质、颜色和画面位置；真实价格、品牌与链接通过同款匹配确认，不凭效果图猜测。';

export function editorTools(editing: Editing): TemplateResult {
  // The methods are taken off the object here and called on their own, so they have to work
  // without `this`.
  const { list, target, sources, isExtracting, change, extract } = editing;
  const write = (field: 'title' | 'room') => (event: Event) => {
    if (event.target instanceof HTMLInputElement) change({ [field]: event.target.value });
  };
  return html`
    <input class="field" aria-label="清单标题" placeholder="清单标题" .value=${list.title} @input=${write('title')} />
    <input class="field" aria-label="空间" placeholder="空间，如客厅" .value=${list.room} @input=${write('room')} />
    <span class="editor-gap"></span>
    ${visionModelList({
      name: '识别模型',
      tip: target ? ABOUT_MODELS : `请先在设置 → 引擎${SET_UP_VISION}`,
      target,
      change,
    })}
    <button class="button" type="button" @click=${() => guarded(extract)}>
      ${isExtracting ? '取消识图' : `识图提取${sources.length ? ` (${sources.length} 张)` : ''}`}
    </button>
  `;
}

export function editorBody(editing: Editing, renderings: Renderings): TemplateResult {
  const { list, told, hasDeleted, isExtracting, isSearched, add, putBack } = editing;
  const begin = ({ currentTarget }: Event) => {
    const rows = currentTarget instanceof Element && currentTarget.closest('.soft-list');
    add();
    // `add` has drawn by the time it returns, so the new row is already the last article. Its
    // first `.field` is the one for the name.
    if (rows) rows.querySelector<HTMLElement>('article:last-of-type .field')?.focus();
  };
  // `guard` builds a row again only when one of its four values differs from the last draw, so
  // typing in one row leaves the others alone. Whatever else a row comes to show has to go into
  // that array, or the row stays as it was.
  return html`
    <section class="soft-places" aria-label="画面定位">
      ${renderings.view(list.items)}
      ${summary(list.items)}
    </section>
    <section class="soft-list">
      <header>
        <p role="status" class=${told.tone}>${told.words}</p>
        ${hasDeleted ? html`<button class="button quiet" type="button" @click=${putBack}>撤销删除</button>` : nothing}
        <button class="button" type="button" @click=${begin}>＋ 添加软装</button>
      </header>
      <div class="soft-rows">
        ${list.items.length || isExtracting ? nothing : html`<p>还没有软装，点“添加软装”开始录入。</p>`}
        ${repeat(
          list.items,
          ({ id }) => id,
          (item, place) =>
            guard([item, place, renderings.numberOf(item.sourceNodeId), isSearched(item)], () =>
              itemRow({ item, place, editing, renderings }),
            ),
        )}
      </div>
    </section>
  `;
}

/**
 * Both exports take the list as it is being edited, including what has not been saved yet.
 */
export function editorFooter({ list }: Editing, save: () => void): TemplateResult {
  return html`
    <span>共 ${list.items.length} 项 · 编号定位 · 仅显示单价</span>
    <span class="editor-gap"></span>
    <button class="button" type="button" @click=${() => exportSoftList(list, 'csv')}>导出 CSV</button>
    <button class="button" type="button" @click=${() => exportSoftList(list, 'json')}>导出 JSON</button>
    <button class="button primary" type="button" @click=${save}>保存</button>
  `;
}

/** How far the list is: what has been matched has been found, too. */
function summary(items: readonly SoftItem[]): TemplateResult {
  const { detected, matched, confirmed, manual } = softStatusCounts(items);
  // A piece that has got further counts in the earlier stages as well: with 2 detected, 3 matched
  // and 1 confirmed, the figures read 6, 4 and 1. The manual ones are counted apart.
  const counts = [
    [SOFT_STATUSES.detected, detected + matched + confirmed],
    [SOFT_STATUSES.matched, matched + confirmed],
    [SOFT_STATUSES.confirmed, confirmed],
    [SOFT_STATUSES.manual, manual],
  ] as const;
  return html`
    <dl>
      ${counts.map(
        ([{ label, color }, count]) =>
          html`<div .style=${`--status: ${color}`}><dt>${label}</dt><dd>${count}</dd></div>`,
      )}
    </dl>
  `;
}
