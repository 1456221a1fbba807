/*
 * Draws one product as a row of controls and turns what the user does there into edits. Fields
 * write through `set`, which finds the product by its id at that moment, so a row holds no state
 * of its own. Using any part of a row makes its product the active one, which is the one that a
 * box drawn on the space is for.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { until } from 'lit-html/directives/until.js';
import { choice } from '../../../canvas/editing/controls/choice';
import { placeNumber } from '../../../shell/texts';
import { pressNumber, selectNumber } from '../../select-number';
import { MOST_OF_ONE, quantity, SOFT_PLANT_CATEGORIES, type SoftPlantItem } from '../planting';
import { softPlantItemStatus, softPlantSourceRecord } from '../soft-plant-node';
import type { PlantingEditing } from './planting-editing';
import { softPlantFileThumb, softPlantNodeThumb } from './thumbnails';

/** Lets the user choose the picture of a product, in a list at a button. */
export type PickPicture = (id: string, at: HTMLElement) => void;

/**
 * A product can also be 家具, when its label names no category; that is not among these options, so
 * the user can leave it but not choose it.
 */
const CATEGORIES = SOFT_PLANT_CATEGORIES.map((value) => ({ value, label: value }));

/** One product, with all that is said of it. */
export function productRow(
  editing: PlantingEditing,
  item: SoftPlantItem,
  place: number,
  pickPicture: PickPicture,
): TemplateResult {
  const { id, box, error } = item;
  const { key, label } = softPlantItemStatus(item);
  // If the product has gone since the row was drawn, the fields land on a throwaway object and
  // nothing changes.
  const set = (fields: Partial<SoftPlantItem>) =>
    editing.change(({ items }) => Object.assign(items.find((each) => each.id === id) ?? {}, fields));
  // `live` compares with what the input holds now, not with what was last rendered. Text that is
  // already there is not written again while the user types, and a value that was changed
  // elsewhere still replaces it.
  const field = (name: 'name' | 'note', placeholder: string) => html`
    <input
      class="field"
      aria-label=${placeholder}
      placeholder=${placeholder}
      autocomplete="off"
      .value=${live(item[name])}
      @input=${({ currentTarget }: Event) => {
        if (currentTarget instanceof HTMLInputElement) set({ [name]: currentTarget.value });
      }}
    />
  `;
  const pick = ({ currentTarget }: Event) => {
    if (currentTarget instanceof HTMLElement) pickPicture(id, currentTarget);
  };
  // Focus and click both choose the product, as a click on plain text in the row need not move the
  // focus. The check spares the row that is already active.
  const isActive = id === editing.active;
  // The count is taken on `change`, so that half-typed numbers are left alone: 2.6 becomes 3, an
  // empty field 1 and 40 becomes 9. It is written back into the input by hand, because with 9
  // stored already the rendered value stays the same and lit would leave 40 standing.
  return html`
    <article
      class=${isActive ? 'on' : ''}
      data-item=${id}
      @focusin=${() => isActive || editing.choose(id)}
      @click=${() => isActive || editing.choose(id)}
    >
      <button class="sp-pick-button" type="button" title="选图" aria-label=${`第 ${place + 1} 件选图`} @click=${pick}>
        ${thumbOf(item)}<span>选图</span>
      </button>
      <div class="sp-line">
        <b>${placeNumber(place)}</b>
        ${choice({ name: '品类', options: CATEGORIES, value: item.category, choose: (category) => set({ category }) })}
        ${field('name', '名称，如米白三人沙发')}
        <input
          class="field sp-count"
          type="number"
          aria-label="数量"
          min="1"
          max=${MOST_OF_ONE}
          .value=${`${item.qty}`}
          @pointerdown=${pressNumber}
          @click=${selectNumber}
          @wheel=${leaveField}
          @change=${({ currentTarget }: Event) => {
            if (!(currentTarget instanceof HTMLInputElement)) return;
            const qty = quantity(currentTarget.value);
            currentTarget.value = `${qty}`;
            set({ qty });
          }}
        />
        <span class="sp-status ${key}">${label}</span>
      </div>
      <div class="sp-line">${field('note', '位置与尺度，如客厅主位靠窗、宽约 2.1m')}</div>
      <div class="sp-line">
        <small>${box ? '已框选落位' : '整张重绘'}</small>
        <button class="sp-link" type="button" @click=${() => editing.choose(id, '在左侧空间图上拖出矩形')}>
          ${box ? '重新框选' : '框选落位'}
        </button>
        ${
          box ? html`<button class="sp-link" type="button" @click=${() => set({ box: null })}>清除框</button>` : nothing
        }
        <button class="sp-link sp-drop" type="button" @click=${() => editing.change((edited) => (edited.items = edited.items.filter((each) => each.id !== id)))}>删除</button>
      </div>
      ${error ? html`<p class="sp-error">${error}</p>` : nothing}
    </article>
  `;
}

/** The wheel scrolls the list. In a field that is being written in, it would count up and down. */
function leaveField({ currentTarget }: Event): void {
  // Leaving the field also makes the browser send `change` for a number that was typed but not yet
  // taken.
  if (currentTarget instanceof HTMLElement) currentTarget.blur();
}

function thumbOf({ productThumb, productImage, sourceNodeId }: SoftPlantItem) {
  const shown = (thumb: string) => (thumb ? html`<img src=${thumb} alt="" />` : html`<i>无图</i>`);
  const node = softPlantSourceRecord(sourceNodeId);
  // A stored copy is shown at once. With neither copy, node nor file there is nothing to wait for,
  // and the empty text gives 无图.
  if (productThumb || !(node || productImage)) return shown(productThumb);
  // The node comes before the file, and its thumbnail is made from what it shows now. Failures
  // arrive as an empty text, so the placeholder ends as 无图 instead of staying.
  const thumb = node ? softPlantNodeThumb(node) : softPlantFileThumb(productImage);
  return until(thumb.then(shown), html`<i>${node ? '连线' : '···'}</i>`);
}
