import { html, type TemplateResult } from 'lit-html';
import { say } from '../../canvas/engine/say';
import { getAspects } from '../../providers/registry/capabilities';
import { engineOf } from '../../providers/registry/engines';
import { sizeOptions } from '../../providers/registry/size-options';
import type { GeneratorNode } from '../generator/generator-node';
import type { GeneratorParams } from '../params/generator-params';
import type { ParamNode } from '../params/param-node';
import { labelledChoice, type Option } from './choice';
import { changeParams } from './edits';
import { modelPicker } from './model-picker';
import {
  clampCapabilities,
  engineChange,
  imageEngines,
  panelModels,
  shortLabel,
  syncNodeModelToGlobal,
  USUAL_ENGINE,
} from './models';

interface Working {
  node: GeneratorNode | ParamNode;
  /** Whether pictures go along: some models are slow with them. */
  withRef: boolean;
  /** Another model begins with a size and an aspect that it makes. */
  clamps?: boolean;
}

const AS_SOURCE = '跟随原图';

/** Who makes the pictures. */
export function engineChoice({ node, ...how }: Working, name = '模型商'): TemplateResult {
  const { engineId = USUAL_ENGINE } = node.vdParams;
  return labelledChoice({
    name,
    tip: `${name}：${engineOf(engineId)?.label ?? engineId}`,
    options: imageEngines(),
    value: engineId,
    shown: shortLabel(engineId),
    choose: (engine) => changeParams(node, fitting(node, engineChange(engine), how)),
  });
}

export function modelChoice({ node, ...how }: Working): TemplateResult {
  const { engineId = USUAL_ENGINE } = node.vdParams;
  const { models, current } = panelModels(engineId, node.vdParams.model);
  return modelPicker({
    engineId,
    models,
    current,
    onSelect(model) {
      syncNodeModelToGlobal({ engineId, model });
      changeParams(node, fitting(node, { model }, how));
    },
  });
}

/** How large the pictures are. One of the sizes can bring its own model along. */
export function sizeChoice({ node, ...how }: Working, name = '清晰度'): TemplateResult {
  const { engineId = USUAL_ENGINE, size = 'auto' } = node.vdParams;
  const { current } = panelModels(engineId, node.vdParams.model);
  const offered = sizeOptions(engineId, current, { ...how, autoLabel: AS_SOURCE });
  const options = offered.map(({ value, label, switchModel, switchAlias, latencySec }) => ({
    value,
    label,
    note: switchModel && `${switchAlias || switchModel}${latencySec ? ` · 约 ${latencySec} 秒` : ''}`,
  }));
  return labelledChoice({
    name,
    options: withStored(options, size),
    value: size,
    choose(chosen) {
      const { switchModel: model, switchAlias } = offered.find(({ value }) => value === chosen) ?? {};
      changeParams(node, model ? { ...fitting(node, { model, size: chosen }, how), size: chosen } : { size: chosen });
      if (model && how.clamps) say(`已切换到 ${switchAlias || model} 出 4K`);
    },
  });
}

export function aspectChoice({ node }: Working): TemplateResult {
  const { engineId = USUAL_ENGINE, model, aspect = 'auto' } = node.vdParams;
  const { current } = panelModels(engineId, model);
  const options = getAspects(engineId, current).map((value) => ({
    value,
    label: value === 'auto' ? AS_SOURCE : value,
  }));
  return labelledChoice({
    name: '比例',
    options: withStored(options, aspect),
    value: aspect,
    choose: (chosen) => changeParams(node, { aspect: chosen }),
  });
}

/** All four, as most panels show them. */
export function engineChoices(working: Working): TemplateResult {
  return html`
    <div class="choices two">
      ${engineChoice(working)}${modelChoice(working)}${sizeChoice(working)}${aspectChoice(working)}
    </div>
  `;
}

function fitting(
  { vdParams }: Working['node'],
  change: Partial<GeneratorParams>,
  { withRef, clamps }: Omit<Working, 'node'>,
): Partial<GeneratorParams> {
  const { engineId, model, size, aspect } = { ...vdParams, ...change };
  return clamps ? { ...change, ...clampCapabilities({ engineId, model, size, aspect }, withRef) } : change;
}

/** What holds is shown, also where the model does not offer it. */
function withStored(options: readonly Option[], value: string): readonly Option[] {
  if (options.some((option) => option.value === value)) return options;
  return [...options, { value, label: value, note: '当前模型不提供' }];
}
