/*
 * Offers a product its picture from the canvas nodes, the furnishing lists or a local file.
 * Opening the list notes the product's id, and a choice finds the product again by that id and
 * writes to it through `editing.change`. Entries of the list write at once through `give`; a file
 * has to be waited for, so `importFile` fills a copy first and brings it back later.
 */
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { until } from 'lit-html/directives/until.js';
import type { CanvasNode } from '../../../canvas/stage/canvas-node';
import { presentNode } from '../../../canvas/stage/merged-nodes';
import { say } from '../../../canvas/stage/say';
import { clamp } from '../../../contract/numbers';
import { failureText } from '../../../contract/plain';
import type { SoftPlantItem } from '../planting';
import { labelOf, softPlantProductCandidates } from '../soft-plant-node';
import type { PlantingEditing } from './planting-editing';
import { furnishingProducts, softPlantImportProductImage, takeFurnishing, takeNode } from './product-choice';
import { softPlantNodeThumb } from './thumbnails';

interface Picker {
  /**
   * The caller has to put this into the document before `open`, because `showPopover` throws on an
   * element that is not connected.
   */
  element: HTMLElement;
  /** For a product, at a button. */
  open(id: string, at: HTMLElement): void;
  update(): void;
}

/**
 * Room that `open` keeps free at the right and bottom edges of the window. The element does not
 * get its size from here, so both have to be changed together.
 */
const SIZE = { width: 302, height: 360 };

/** The list from which a product gets its picture. A press beside it closes it. */
export function productPicker(editing: PlantingEditing): Picker {
  /** The id of the product that it is open for. */
  let picking = '';
  const element = document.createElement('div');
  element.id = 'sp-pick';
  element.className = 'menu';
  element.popover = 'auto';

  /** Writes the choice onto the product, which may have gone meanwhile. */
  const give = (write: (item: SoftPlantItem) => void, hint = '') => {
    const place = editing.config.items.findIndex(({ id }) => id === picking);
    element.hidePopover();
    editing.change(({ items }) => items[place] && write(items[place]), hint && `第 ${place + 1} 件${hint}`);
  };
  const importFile = async () => {
    const item = editing.config.items.find(({ id }) => id === picking);
    element.hidePopover();
    if (!item) return;
    // The product can be edited or deleted while the file is chosen and stored, so the choice is
    // written onto a copy. Cancelling or failing leaves the product as it was.
    const chosen = { ...item };
    try {
      if (!(await softPlantImportProductImage(chosen))) return;
      editing.change(({ items }) => {
        const now = items.find(({ id }) => id === chosen.id);
        // Box, note and count stay as they are now, since they may have been edited during the
        // wait; the other fields come from the copy, with the placement already reset.
        if (now) Object.assign(now, chosen, { box: now.box, note: now.note, qty: now.qty });
      });
    } catch (failure) {
      say(failureText(failure, '选图失败'), true);
    }
  };

  const nodeEntry = (node: CanvasNode, isLinked: boolean) => {
    // A connected node whose product is not on the list is offered like any other picture, without
    // the mark.
    const item = editing.config.items.find(({ sourceNodeId }) => sourceNodeId === node.vdId);
    const thumb = until(softPlantNodeThumb(node).then(picture), html`<i>···</i>`);
    return entry(thumb, labelOf(node) || '未命名图片', isLinked && item ? '已连入' : '点选使用', () => {
      // The list may be older than the canvas, so the node is looked up again at the press.
      const now = presentNode(node.vdId);
      if (now) give((chosen) => takeNode(chosen, now), '已改用连线图');
      else say('这张图已经不在了', true);
    });
  };
  const content = () => {
    const { linked, others } = softPlantProductCandidates(editing.card);
    const products = furnishingProducts();
    return html`
      ${group(
        '节点已连入的商品图',
        linked.map((node) => nodeEntry(node, true)),
      )}
      ${group(
        '软装清单里的商品',
        products.map((product) =>
          entry(picture(product.productThumb), product.name || product.category, '点选使用', () =>
            give((item) => takeFurnishing(item, product)),
          ),
        ),
      )}
      ${group(
        '画布上的其它图片',
        others.map((node) => nodeEntry(node, false)),
      )}
      ${linked.length + others.length + products.length ? nothing : html`<h4>画布上还没有可用的图片</h4>`}
      <button id="sp-pick-file" type="button" @click=${importFile}>从本地文件选…</button>
    `;
  };
  // A closed list is not drawn, which is why `open` has to show the popover before it calls this.
  const update = () => {
    if (element.matches(':popover-open')) render(content(), element);
  };
  return {
    element,
    update,
    open(id, at) {
      picking = id;
      editing.choose(id);
      const { left, bottom } = at.getBoundingClientRect();
      // In a window 1000 wide, a button at 900 gets the list at 698, so that all 302 of its width
      // fit.
      element.style.left = `${clamp(left, 8, innerWidth - SIZE.width)}px`;
      element.style.top = `${clamp(bottom + 6, 8, innerHeight - SIZE.height)}px`;
      element.showPopover();
      update();
    },
  };
}

function group(name: string, entries: readonly TemplateResult[]) {
  return entries.length ? html`<h4>${name}</h4>${entries}` : nothing;
}

/**
 * The tag's wording also decides its look: the class `on` depends on exactly 已连入, which
 * `nodeEntry` passes.
 */
function entry(thumb: unknown, name: string, tag: string, press: () => void): TemplateResult {
  return html`
    <button type="button" @click=${press}>
      <span class="sp-frame">${thumb}</span><span>${name}</span><small class=${tag === '已连入' ? 'on' : ''}>${tag}</small>
    </button>
  `;
}

function picture(src: string) {
  return src ? html`<img src=${src} alt="" />` : nothing;
}
