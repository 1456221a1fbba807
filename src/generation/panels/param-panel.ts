import { html, nothing } from 'lit-html';
import { labelledChoice } from '../../canvas/editing/controls/choice';
import type { NodePanel } from '../../canvas/stage/node-looks';
import { changeParams, settleParams } from '../controls/edits';
import { engineChoices, settledModel } from '../controls/engine-choices';
import { leaveButton } from '../controls/leave-button';
import { strengthSlider } from '../controls/strength';
import { visualTexts } from '../controls/visual-texts';
import { settledStyle, withMode, withStyle } from '../recipes/changes';
import {
  DESIGN_MODE_SPACE,
  DESIGN_MODE_VISUAL,
  findStylePreset,
  normalizeDesignMode,
  stylePresetsForMode,
} from '../recipes/design-modes';
import type { GeneratorParams } from '../recipes/generator-params';
import { type ParamNode, paramTitle } from '../recipes/param-node';

export const paramPanel: NodePanel<ParamNode> = {
  class: () => 'param-panel',
  size: ({ vdParams }) => ({ width: 320, height: isVisual(vdParams) ? 500 : 408 }),

  render(node) {
    const { vdParams: params } = node;
    const engines = engineChoices({ node, withRef: false, names: { engine: '引擎', size: '尺寸' } });
    settleParams(node, { ...settledStyle(params), ...settledModel(engines) });
    const change = (changed: Partial<GeneratorParams>) => changeParams(node, changed);
    return {
      title: paramTitle(params),
      detail: '参数节点',
      icon: 'sliders',
      actions: leaveButton(),
      body: html`
        <div class="choices model">${engines.engine}${engines.model}</div>
        <div class="choices">
          ${labelledChoice({
            name: '设计模式',
            options: [
              { value: DESIGN_MODE_SPACE, label: '空间渲染' },
              { value: DESIGN_MODE_VISUAL, label: '视觉平面' },
            ],
            value: isVisual(params) ? DESIGN_MODE_VISUAL : DESIGN_MODE_SPACE,
            choose: (mode) => change(withMode(params, mode)),
          })}
          ${labelledChoice({
            name: isVisual(params) ? '视觉风格' : '风格',
            options: stylePresetsForMode(params.designMode).map(({ id, name }) => ({ value: id, label: name })),
            value: findStylePreset(params.styleId, params.designMode).id,
            choose: (id) => change(withStyle(params, id)),
          })}
        </div>
        ${isVisual(params) ? visualTexts(params, change) : nothing}
        <div class="choices">${engines.size}${engines.aspect}</div>
        ${isVisual(params) ? nothing : strengthSlider(params.strength, (strength) => change({ strength }))}
      `,
      status: '参数节点会覆盖它所连接的生成节点参数。',
    };
  },
};

function isVisual({ designMode }: Partial<GeneratorParams>): boolean {
  return normalizeDesignMode(designMode) === DESIGN_MODE_VISUAL;
}
