/*
 * Shows a dialog with the less used settings of a generator and applies each change at once, so
 * there is nothing to confirm. A control calls change, which writes to the node and then renders
 * the dialog anew from it. Only the id is held on to, and the node is looked up each time, since
 * it may be deleted while the dialog is open.
 */
import './advanced.css';
import { html, nothing, type TemplateResult } from 'lit-html';
import { labelledChoice } from '../../canvas/editing/controls/choice';
import { textField } from '../../canvas/editing/controls/fields';
import { nodeById } from '../../canvas/stage/node-list';
import { projectScope } from '../../canvas/stage/project-scope';
import { openDialog } from '../../shell/dialogs';
import { changeParams } from '../controls/edits';
import { engineChange, imageEngines } from '../controls/models';
import { sharedParams } from '../controls/shared-params';
import { strengthSlider } from '../controls/strength';
import { visualTexts } from '../controls/visual-texts';
import { type GeneratorNode, isGeneratorNode } from '../generator/generator-node';
import { DESIGN_MODE_VISUAL, normalizeDesignMode } from '../recipes/design-modes';
import type { GeneratorParams } from '../recipes/generator-params';
import { USUAL_ENGINE } from '../recipes/recipe';

type Change = (params: Partial<GeneratorParams>) => void;

/** The settings of a generator that its panel has no room for. Each holds at once. */
export function openGeneratorAdvanced({ vdId }: GeneratorNode): void {
  // Renders nothing once the id no longer leads to a generator.
  const content = () => {
    const node = nodeById(vdId);
    return isGeneratorNode(node) ? settings(node, change, close) : html``;
  };
  const change: Change = (params) => {
    const node = nodeById(vdId);
    if (isGeneratorNode(node)) changeParams(node, params);
    // Rendered again after each change, because one setting can alter what others show. The dialog
    // constant is assigned further down, which works because change is first called by a control
    // that is already on screen.
    dialog.update(content());
  };
  const showing = projectScope()?.showing;
  const close = () => {
    // The dialog also closes when the project is no longer shown. Taking the listener off keeps a
    // later abort from closing a dialog that is already gone.
    showing?.removeEventListener('abort', close);
    dialog.close();
  };
  const dialog = openDialog({ width: 480, onBackdrop: close, onEscape: close, content: content() });
  showing?.addEventListener('abort', close);
}

function settings(node: GeneratorNode, change: Change, close: () => void): TemplateResult {
  const { given, lock } = sharedParams(node);
  // Shared values are spread last and win over the generator's own, so the dialog shows what is in
  // effect.
  const params = { ...node.vdParams, ...given };
  const { designMode, engineId = USUAL_ENGINE, strength, concurrency = 4, constraint = '' } = params;
  const isVisual = normalizeDesignMode(designMode) === DESIGN_MODE_VISUAL;
  // Then there is no room whose structure could be kept, and one picture comes after the other.
  const isOneByOne = isVisual || node.vdTextOnly;
  const engines = {
    name: '生成引擎',
    options: imageEngines(),
    value: engineId,
    choose: (engine: string) => change(engineChange(engine)),
  };
  const concurrencies = {
    name: '并发出图',
    options: [1, 2, 4].map((count) => ({ value: `${count}`, label: `${count} 张同时生成` })),
    value: `${concurrency}`,
    shown: `${concurrency} 张同时生成`,
    // Choices carry strings, while the parameter is a number.
    choose: (count: string) => change({ concurrency: Number(count) }),
  };
  // Strength and concurrency are left out where pictures are made one by one, and the visual texts
  // appear for graphic design only. The engine and the additional wishes are offered in each mode.
  return html`
    <h2>生成高级设置</h2>
    <p>这些参数不常修改，改动后立即生效。</p>
    <div class="advanced-settings">
      ${labelledChoice(engines)}
      ${isVisual ? visualTexts(params, change, lock) : nothing}
      ${isOneByOne ? nothing : strengthSlider(strength, (moved) => change({ strength: moved }), lock('strength'))}
      ${isOneByOne ? nothing : labelledChoice(concurrencies)}
      ${textField({
        name: '补充要求',
        value: constraint,
        placeholder: '例如：不要增加家具，保持镜头角度',
        write: (text) => change({ constraint: text }),
      })}
    </div>
    <footer>
      <small>模型和比例仍在生成面板主区域调整</small>
      <button class="button primary" type="button" @click=${close}>完成</button>
    </footer>
  `;
}
