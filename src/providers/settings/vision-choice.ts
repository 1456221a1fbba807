import { html, type TemplateResult } from 'lit-html';
import { toast } from '../../shell/toast';

const VISION_PROVIDER = 'vd_vision_provider';

const VISION_ENGINES = {
  openai: 'OpenAI GPT 视觉',
  dazevi: 'dov / Dazevi 视觉',
  deepseek: 'DeepSeek Flash 视觉',
};

/** The engine that recognises materials in pictures. */
function visionProvider(): keyof typeof VISION_ENGINES {
  const stored = localStorage.getItem(VISION_PROVIDER);
  return stored === 'dazevi' || stored === 'deepseek' ? stored : 'openai';
}

export function visionChoice(): TemplateResult {
  const chosen = visionProvider();
  return html`
    <div class="form-row">
      <label for="eng-vision-provider">材质识别使用</label>
      <select id="eng-vision-provider" class="field" @change=${choose}>
        ${Object.entries(VISION_ENGINES).map(
          ([engine, label]) => html`<option value=${engine} ?selected=${engine === chosen}>${label}</option>`,
        )}
      </select>
      <p>需要对应引擎已填写 Key；DeepSeek 视觉还需填写视觉模型。</p>
    </div>
  `;
}

function choose({ target }: Event): void {
  if (!(target instanceof HTMLSelectElement)) return;
  localStorage.setItem(VISION_PROVIDER, target.value);
  toast(`材质识别引擎已切换为：${target.selectedOptions[0]?.label}`);
}
