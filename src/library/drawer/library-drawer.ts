/*
 * Shows the stored entries in the left drawer, with a search, buttons to save, and import and
 * export. Everything visible comes from one function, draw, which renders the module's variables
 * and the store's present state. Changes of scope, entries, selection and visibility lead to it,
 * as do the handlers here after they have changed a variable. The entries are read on the first
 * draw outside the project scope, and long lists grow by some rows in each frame. The start has to
 * run once, after the drawer's body exists.
 */
import './library-drawer.css';
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { hasSelectedMediaForAsset } from '../../canvas/editing/selection/selected-media';
import { followSelection } from '../../canvas/stage/selection';
import type { ListedAsset } from '../../contract/library';
import { asText, failureText } from '../../contract/plain';
import { drawerBody, setCanvasDrawer } from '../../shell/chrome/drawers';
import { letGoAfterMouse } from '../../shell/keys/after-mouse';
import { registerCommand } from '../../shell/keys/commands';
import { part } from '../../shell/page-elements';
import { repeat } from '../../shell/repeat';
import { whileBusy } from '../../shell/user-action';
import { walkRows } from '../../storage/list/node-list';
import { saveSelectedImagesAsset } from '../saving/save-images';
import { saveCurrentAsset } from '../saving/save-recipe';
import { saveCurrentWorkflow } from '../saving/save-workflow';
import { damagedAssets, followAssets, knownAssets, libraryAssets, removeDamagedAssets } from '../store/assets';
import { ASSET_SCOPES, type AssetScope, assetScope, followAssetScope, setAssetScope } from '../store/scope';
import { exportAssets, importAssets } from './asset-files';
import { assetRow } from './row';

/**
 * What an empty list says, by scope. The project scope needs no text, as the list is not drawn
 * there.
 */
const EMPTY = {
  workflow: '还没有节点工作流。选中一组节点后，点下方「保存当前工作流」。',
  common: '还没有参数配方资产。未选中节点时保存，会作为参数资产存到这里。',
};

/** Of an entry's recipe, this is searched beside its name. */
const SEARCHED = ['styleName', 'model', 'size', 'aspect'];

/** So many rows are made in a frame, about as many as are seen: all of a large library would hold the page up. */
const ROWS_AT_ONCE = 14;

/**
 * Made once and kept: each draw renders into the same two elements, so the search field keeps its
 * text and focus.
 */
const [scopes, view] = [document.createElement('div'), document.createElement('section')];
/**
 * Trimmed and in lower case, as it is compared with text in lower case.
 */
let query = '';
/** The entry whose preview is shown large. */
let openId = '';
/**
 * Why the last reading failed. While it is set, draw does not read again; otherwise a failure
 * would draw, read and fail without end.
 */
let trouble = '';
let isSeen = false;
/**
 * The scope of the last draw, kept to notice when another one is shown.
 */
let shownScope: AssetScope = 'project';
/**
 * How many rows may be shown now. With 40 entries it goes from 14 to 28 to 42, and then no further
 * frame is asked for.
 */
let made = ROWS_AT_ONCE;
let nextRows = 0;

/** Puts the library into the left drawer, beside the pictures of the open project. */
export function startLibraryDrawer(): void {
  Object.assign(scopes, { className: 'segments asset-scopes', role: 'group', ariaLabel: '资产范围' });
  Object.assign(view, { id: 'asset-common-view', hidden: true });
  drawerBody('left').prepend(scopes, view);
  for (const element of [scopes, view]) letGoAfterMouse(element);
  followAssetScope(draw);
  followAssets(draw);
  // The selection decides whether pictures can be saved, so the buttons depend on it.
  followSelection(() => isSeen && draw());
  // Nobody sees the list while the drawer is closed, and the canvas changes all the time.
  const seen = new IntersectionObserver(([entry]) => {
    isSeen = entry?.isIntersecting ?? false;
    // Makes up for the changes of the selection that were passed over while the list was out of
    // sight.
    if (isSeen) draw();
  });
  seen.observe(view);
  registerCommand({
    id: 'search-assets',
    label: '搜索资产',
    keys: ['Ctrl+K'],
    // In the project scope the search field is hidden, so the keys are not taken there.
    when: () => assetScope() !== 'project',
    run() {
      setCanvasDrawer('left', true);
      part('studio-asset-search', HTMLInputElement).select();
    },
  });
  draw();
}

/** The library is read when somebody wants to see it. */
function read(): void {
  // Only a failure draws from here. What was read successfully reaches the list through
  // followAssets.
  trouble = '';
  libraryAssets().catch((failure) => {
    trouble = `资产库无法读取：${failureText(failure)}`;
    draw();
  });
}

function draw(): void {
  const scope = assetScope();
  const isLibrary = scope !== 'project';
  drawerBody('left').classList.toggle('shows-library', isLibrary);
  view.hidden = !isLibrary;
  // Drawn before the return below, because the scope buttons are also needed in the project scope
  // to get back to the library.
  render(scopeButtons(scope), scopes);
  // Another scope is another list and begins again with the first 14 rows.
  if (scope !== shownScope) made = ROWS_AT_ONCE;
  shownScope = scope;
  if (!isLibrary) return;
  // An empty library is a known one, since an empty array is truthy, and is not read again.
  if (!knownAssets() && !trouble) read();
  render(libraryView(scope), view);
}

