/*
 * Draws the form row in which the user sets an engine's API address. Typing and the buttons both
 * change the `baseURL` of the shared draft, and the draft in turn decides what the input shows and
 * which button is lit. Enter runs the `save` that the caller hands in. Buttons appear only for
 * `custom` and `runninghub`; the hint below depends on the engine alone.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import type { EngineId } from '../registry/engine-ids';
import { PROVIDERS } from '../registry/engines';
import { CUSTOM_URL_PROVIDERS, detectCustomProvider } from './custom-vendors';
import { RUNNINGHUB_HOSTS } from './runninghub-address';
import { fill, onEnter, type ShownEngine, typeSetting } from './shown-engine';

/** Where an engine's API is reached, with the addresses that are known for it one click away. */
export function addressField(shown: ShownEngine, save: () => void): TemplateResult {
  const { engine, draft } = shown;
  // `.value` sets the property, not the attribute, so an address filled in by a button also
  // replaces text that has already been typed, once this is rendered again.
  return html`
    <div class="form-row">
      <label for="eng-url">接口地址（Base URL）</label>
      <input
        id="eng-url"
        class="field"
        type="url"
        placeholder="https://api.example.com/v1"
        autocomplete="off"
        spellcheck="false"
        .value=${draft.baseURL}
        @input=${typeSetting(shown, 'baseURL')}
        @keydown=${onEnter(save)}
      />
      ${engine === 'custom' ? presets(shown) : nothing} ${engine === 'runninghub' ? regions(shown) : nothing}
      <p>${hintFor(engine)}</p>
    </div>
  `;
}

function presets(shown: ShownEngine): TemplateResult {
  const { draft } = shown;
  // The lit preset is worked out from the draft's address and model rather than stored.
  const { id: current } = detectCustomProvider(draft.baseURL, draft.model);
  return html`
    <div id="eng-url-presets" class="chips">
      ${CUSTOM_URL_PROVIDERS.map(
        ({ id, label, logo, baseURL }) => html`
          <button
            class=${id === current ? 'on' : ''}
            type="button"
            title=${`点击填入 ${baseURL}`}
            aria-pressed=${id === current}
            @click=${() => fill(shown, 'baseURL', baseURL)}
          ><img src=${logo} alt="" />${label}</button>
        `,
      )}
    </div>
  `;
}

function regions(shown: ShownEngine): TemplateResult {
  const { baseURL: current } = shown.draft;
  const { international, mainland } = RUNNINGHUB_HOSTS;
  // `ending` is looked for anywhere in the address: one with `.cn` in it lights the mainland
  // button, and an empty one lights neither.
  const region = (id: string, label: string, ending: string, baseURL: string) => html`
    <button
      id=${id}
      class=${current.includes(ending) ? 'on' : ''}
      type="button"
      aria-pressed=${current.includes(ending)}
      @click=${() => fill(shown, 'baseURL', baseURL)}
    >${label}</button>
  `;
  return html`
    <div class="chips">
      ${region('rh-ai', '国际版 .ai', '.ai', international)} ${region('rh-cn', '国内版 .cn', '.cn', mainland)}
    </div>
  `;
}

function hintFor(engine: EngineId): string {
  const { international, mainland } = RUNNINGHUB_HOSTS;
  if (engine === 'runninghub') return `官方网站：国际版 ${international} · 国内版 ${mainland}`;
  if (engine === 'topaz302') return '默认使用 302.AI 的官方接口地址，一般不用修改';
  // Without a built-in address the user has to give one, since `setUpEngine` fails when both the
  // config and the engine lack it.
  if (!PROVIDERS[engine].baseURL) return '请填写服务商控制台「接入文档」中的接口地址，一般以 /v1 结尾';
  return '已填好官方地址；如需更换，以服务商控制台的接入文档为准';
}
