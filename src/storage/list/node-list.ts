/*
 * Shows the open project's pictures as a list that can be searched, filtered and scrolled, with
 * rows made only around those in view. Changes go through `renderNodeList`, which waits and then
 * lets `renderNodeListNow` filter the nodes into `rows` and draw the count. `renderVirtualWindow`
 * draws from `rows`; it also runs alone on scrolling and after each small picture. `showNodeList`
 * has to come first, because it creates the search field and the scroll box that the others look
 * up.
 */
import './node-list.css';
import { html, nothing, render, type TemplateResult } from 'lit-html';
import type { NodeEntry } from '../../canvas/stage/node-list';
import { selection } from '../../canvas/stage/selection';
import { part } from '../../shell/page-elements';
import { repeat } from '../../shell/repeat';
import { whileBusy } from '../../shell/user-action';
import { isFavorite, listedNodes, nodeSearchText } from './listed-nodes';
import { nodeListItem } from './node-list-item';
import { exportProjectImagesToFolder, openImageFolder } from './project-folder';
import { hydrateNodeListThumbs, retryMissingThumbs, thumbCacheReset } from './thumbnails';
import { LIST_ROW_H, LIST_VIRTUAL_THRESHOLD, rowsToMake } from './virtual-list';

type Filter = 'all' | 'favorite';

const FILTERS: [Filter, string][] = [
  ['all', '全部图片'],
  ['favorite', '收藏'],
];

/**
 * In milliseconds. Each new change starts the wait again, so the list is drawn once the changes
 * pause for this long.
 */
const RENDER_DELAY = 120;

let listView: HTMLElement;
let projectAssetFilter: Filter = 'all';
/**
 * What the last filtering left. Scrolling and arriving pictures draw from it without searching
 * again.
 */
let rows: NodeEntry[] = [];
let timer: ReturnType<typeof setTimeout> | undefined;
/** Nobody sees the list while its drawer is closed, and the canvas changes all the time. */
let isListSeen = false;

/** Puts the list of the open project's pictures into a part of the page. */
export function showNodeList(place: HTMLElement): void {
  listView = place;
  // Drawn even before the list is seen, so that the search field and the scroll box can be found
  // from now on.
  render(controls(), listView);
  const seen = new IntersectionObserver(
    ([entry]) => {
      // Opening the drawer draws at once and so catches up with the changes that were passed over
      // while it was closed.
      isListSeen = entry?.isIntersecting ?? false;
      renderNodeListNow();
    },
    // At its edge, an element of which nothing is seen counts as seen.
    { threshold: 0.01 },
  );
  seen.observe(listView);
}

/** Brings the list up to date soon; bursts of changes end in one step. */
export function renderNodeList(): void {
  clearTimeout(timer);
  timer = setTimeout(renderNodeListNow, RENDER_DELAY);
}

function renderNodeListNow(): void {
  // The observer calls this directly, and a run still waiting would only repeat the work.
  clearTimeout(timer);
  if (!isListSeen) return;
  const query = searchField().value.trim().toLowerCase();
  // The filter comes before the search, so the total in the heading counts favourites only while
  // that filter is on.
  const all = listedNodes().filter((entry) => projectAssetFilter === 'all' || isFavorite(entry));
  // The query is matched as one piece: several words are found only in the order and spacing that
  // the search text has.
  rows = query ? all.filter((entry) => nodeSearchText(entry).includes(query)) : all;
  // With a query the count reads like 112/1000; without one it is the plain number, and blank
  // instead of 0.
  render(controls(query ? `${rows.length}/${all.length}` : String(rows.length || '')), listView);
  // Belongs here and not in `renderVirtualWindow`: that also runs after a failed picture, and
  // would ask for the same one again without end.
  retryMissingThumbs();
  renderVirtualWindow();
}

/** Lets go of all that belongs to a project that has left the canvas. */
export function cleanupVirtualNodeList(): void {
  rows = [];
  // Removes the rows immediately, since the delayed drawing does nothing while the drawer is
  // closed.
  render(nothing, scrollBox());
  thumbCacheReset();
  // Setting the value by code fires no input event, hence the call below. The chosen filter is
  // kept.
  searchField().value = '';
  renderNodeList();
}

export function searchField(): HTMLInputElement {
  return part('list-search', HTMLInputElement);
}

function scrollBox(): HTMLElement {
  return part('node-list', HTMLElement);
}

