/*
 * Draws the button that names the shown engine, the listbox of engines that opens beneath it, and
 * a link to the engine's console where there is one. Click and ArrowDown lead to `open`, which
 * shows the menu and puts it on the key layers; `close` hides it and calls `letGo` to release that
 * layer. A pick closes the list before it hands the id to `choose`. Whether the list is open is
 * read from the page's elements, and `letGo` is shared by the module, so this serves one picker at
 * a time.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { ref } from 'lit-html/directives/ref.js';
import { request } from '../../desktop/seam';
import { icon } from '../../shell/icons';
import { openLayer } from '../../shell/keys/layers';
import { walkWithArrows } from '../../shell/keys/walk-with-arrows';
import { hide, isShown, part, show } from '../../shell/page-elements';
import { toast } from '../../shell/toast';
import { userAction } from '../../shell/user-action';
import { loadConfigs } from '../engine-configs';
import type { EngineId } from '../registry/engine-ids';
import { PROVIDERS } from '../registry/engines';
import { type EngineConsole, engineConsoleTarget } from './consoles';
import { detectCustomProvider } from './custom-vendors';
import { engineProviderState, enginesInOrder, enginesInUse } from './engine-choice';
import { engineProviderLogo } from './engine-logos';
import type { ShownEngine } from './shown-engine';

/** Takes the keys from the open list again. */
let letGo = () => {};

/** The list of all engines, and the way to the console of the one that is shown. */
export function enginePicker(shown: ShownEngine, choose: (engine: EngineId) => void): TemplateResult {
  const { engine, draft } = shown;
  const configs = loadConfigs();
  const inUse = enginesInUse();
  // Taken from the draft, so the link follows an address that is typed but not yet saved.
  const target = engineConsoleTarget(engine, draft.baseURL);
  const name = (id: EngineId) => {
    const state = engineProviderState(id, engine, configs, inUse);
    return html`<span>${PROVIDERS[id].label}${state ? html`<small> · ${state}</small>` : nothing}</span>`;
  };
  const take = (id: EngineId) => {
    close();
    // Picking the engine that is already shown just closes the list, so its unsaved draft is not
    // disturbed.
    if (id === engine) return;
    // Who works with the keyboard has the focus back by now, and finds it on the new page again.
    const isByKey = document.activeElement === opener();
    choose(id);
    if (isByKey) opener().focus();
  };
  return html`
    <div class="form-row">
      <label for="eng-picker-btn">选择引擎</label>
      <div class="engine-choice">
        <div id="eng-picker">
          <button
            id="eng-picker-btn"
            class="field"
            type="button"
            aria-haspopup="listbox"
            aria-controls="eng-picker-menu"
            aria-expanded="false"
            @click=${() => (isShown('eng-picker-menu') ? close() : open())}
            @keydown=${openWithArrow}
          ><img id="eng-picker-logo" src=${logoOf(engine, shown)} alt="" />${name(engine)}<i class="caret"></i></button>
          <div
            id="eng-picker-menu"
            class="menu hidden"
            role="listbox"
            aria-label="选择引擎"
            @keydown=${({ key }: KeyboardEvent) => key === 'Tab' && close()}
            ${ref(walk)}
          >
            ${enginesInOrder(engine, configs).map(
              (id) => html`
                <button type="button" role="option" aria-selected=${id === engine} @click=${() => take(id)}>
                  <img src=${logoOf(id, shown)} alt="" />${name(id)}
                </button>
              `,
            )}
          </div>
        </div>
        ${target ? consoleLink(target) : nothing}
      </div>
    </div>
  `;
}

function consoleLink({ label, url }: EngineConsole): TemplateResult {
  const visit = userAction(async () => {
    const answer = await request('app:openExternal', url);
    if (!answer.ok) toast(answer.msg || '无法打开供应商控制台', true);
  });
  return html`
    <button
      id="eng-console-link"
      class="icon-button"
      type="button"
      title=${label}
      aria-label=${`打开${label}`}
      @click=${visit}
    >${icon('external', 15)}</button>
  `;
}

function open(): void {
  show('eng-picker-menu');
  opener().ariaExpanded = 'true';
  // The layer gets `leave` rather than `close`, so dismissing the menu from there also puts the
  // focus back on the button.
  letGo = openLayer({ element: part('eng-picker-menu', HTMLElement), kind: 'menu', opener: opener(), close: leave });
}

/**
 * Harmless before the first `open`, as `letGo` starts out doing nothing. It moves no focus itself,
 * which lets Tab go on to the next element.
 */
function close(): void {
  hide('eng-picker-menu');
  opener().ariaExpanded = 'false';
  letGo();
}

function leave(): void {
  close();
  opener().focus();
}

/**
 * Also works while the list is open: ArrowDown on the button then just moves the focus to the
 * first entry. Other keys keep their usual effect.
 */
function openWithArrow(event: KeyboardEvent): void {
  if (event.key !== 'ArrowDown') return;
  event.preventDefault();
  if (!isShown('eng-picker-menu')) open();
  part('eng-picker-menu', HTMLElement).querySelector('button')?.focus();
}

function opener(): HTMLElement {
  return part('eng-picker-btn', HTMLElement);
}

/**
 * lit calls a ref with undefined when the element goes away, hence the check. Being one fixed
 * function, it is not called again for the same menu at each redraw.
 */
function walk(menu?: Element): void {
  if (menu instanceof HTMLElement) walkWithArrows(menu);
}

/** The user's own engine carries the mark of the service that it leads to. */
function logoOf(engine: EngineId, { engine: current, draft }: ShownEngine): string {
  if (engine !== 'custom') return engineProviderLogo(engine);
  // The draft belongs to the shown engine, so it counts for the custom one only while that is
  // shown; otherwise the stored settings decide, or none at all.
  const { baseURL, model } = current === 'custom' ? draft : (loadConfigs().custom ?? {});
  return detectCustomProvider(baseURL, model).logo;
}