function scopeButtons(shown: AssetScope): TemplateResult[] {
  // A click clears the trouble before it sets the scope, so that the draw which follows may try to
  // read again. Choosing a scope is thus the way to repeat a failed reading.
  return (Object.keys(ASSET_SCOPES) as AssetScope[]).map(
    (scope) => html`
      <button
        class=${scope === shown ? 'on' : ''}
        type="button"
        data-asset-scope=${scope}
        aria-pressed=${scope === shown}
        @click=${() => {
          trouble = '';
          setAssetScope(scope);
        }}
      >
        ${ASSET_SCOPES[scope]}
      </button>
    `,
  );
}

function libraryView(scope: 'common' | 'workflow'): TemplateResult {
  // Workflows are shown in their own scope; recipes and pictures share the common one.
  const all = (knownAssets() ?? []).filter(({ kind }) => (kind === 'workflow') === (scope === 'workflow'));
  const found = query ? all.filter((asset) => textOf(asset).includes(query)) : all;
  // The count is taken after the search, so a search with few results asks for no more rows.
  if (found.length > made) makeMoreRows();
  return html`
    <input
      id="studio-asset-search"
      class="field"
      type="text"
      autocomplete="off"
      placeholder="搜索当前资产"
      aria-label="搜索当前资产"
      @input=${({ currentTarget }: Event) => search((currentTarget as HTMLInputElement).value)}
      @keydown=${leaveSearch}
    />
    ${damagedNote()}
    <div id="studio-assets" @keydown=${walkRows}>
      ${
        found.length > 0
          ? html`<ul>${repeat(found.slice(0, made), ({ id }) => id, row)}</ul>`
          : html`<p class="list-hint">${noneFound(scope)}</p>`
      }
    </div>
    <footer>${saveButtons(scope)} ${exchangeButtons()}</footer>
  `;
}

function makeMoreRows(): void {
  // Several draws within one frame replace the waiting request, so the list still grows by 14 rows
  // and not by 14 for each draw.
  cancelAnimationFrame(nextRows);
  nextRows = requestAnimationFrame(() => {
    made += ROWS_AT_ONCE;
    draw();
  });
}

/** Files may say nothing any more of what they held: the note stands beside all entries. */
function damagedNote(): TemplateResult | typeof nothing {
  const count = damagedAssets();
  if (count === 0) return nothing;
  return html`
    <p class="damaged-assets">
      ${count} 个资产文件已损坏
      <button class="button quiet" type="button" @click=${whileBusy(removeDamagedAssets)}>移除</button>
    </p>
  `;
}

function row(asset: ListedAsset): TemplateResult {
  // One id is kept for the whole list, so opening an entry closes the one that was open.
  const isOpen = asset.id === openId;
  return assetRow(asset, isOpen, () => {
    openId = isOpen ? '' : asset.id;
    draw();
    // The draw is finished by now, so the opened row is already in its full height. After closing
    // there is no such row, and nothing scrolls.
    part('studio-assets', HTMLElement).querySelector('li.open')?.scrollIntoView({ block: 'nearest' });
  });
}

function noneFound(scope: 'common' | 'workflow'): string {
  // The order matters: after a failure the entries are unknown too, and the reason must be said.
  // While they are still being read the text stays empty, so that the library is not called empty
  // too soon.
  if (trouble) return trouble;
  if (!knownAssets()) return '';
  return query ? '没有找到匹配的资产。' : EMPTY[scope];
}

function saveButtons(scope: 'common' | 'workflow'): TemplateResult {
  if (scope === 'workflow') {
    return html`
      <button id="studio-save-wf" class="button primary wide" type="button" @click=${whileBusy(saveCurrentWorkflow)}>
        保存当前工作流
      </button>
    `;
  }
  // Asked anew in each draw; without pictures the button is disabled and its title says what to
  // select first.
  const hasPictures = hasSelectedMediaForAsset();
  return html`
    <button
      id="studio-save-images"
      class="button primary"
      type="button"
      title=${hasPictures ? '把当前选中的图片保存为可跨项目使用的图片素材' : '先选中一张或多张图片'}
      ?disabled=${!hasPictures}
      @click=${whileBusy(saveSelectedImagesAsset)}
    >
      保存选中图片
    </button>
    <button id="studio-save-wf" class="button" type="button" @click=${whileBusy(saveCurrentAsset)}>保存当前配方</button>
  `;
}

function exchangeButtons(): TemplateResult {
  return html`
    <button id="studio-export-wf" class="button quiet" type="button" @click=${whileBusy(exportAssets)}>导出</button>
    <button id="studio-import-wf" class="button quiet" type="button" @click=${whileBusy(importAssets)}>导入</button>
  `;
}

function search(words: string): void {
  // ' GPT-Image ' becomes 'gpt-image' and finds the model 'gpt-image-1'. Blanks alone mean no
  // search.
  query = words.trim().toLowerCase();
  made = ROWS_AT_ONCE;
  part('studio-assets', HTMLElement).scrollTop = 0;
  draw();
}

function leaveSearch(event: KeyboardEvent): void {
  const { key, isComposing, currentTarget: field } = event;
  // While text is being composed, Escape belongs to the input method and must not empty the field.
  if (key !== 'Escape' || isComposing || !(field instanceof HTMLInputElement)) return;
  // Setting the value from code fires no input event, so the search has to be reset by the call
  // below.
  field.value = '';
  field.blur();
  search('');
}

function textOf({ name, recipe = {} }: ListedAsset): string {
  // The name '客厅' with the style '侘寂' and the model 'gpt-image-1' gives '客厅 侘寂 gpt-image-1'. Empty
  // fields are dropped, so single blanks separate the rest and a query may reach from one field
  // into the next.
  return [name, ...SEARCHED.map((field) => asText(recipe[field]))].filter(Boolean).join(' ').toLowerCase();
}
