/*
 * Draws the key input, the button that reveals the key, and a line on how keys are stored. The
 * draft's `apiKey` is empty, typed text, or the marker `KEPT_KEY` in place of a stored key.
 * Editing the marker empties the field first, and `openOrClose` swaps marker and real key.
 */
import { html, type TemplateResult } from 'lit-html';
import { KEPT_KEY } from '../../contract/engines';
import { request } from '../../desktop/seam';
import { icon } from '../../shell/icons';
import { userAction } from '../../shell/user-action';
import { keyStorageProblem } from '../engine-configs';
import { PROVIDERS } from '../registry/engines';
import { fill, onEnter, type ShownEngine, typeSetting } from './shown-engine';

/**
 * The key of an engine. A stored one is only dots here, until the user wants to read it; whatever is done to them is done
 * to the whole key.
 */
export function keyField(shown: ShownEngine, save: () => void): TemplateResult {
  const { engine, draft, isKeyOpen } = shown;
  const problem = keyStorageProblem();
  return html`
    <div class="form-row">
      <label for="eng-key">API Key</label>
      <div class="key-field">
        <input
          id="eng-key"
          class="field"
          type=${isKeyOpen ? 'text' : 'password'}
          placeholder="sk-xxxxxxxxxxxxxxxx"
          autocomplete="off"
          spellcheck="false"
          .value=${draft.apiKey}
          @beforeinput=${() => draft.apiKey === KEPT_KEY && fill(shown, 'apiKey', '')}
          @input=${typeSetting(shown, 'apiKey')}
          @keydown=${onEnter(save)}
        />
        <button
          id="eng-eye"
          class="icon-button"
          type="button"
          title="显示/隐藏 Key"
          aria-label="显示/隐藏 Key"
          aria-pressed=${isKeyOpen}
          @click=${userAction(() => openOrClose(shown))}
        >${icon('eye', 16)}</button>
      </div>
      <p>${PROVIDERS[engine].hint}</p>
      ${
        problem
          ? html`<p class="problem key-problem">${problem}</p>`
          : html`<p class="key-storage">${icon('lock', 13)} 密钥使用系统安全存储加密保存</p>`
      }
    </div>
  `;
}

/**
 * Swaps only what still matches. When hiding with "abc" stored, a field with "abc" goes back to
 * the marker, while an edited "abcd" stays. `isChanged` is left alone, since revealing a key
 * changes no setting.
 */
async function openOrClose(shown: ShownEngine): Promise<void> {
  const stored = shown.draft.apiKey ? await request('engines:readKey', shown.engine) : '';
  // Read after the wait, so that text typed while the key was being fetched is not overwritten by
  // an older draft.
  const { draft, isKeyOpen } = shown;
  const [from, to] = isKeyOpen ? [stored, KEPT_KEY] : [KEPT_KEY, stored];
  const apiKey = stored && draft.apiKey === from ? to : draft.apiKey;
  shown.change({ isKeyOpen: !isKeyOpen, draft: { ...draft, apiKey } });
}
