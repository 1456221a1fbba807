/*
 * Draws the planting editor from a `PlantingEditing`: a body with the space, the hint and the
 * product rows, and a footer with the totals and the run button. No state is kept here. The
 * numbers are counted from `config` at each drawing, so that hint, summary and button agree.
 * Clicks go back through the functions of `editing`, or through `pick` and `save` from the caller.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { workOn } from '../../../canvas/stage/node-work/node-work';
import { guarded } from '../../../shell/guarded';
import { repeat } from '../../../shell/repeat';
import type { SoftPlantConfig } from '../planting';
import { softPlantPendingItems, softPlantReadyItems, softPlantSources } from '../soft-plant-node';
import { linkedStrip } from './linked-strip';
import type { PlantingEditing } from './planting-editing';
import { type PickPicture, productRow } from './product-row';
import { spaceStage } from './space-stage';

/** The space on the left, its products on the right. */
export function editorBody(editing: PlantingEditing, pick: PickPicture): TemplateResult {
  const { card, config, hint, add, sync } = editing;
  const begin = ({ currentTarget }: Event) => {
    const part = currentTarget instanceof Element ? currentTarget.closest('section') : null;
    // The new row must be on the page as soon as `add` returns, since its button is looked up at
    // once. If it is not found, the product is added, but no picture is asked for.
    const id = add();
    const button = part?.querySelector<HTMLElement>(`[data-item="${id}"] .sp-pick-button`);
    if (button) pick(id, button);
  };
  // The words of work that is going on win even when empty, because of `??`; an empty `hint` gives
  // way to the usual one.
  return html`
    ${spaceStage(editing)}
    <section>
      <div class="sp-head">
        <button id="sp-add" class="button" type="button" @click=${begin}>＋ 添加商品</button>
        <button id="sp-sync" class="button" type="button" @click=${sync}>同步连线商品</button>
        <span id="sp-hint" class="sp-told" role="status">${workOn(card)?.words ?? (hint || usualHint(config))}</span>
      </div>
      <div id="sp-rows">${products(editing, pick)}</div>
      ${linkedStrip(editing, softPlantSources(card, 'product'))}
    </section>
  `;
}

export function editorFooter({ card, config, run }: PlantingEditing, save: () => void): TemplateResult {
  // During work the button can be pressed until the work is aborted. A click calls `run` either
  // way, so `run` has to tell starting from stopping.
  const work = workOn(card);
  return html`
    <span id="sp-summary">${summary(config)}</span>
    <button id="sp-save" class="button" type="button" @click=${save}>保存</button>
    <button
      id="sp-run"
      class="button ${work ? '' : 'primary'}"
      type="button"
      ?disabled=${work ? work.signal.aborted : !countsOf(config).pending}
      @click=${() => guarded(run)}
    >${work ? '停止' : runWords(config)}</button>
  `;
}

function products(editing: PlantingEditing, pick: PickPicture): unknown {
  const { items } = editing.config;
  if (items.length) {
    // Keyed by id and not by place, so that a row stays with its product when one before it goes.
    return repeat(
      items,
      ({ id }) => id,
      (item, place) => productRow(editing, item, place, pick),
    );
  }
  return html`
    <p class="sp-none">
      还没有要植入的商品。<br />点「添加商品」选一张商品图，或把商品图连到节点左侧第二个输入口。
    </p>
  `;
}

function runWords(config: SoftPlantConfig): string {
  const { pending } = countsOf(config);
  return `生成未植入项${pending ? `（${pending} 张）` : ''}`;
}

/**
 * `missing` is whatever is not ready: with five products and four ready ones, it is 1.
 */
function countsOf(config: SoftPlantConfig) {
  const { items } = config;
  return {
    all: items.length,
    done: items.filter(({ status }) => status === 'done').length,
    missing: items.length - softPlantReadyItems(config).length,
    pending: softPlantPendingItems(config).length,
  };
}

/**
 * What a run will use up comes first: with two pending and one missing, only the two are told
 * here, and the summary names the other.
 */
function usualHint(config: SoftPlantConfig): string {
  const { pending, missing } = countsOf(config);
  if (pending) return `本次将消耗 ${pending} 张`;
  return missing ? `给 ${missing} 件选好商品图才能生成` : '';
}

/**
 * 无待生成项 stands only where nothing is pending and nothing is missing.
 */
function summary(config: SoftPlantConfig): TemplateResult {
  const { all, done, missing, pending } = countsOf(config);
  return html`
    共 <b>${all}</b> 件 · 已植入 ${done}
    ${missing ? html` · 缺商品图 <b class="sp-missing">${missing}</b> 件` : nothing}
    ${pending ? html` · 待生成 <b class="sp-pending">${pending}</b> 张` : missing ? nothing : ' · 无待生成项'}
  `;
}
