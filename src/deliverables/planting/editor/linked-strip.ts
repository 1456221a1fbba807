/*
 * Shows each connected picture as a tile and turns a press on it into an edit of the list. Whether
 * a tile counts as listed is read from the edited products on each draw, so nothing is remembered
 * here. All changes go through `editing`, which draws again afterwards.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { until } from 'lit-html/directives/until.js';
import type { CanvasNode } from '../../../canvas/stage/canvas-node';
import { itemShownBy, labelOf } from '../soft-plant-node';
import type { PlantingEditing } from './planting-editing';
import { softPlantNodeThumb } from './thumbnails';

/** The pictures that are connected as products; a press puts one on the list. */
export function linkedStrip(editing: PlantingEditing, linked: readonly CanvasNode[]): TemplateResult {
  return html`
    <div class="sp-head">
      <h3>连线商品</h3>
      <span class="sp-told" id="sp-linked-hint">${linked.length ? `已连入 ${linked.length} 张 · 点缩略图加进清单` : nothing}</span>
    </div>
    <div id="sp-linked" class=${linked.length ? '' : 'none'}>
      ${
        linked.length
          ? linked.map((node) => tile(editing, node))
          : html`<p>把商品图连到节点左侧第二个输入口，这里就会出现；<br />也可以点「添加商品」从画布其它图片或本地选</p>`
      }
    </div>
  `;
}

function tile(editing: PlantingEditing, node: CanvasNode): TemplateResult {
  const listed = editing.config.items.find(({ sourceNodeId }) => sourceNodeId === node.vdId);
  const name = labelOf(node) || '未命名图片';
  const press = () => {
    // A listed picture is not added twice; its row becomes the active one.
    if (listed) {
      editing.choose(listed.id, '这件已经在清单里，直接拖框指定落位');
      return;
    }
    const item = itemShownBy(node);
    // Counted before the push: with two products listed, the new one is announced as number 3.
    const hint = `已添加第 ${editing.config.items.length + 1} 件：左侧拖框指定落位，不框则整张重绘`;
    editing.change((edited) => {
      edited.items.push(item);
      edited.dropped = edited.dropped.filter((id) => id !== node.vdId);
    }, hint);
    // Comes after the change, since the product must be on the list before it can be the active
    // one.
    editing.choose(item.id, hint);
  };
  // An empty source leaves the frame without a picture.
  const thumb = softPlantNodeThumb(node).then((src) => (src ? html`<img src=${src} alt="" />` : nothing));
  return html`
    <button
      type="button"
      class=${listed ? 'on' : ''}
      title=${`${name}${listed ? '（已在清单里）' : '（点一下加入清单）'}`}
      @click=${press}
    >
      <span class="sp-frame">${until(thumb, html`<i>载入中</i>`)}${listed ? html`<em>已添加</em>` : nothing}</span>
      <small>${name}</small>
    </button>
  `;
}
