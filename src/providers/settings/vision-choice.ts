/*
 * Draws the settings row that chooses the engine for material recognition, and stores the choice
 * as soon as the select changes. The mark comes from `visionProvider`, so a stored name that is no
 * known engine shows its default.
 */
import { html, type TemplateResult } from 'lit-html';
import { toast } from '../../shell/toast';
import { setVisionProvider, type VisionEngine, visionProvider } from '../vision';

/**
 * As a `Record` over `VisionEngine`, it fails to compile while an engine lacks its label.
 */
const LABELS: Record<VisionEngine, string> = {
  openai: 'OpenAI GPT 视觉',
  dazevi: 'dov / Dazevi 视觉',
  deepseek: 'DeepSeek Flash 视觉',
};

/** Lets the user say who recognises materials in pictures. */
export function visionChoice(): TemplateResult {
  const chosen = visionProvider();
  return html`
    <div class="form-row">
      <label for="eng-vision-provider">材质识别使用</label>
      <select id="eng-vision-provider" class="field" @change=${choose}>
        ${Object.entries(LABELS).map(
          ([engine, label]) => html`<option value=${engine} ?selected=${engine === chosen}>${label}</option>`,
        )}
      </select>
      <p>需要对应引擎已填写 Key；DeepSeek 视觉还需填写视觉模型。</p>
    </div>
  `;
}

function choose({ target }: Event): void {
  if (!(target instanceof HTMLSelectElement)) return;
  setVisionProvider(target.value);
  toast(`材质识别引擎已切换为：${target.selectedOptions[0]?.label}`);
}
