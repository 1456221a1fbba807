/*
 * Builds one row of the picture list: a main button that selects, drags and renames, and a second
 * one that downloads. The row keeps no state of its own. It reads the node, the description its
 * kind gives and the place in the selection at each call, so a change shows only when the caller
 * renders again.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { selectedPictures } from '../../canvas/editing/selection/selected-media';
import { isComparableNode, select, toggleNodeSelection } from '../../canvas/editing/selection/selection';
import { carryPictures } from '../../canvas/editing/taking/carried-pictures';
import { downloadImageByNode } from '../../canvas/kinds/image/file-actions';
import { isImageNode } from '../../canvas/kinds/image/image-node';
import { renameNode } from '../../canvas/kinds/image/rename';
import { nodeKind } from '../../canvas/stage/node-kinds';
import type { NodeEntry } from '../../canvas/stage/node-list';
import { isRoomReference } from '../../canvas/stage/node-references';
import { focusNode } from '../../canvas/stage/view/fitting';
import { icon, svg } from '../../shell/icons';
import { holdsCtrl } from '../../shell/keys/pressed';
import { joined } from '../../shell/texts';
import { whileBusy } from '../../shell/user-action';
import { isFavorite } from './listed-nodes';
import { listThumbFor } from './thumbnails';

/**
 * Made once, so that lit-html sees the same string at each render and leaves the icon's elements
 * alone.
 */
const DOWNLOAD_ICON_SVG = svg('import', 15);

/** One row. `selectedAt` is the node's place in the selection, below 0 when it is not selected. */
export function nodeListItem(entry: NodeEntry, selectedAt: number, selectedCount: number): TemplateResult {
  const { sceneNode: node } = entry;
  // A kind without a description for the list gives empty texts instead of failing.
  const { title = '', detail = '', fileName = '' } = nodeKind(entry.type)?.pictures?.listed?.(node) ?? {};
  const isSelected = selectedAt >= 0;
  // Serves clicks and Ctrl+Enter alike. With Ctrl only the selection changes and the view stays
  // where it is; otherwise the view moves to the node as well.
  const press = (event: MouseEvent | KeyboardEvent) => {
    // As on the canvas.
    if (holdsCtrl(event)) {
      toggleNodeSelection(node);
      return;
    }
    select(node);
    focusNode(entry);
  };
  // Dragging a selected row carries the whole selection, any other row just its own node. The
  // number appears only when several are selected: place 0 of 2 shows 1, while a single selected
  // row shows none. Enter without Ctrl is left to the button, which turns it into a click.
  return html`
    <li class=${isSelected ? 'selected' : ''}>
      <button
        class="list-node"
        type="button"
        aria-current=${isSelected}
        draggable=${isComparableNode(node)}
        @dragstart=${(event: DragEvent) => carryPictures(event, isSelected ? selectedPictures() : [node])}
        @click=${press}
        @keydown=${(event: KeyboardEvent) => event.key === 'Enter' && !event.repeat && holdsCtrl(event) && press(event)}
        @dblclick=${(event: MouseEvent) => isImageNode(node) && !holdsCtrl(event) && renameNode(node)}
      >
        ${thumb(entry)}
        <span class="title">
          ${isSelected && selectedCount > 1 ? html`<i>${selectedAt + 1}</i>` : nothing}
          <b>${title}</b>
          ${isFavorite(entry) ? html`<em>收藏</em>` : nothing} ${node.vdStar ? html`<em>★</em>` : nothing}
        </span>
        <small>${joined(detail, node.vdRoom, isRoomReference(node) && '空间参考')}</small>
      </button>
      <button
        class="icon-button"
        type="button"
        title="下载图片"
        aria-label=${`下载图片：${title}`}
        .innerHTML=${DOWNLOAD_ICON_SVG}
        @click=${whileBusy(() => downloadImageByNode(node, fileName))}
      ></button>
    </li>
  `;
}

/**
 * Only looks into the cache. Undefined means still to be made and shows the loading box; an empty
 * string means that making it failed, so the two must not be treated alike.
 */
function thumb(entry: NodeEntry): TemplateResult {
  const picture = listThumbFor(entry);
  if (picture) return html`<img src=${picture} alt="" />`;
  return picture === ''
    ? html`<span class="thumb thumb-missing" title="缩略图不可用">${icon('image', 18)}</span>`
    : html`<span class="thumb thumb-loading"></span>`;
}
