import { html } from 'lit-html';
import { choiceButtons, textField } from '../../canvas/editing/controls/fields';
import type { PanelContent } from '../../canvas/stage/node-looks';
import { camerasAt, markedCameras, styleInput } from '../cameras';
import { changeParams, settleParams } from '../controls/edits';
import { engineChoices, engineRows } from '../controls/engine-choices';
import { inlineInputFrameHTML } from '../controls/input-frames';
import { leaveButton } from '../controls/leave-button';
import { sharedParams, sharedParamsNote } from '../controls/shared-params';
import { viewButtons } from '../controls/view-buttons';
import type { GeneratorNode } from '../generator/generator-node';
import { withStyle } from '../recipes/changes';
import { CONCEPT_VIEWS, conceptViewFor, normalizeConceptView } from '../recipes/concept-views';
import { DESIGN_MODE_CONCEPT, findStylePreset, stylePresetsForMode } from '../recipes/design-modes';

/** The panel of a generator that draws free views of a concept. */
export function renderConceptNodePanel(node: GeneratorNode): Omit<PanelContent, 'status' | 'foot'> {
  const { vdParams: params } = node;
  const view = conceptViewFor(params.conceptView);
  const preset = findStylePreset(params.styleId, DESIGN_MODE_CONCEPT);
  settleParams(node, { conceptView: view.id, styleId: params.styleId || preset.id });
  const { nodes: sources, markBySource } = camerasAt(node);
  const style = styleInput(node);
  const { otherMode: isOff, lock } = sharedParams(node);
  return {
    title: '概念效果图',
    detail: `${view.name} · ${preset.name}`,
    icon: 'eye',
    actions: leaveButton(),
    body: html`
      ${sharedParamsNote(node)}
      <div class="choices">
        ${inlineInputFrameHTML(node, {
          port: 'structure',
          label: sources.length > 1 ? `来源图 · 共 ${sources.length} 张` : '来源图',
          source: sources[0],
          isFixed: markBySource.has(sources[0]?.vdId ?? ''),
        })}
        ${inlineInputFrameHTML(node, { port: 'style', label: markedCameras(node).areAll && style ? '氛围参考 · 未用' : '氛围参考', source: style })}
      </div>
      ${viewButtons({
        name: '概念视角',
        views: CONCEPT_VIEWS,
        value: view.id,
        isOff,
        choose: (id) => changeParams(node, { conceptView: normalizeConceptView(id) }),
      })}
      <div>
        <span class="control-name">风格倾向</span>
        ${choiceButtons({
          name: '风格倾向',
          look: 'preset-buttons',
          buttons: stylePresetsForMode(DESIGN_MODE_CONCEPT).map(({ id, name }) => ({
            id,
            name,
            face: html`<b>${name}</b>`,
          })),
          value: preset.id,
          isOff: lock('styleId'),
          choose: (id) => changeParams(node, withStyle(params, id)),
        })}
      </div>
      ${engineRows(engineChoices({ node, withRef: sources.length > 0 || !!style }))}
      ${textField({
        name: '补充要求',
        value: params.conceptNote ?? '',
        isOff,
        placeholder: '例如：只做客厅，暖木色，傍晚侧光',
        write: (text) => changeParams(node, { conceptNote: text }),
      })}
      <p class="caution">
        概念图用于方案前期沟通，不保证墙体、家具位置与来源图完全一致。需要逐一对齐的交付图，请另建「空间渲染」节点。
      </p>
    `,
    hint: '概念表达',
  };
}