function followScroll(): void {
  if (rows.length > LIST_VIRTUAL_THRESHOLD) renderVirtualWindow();
}

/** Makes the rows that can be seen. */
function renderVirtualWindow(): void {
  const box = scrollBox();
  if (rows.length === 0) {
    render(html`<p class="list-hint">${emptyHint()}</p>`, box);
    return;
  }
  const { first, end } = rowsToMake(box, rows.length);
  const made = rows.slice(first, end);
  // Gives each row its place in the selection without a search through the selection per row; -1
  // stands for not selected.
  const selected = new Map(selection().map((node, index) => [node, index]));
  const row = (entry: NodeEntry) => nodeListItem(entry, selected.get(entry.sceneNode) ?? -1, selected.size);
  // The height is that of all rows, so the scroll bar fits the whole list, and the padding takes
  // the place of the rows before `first`. With `first` at 10, ten row heights are left free above
  // the first row made.
  render(
    html`<ul .style=${`height: ${rows.length * LIST_ROW_H}px; padding-top: ${first * LIST_ROW_H}px`}>
      ${repeat(made, ({ id }) => id, row)}
    </ul>`,
    box,
  );
  // Each finished picture draws the window again, which in turn asks for what the rows then in
  // view still lack.
  hydrateNodeListThumbs(made, renderVirtualWindow);
}

function emptyHint(): TemplateResult | string {
  const isSearch = searchField().value.trim() !== '';
  if (projectAssetFilter === 'favorite') {
    return isSearch ? '收藏中没有匹配的图片' : '还没有收藏图片；选中图片后点底部圆形工具中的收藏按钮';
  }
  return isSearch ? '没有匹配的节点，换个关键词试试' : html`把参考图拖进画布，或复制图片后按 <b>Ctrl+V</b> 粘贴`;
}

/**
 * Rendered again and again into the same place: lit-html keeps the input and the scroll box, so
 * the typed text, the scroll position and the separately rendered rows survive.
 */
function controls(count = ''): TemplateResult {
  return html`
    <input
      id="list-search"
      class="field"
      type="text"
      autocomplete="off"
      placeholder="搜索节点 / 空间 / 模型"
      aria-label="搜索节点 / 空间 / 模型"
      @input=${fromTheTop}
      @keydown=${leaveSearch}
    />
    <div id="project-asset-filter" class="segments">
      ${FILTERS.map(
        ([filter, label]) => html`
          <button
            class=${filter === projectAssetFilter ? 'on' : ''}
            type="button"
            data-project-filter=${filter}
            aria-pressed=${filter === projectAssetFilter}
            @click=${() => {
              projectAssetFilter = filter;
              fromTheTop();
            }}
          >
            ${label}
          </button>
        `,
      )}
    </div>
    <h3>${projectAssetFilter === 'favorite' ? '收藏图片' : '画布图片'} <span class="count">${count}</span></h3>
    <div id="node-list" @scroll=${followScroll} @keydown=${walkRows}></div>
    <footer id="project-folder-actions">
      <button class="button quiet" type="button" data-project-action="open-folder" @click=${openImageFolder}>
        打开文件夹
      </button>
      <button
        class="button quiet"
        type="button"
        data-project-action="export-images"
        @click=${whileBusy(exportProjectImagesToFolder)}
      >
        导出图片
      </button>
    </footer>
  `;
}

/** The rows will be others, and the first of them count. */
function fromTheTop(): void {
  scrollBox().scrollTop = 0;
  renderNodeList();
}

/** Up and down lead from row to row. The canvas would align its nodes with these keys. */
export function walkRows(event: KeyboardEvent): void {
  const { key, target } = event;
  if ((key !== 'ArrowUp' && key !== 'ArrowDown') || !(target instanceof Element)) return;
  // Also at either end of the list, where the focus stays, so that the key does not scroll the box
  // instead.
  event.preventDefault();
  const row = target.closest('li');
  const next = key === 'ArrowUp' ? row?.previousElementSibling : row?.nextElementSibling;
  // The first button of a row is the one that selects; the download button is passed over.
  next?.querySelector('button')?.focus();
}

function leaveSearch(event: KeyboardEvent): void {
  // While an input method is composing, Escape belongs to it and must not clear the search.
  if (event.key !== 'Escape' || event.isComposing) return;
  searchField().value = '';
  searchField().blur();
  fromTheTop();
}
