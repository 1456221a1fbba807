/*
 * Chooses, by engine, which model inputs the settings page offers. OpenAI, DeepSeek and the custom
 * engine get text inputs with suggestions from `modelField`; the others get the read-only
 * `currentModel`. Typing goes into the draft at once through `typeSetting`, while `changed` waits
 * for the browser's change event, which comes when the text is committed.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { isRegisteredModel, vendorMeta } from '../registry/capabilities';
import { modelsForEngine } from '../registry/catalogue';
import type { EngineId } from '../registry/engine-ids';
import { filterImageModels, type VisionModelChoice, visionModelsForEngine } from '../registry/model-lists';
import { aliasOf } from '../registry/model-names';
import { aspectsText, sizesText } from './capability-text';
import { engineProviderLogo } from './engine-logos';
import { type ShownEngine, typeSetting } from './shown-engine';

/**
 * The models that an engine works with. Those that make pictures are chosen where the pictures are made, and only shown
 * here. `changed` runs when the user has typed another model.
 */
export function modelFields(shown: ShownEngine, changed: () => void): TemplateResult {
  const { engine } = shown;
  // Passes no `offered`, so the suggestions are the vision models of this engine.
  if (engine === 'openai') {
    return modelField(shown, changed, {
      field: 'model',
      label: '识别模型',
      placeholder: '例如 gpt-5.2',
      note: '用于空间材质视觉识别；填写你的账号可用视觉模型，不参与生图。',
    });
  }
  if (engine === 'deepseek') {
    // Two separate settings: the first suggests the engine's whole catalogue, the second falls
    // back to its vision models.
    return html`
      ${modelField(shown, changed, {
        field: 'model',
        label: '对话模型',
        placeholder: 'deepseek-v4-pro',
        offered: modelsForEngine(engine).map((id) => ({ id, alias: aliasOf(id) })),
      })}
      ${modelField(shown, changed, {
        field: 'visionModel',
        label: '视觉模型（材质识别）',
        placeholder: 'deepseek-flash',
        note: 'deepseek-flash 支持看图；实测 deepseek-v4-pro 不接收图片。视觉识别默认使用 flash。',
      })}
    `;
  }
  if (engine === 'custom') {
    // The catalogue goes through the image filter because this field names the model that makes
    // pictures; the default suggestions would be vision models.
    const offered = filterImageModels(modelsForEngine(engine), engine).map((id) => ({ id, alias: aliasOf(id) }));
    return modelField(shown, changed, {
      field: 'model',
      label: '生图模型',
      placeholder: '例如 flux-pro / sdxl-turbo',
      note: '可从列表选择，也可直接填写服务商文档中的模型名。新建的生成节点会使用它，已有的可在面板的「模型」里改选。',
      offered,
    });
  }
  return currentModel(shown);
}

/** The model with which the relay reads pictures, beside the one that makes them. */
export function relayVisionField(shown: ShownEngine, changed: () => void): TemplateResult {
  // Gives the input the same element id as DeepSeek's second field, so the two must not stand on
  // one page.
  return modelField(shown, changed, {
    field: 'visionModel',
    label: '视觉识别模型',
    placeholder: '例如 gemini-2.5-flash / gemini-2.5-pro',
    note: '用于软装识图、材质识别、反推提示词和方案文案；不影响上方生图模型。',
  });
}

/**
 * `field` decides both which draft entry is edited and which element ids are used.
 */
interface ModelField {
  field: 'model' | 'visionModel';
  label: string;
  placeholder: string;
  note?: string;
  /** Those that are known to read pictures, unless told otherwise. */
  offered?: VisionModelChoice[];
}

/** Any model can be typed. */
function modelField(
  shown: ShownEngine,
  changed: () => void,
  { field, label, placeholder, note, offered = visionModelsForEngine(shown.engine) }: ModelField,
): TemplateResult {
  const { draft } = shown;
  // Ties label, input and suggestion list together: 'visionModel' gives "eng-vision-model" and the
  // list "eng-vision-model-list". The ids must stay distinct, or two fields on a page would share
  // suggestions.
  const id = field === 'model' ? 'eng-model' : 'eng-vision-model';
  return html`
    <div class="form-row">
      <label for=${id}>${label}</label>
      <input
        id=${id}
        class="field"
        list="${id}-list"
        placeholder=${placeholder}
        autocomplete="off"
        spellcheck="false"
        .value=${draft[field]}
        @input=${typeSetting(shown, field)}
        @change=${changed}
      />
      <datalist id="${id}-list">
        ${offered.map(({ id: model, alias }) => html`<option value=${model}>${alias}</option>`)}
      </datalist>
      ${note ? html`<p>${note}</p>` : nothing}
    </div>
  `;
}

/**
 * Keeps the id "eng-model" of the editable field, which is never drawn together with it. An empty
 * alias is replaced by a text saying that nothing is chosen yet.
 */
function currentModel({ engine, draft: { model } }: ShownEngine): TemplateResult {
  // The upscaler has no sizes or ratios to list, so a fixed explanation takes their place. For the
  // others, an unregistered model gets an extra line saying that general sizes are used.
  const isUpscaler = engine === 'topaz302';
  return html`
    <div class="form-row">
      <label for="eng-model">${isUpscaler ? '增强模型' : '当前模型（与生成面板同步）'}</label>
      <output id="eng-model" class="current-model" title=${model}>
        <img id="eng-current-logo" src=${logoOf(engine, model)} alt="" />${aliasOf(model) || '尚未选择'}
      </output>
      ${
        isUpscaler
          ? html`<p>固定用于高清放大，不参与普通生图和全景修复；实际倍率在放大时选择。</p>`
          : html`
              <p>支持尺寸：${sizesText(engine, model)}　支持比例：${aspectsText(engine, model)}</p>
              ${!isRegisteredModel(engine, model) ? html`<p>该模型没有登记尺寸档位，按通用尺寸/比例出图</p>` : nothing}
              <p>在右侧生成面板切换模型——此处仅显示</p>
            `
      }
    </div>
  `;
}

/**
 * Elsewhere the mark depends on the model as well as the engine, so it can change when another
 * model is chosen.
 */
function logoOf(engine: EngineId, model: string): string {
  return engine === 'topaz302' ? engineProviderLogo(engine) : vendorMeta(engine, model).logo;
}
