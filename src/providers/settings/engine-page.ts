import './engine-page.css';
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { keyed } from 'lit-html/directives/keyed.js';
import { beginWork } from '../../shell/lasting-work';
import { $ } from '../../shell/page-elements';
import { openSettings } from '../../shell/settings/pages';
import { toast } from '../../shell/toast';
import { loadConfigs } from '../engine-configs';
import type { EngineId } from '../registry/engine-ids';
import { syncModels } from '../registry/sync-models';
import { addressField } from './address-field';
import { catalogueRow } from './catalogue-row';
import { testConnection } from './connection-test';
import { firstEngine, rememberEngine } from './engine-choice';
import { draftOf, isAnotherService, saveEngineFrom } from './engine-draft';
import { enginePicker } from './engine-picker';
import { keyField } from './key-field';
import { modelFields, relayVisionField } from './model-fields';
import { modelTable } from './model-table';
import { type OutcomeLine, problem, success } from './outcome-line';
import type { ShownEngine } from './shown-engine';
import { visionChoice } from './vision-choice';

const UNSAVED = '引擎设置的改动没有保存';

/** What is on the page, or was there last. What ends when another engine is there has nothing to say any more. */
let onPage: ShownEngine | undefined;

/** What the page shows when it opens next, whatever was there last. */
let wanted: EngineId | undefined;

/** Opens the settings where an engine gets its key. */
export function openEngineSettings(engine: EngineId): void {
  wanted = engine;
  openSettings('engine');
  $('eng-key')?.focus();
}

/** Ends when the page is left. */
let endStay = () => {};

/** Fills the settings page on which the engines are set up, one at a time. */
export function renderEnginePage(body: HTMLElement): void {
  endStay();
  endStay = beginWork({
    scope: null,
    get lost() {
      return onPage?.isChanged ? UNSAVED : '';
    },
  });
  showEngine(body, wanted ?? onPage?.engine ?? firstEngine(loadConfigs()));
  wanted = undefined;
}

/** Who closes the settings with a key just pasted would believe that it is stored. */
export function leaveEnginePage(): void {
  // A model that is still being typed is stored as its field is left.
  if (document.activeElement instanceof HTMLInputElement) document.activeElement.blur();
  if (onPage?.isChanged) toast(UNSAVED, true);
  endStay();
}

function showEngine(body: HTMLElement, engine: EngineId): void {
  const shown: ShownEngine = {
    engine,
    draft: draftOf(engine),
    isChanged: false,
    isKeyTyped: false,
    isKeyOpen: false,
    outcome: { text: '' },
    isSyncing: false,
    change(fields) {
      Object.assign(shown, fields);
      if (onPage === shown) render(keyed(shown, template(shown, choose)), body);
    },
  };
  const choose = (other: EngineId) => {
    save(shown);
    rememberEngine(other);
    showEngine(body, other);
  };
  onPage = shown;
  shown.change({});
}

function template(shown: ShownEngine, choose: (engine: EngineId) => void): TemplateResult {
  const saveModel = () => {
    if (save(shown)) toast('模型已同步');
  };
  return html`
    <div class="engine-page">
      <h2>引擎（API 配置）</h2>
      ${enginePicker(shown, choose)} ${keyField(shown, () => saveForGood(shown))}
      ${addressField(shown, () => saveForGood(shown))} ${modelFields(shown, saveModel)}
      ${catalogueRow(shown, () => sync(shown))}
      ${shown.engine === 'dazevi' ? relayVisionField(shown, saveModel) : nothing} ${visionChoice()}
      <footer>
        <button id="eng-test" class="button" type="button" @click=${() => test(shown)}>测试连接</button>
        <button id="eng-save" class="button primary" type="button" @click=${() => saveForGood(shown)}>保存</button>
        ${outcomeLine(shown.outcome)}
      </footer>
    </div>
    ${modelTable()}
  `;
}

function outcomeLine({ text, advice }: OutcomeLine): TemplateResult {
  return html`
    <p id="eng-test-result" class=${text.startsWith('×') ? 'problem' : ''} role="status">${text}${advice ? html`<small> —— ${advice}</small>` : nothing}</p>
  `;
}

/**
 * Stores what the fields hold, and puts into them what is stored then; answers whether that is all. They stay changed where
 * something is to be filled in first.
 */
function save(shown: ShownEngine): boolean {
  const { engine, draft, isKeyTyped } = shown;
  // The stored key is not sent to another service, and an address that may be typed wrong or in part does not cost it.
  if (draft.apiKey && !isKeyTyped && isAnotherService(draft, engine)) {
    toast('接口地址换到了另一个服务，还没有保存，请填写新服务的 Key', true, 6000);
    $('eng-key')?.focus();
    return false;
  }
  const wrong = saveEngineFrom(draft, engine);
  shown.change({ draft: draftOf(engine), isChanged: false, isKeyTyped: false, isKeyOpen: false });
  if (wrong) toast(wrong, true);
  return !wrong;
}

function saveForGood(shown: ShownEngine): void {
  rememberEngine(shown.engine);
  if (save(shown)) toast('已保存到本机');
}

async function sync(shown: ShownEngine): Promise<void> {
  save(shown);
  if (shown.isChanged) return;
  shown.change({ isSyncing: true });
  const synced = syncModels(shown.engine).then(
    () => success('模型目录已同步'),
    (failure) => problem(failure, '模型目录同步失败'),
  );
  await tellOutcome(shown, '', synced);
  shown.change({ isSyncing: false });
}

async function test(shown: ShownEngine): Promise<void> {
  save(shown);
  if (shown.isChanged) return;
  await tellOutcome(shown, '测试中…', testConnection(shown.engine));
}

/** Tells how something ends, unless the user has tried something else in the meantime. */
async function tellOutcome(shown: ShownEngine, meanwhile: string, ending: Promise<OutcomeLine>): Promise<void> {
  const begun: OutcomeLine = { text: meanwhile };
  shown.change({ outcome: begun });
  const outcome = await ending;
  shown.change(shown.outcome === begun ? { outcome } : {});
}
