import { html, type TemplateResult } from 'lit-html';
import { labelledChoice, lockedBy, type Option } from '../../canvas/editing/controls/choice';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { say } from '../../canvas/stage/say';
import { getAspects } from '../../providers/registry/capabilities';
import { engineOf } from '../../providers/registry/engines';
import { type SizeOption, sizeOptions } from '../../providers/registry/size-options';
import { camerasAt } from '../cameras';
import { type GeneratorNode, isGeneratorNode } from '../generator/generator-node';
import { inMadeSize } from '../recipes/fitting';
import type { GeneratorParams } from '../recipes/generator-params';
import type { ParamNode } from '../recipes/param-node';
import { USUAL_ENGINE } from '../recipes/recipe';
import { changeParams } from './edits';
import { AS_SOURCE, followingLabel } from './followed-sizes';
import { modelPicker } from './model-picker';
import { engineChange, imageEngines, panelModels, shortLabel, syncNodeModelToGlobal } from './models';
import { sharedParams } from './shared-params';

interface Working {
  node: GeneratorNode | ParamNode;
  /** Whether pictures go along: some models are slow with them. */
  withRef: boolean;
  /** The user hears of it when a size has brought another model. */
  tellsSwitch?: boolean;
  names?: { engine: string; size: string };
}

interface EngineChoices {
  engine: TemplateResult;
  model: TemplateResult;
  size: TemplateResult;
  aspect: TemplateResult;
  /** The model that is at work, also where none has been chosen. */
  current: string;
}

const NAMES = { engine: '模型商', size: '清晰度' };

/** Who makes the pictures of a node, with which model, how large and how wide. */
export function engineChoices({ node, withRef, tellsSwitch, names = NAMES }: Working): EngineChoices {
  const engineId = node.vdParams.engineId || USUAL_ENGINE;
  const { models, current } = panelModels(engineId, node.vdParams.model);
  const { given, lock } = sharedParams(node);
  const { model = current } = given;
  const held = inMadeSize({ ...node.vdParams, ...given, engineId, model });
  const [size, aspect] = [held.size || 'auto', held.aspect || 'auto'];
  const autoLabel = followingLabel({ engineId, model, sources: roomsOf(node) });
  // Where another node decides on the model, no size brings one along.
  const sizes = sizeOptions(engineId, model, { withRef, autoLabel }).filter(
    ({ switchModel }) => !switchModel || !lock('model'),
  );
  const chooseSize = (chosen: string) => {
    const { switchModel, switchAlias } = sizes.find(({ value }) => value === chosen) ?? {};
    if (!switchModel) {
      changeParams(node, { size: chosen });
      return;
    }
    changeParams(node, { model: switchModel, size: chosen });
    if (tellsSwitch) say(`已切换到 ${switchAlias || switchModel} 出 4K`);
  };
  return {
    current,
    engine: labelledChoice({
      name: names.engine,
      tip: `${names.engine}：${engineOf(engineId)?.label ?? engineId}`,
      options: withStored(imageEngines(), engineId, '不能生成图片'),
      value: engineId,
      shown: shortLabel(engineId),
      choose: (chosen) => changeParams(node, engineChange(chosen)),
    }),
    model: modelPicker({
      engineId,
      models,
      current: model,
      isOff: lock('model'),
      onSelect(chosen) {
        syncNodeModelToGlobal({ engineId, model: chosen });
        changeParams(node, { model: chosen });
      },
    }),
    size: labelledChoice({
      name: names.size,
      ...lockedBy(lock('size')),
      options: sizes.map(optionOf),
      value: size,
      choose: chooseSize,
    }),
    aspect: labelledChoice({
      name: '比例',
      ...lockedBy(lock('aspect')),
      options: withStored(
        getAspects(engineId, model).map((value) => ({ value, label: value === 'auto' ? AS_SOURCE : value })),
        aspect,
      ),
      value: aspect,
      choose: (chosen) => changeParams(node, { aspect: chosen }),
    }),
  };
}

/** The pictures that a generator works from. */
function roomsOf(node: GeneratorNode | ParamNode): CanvasNode[] {
  if (!isGeneratorNode(node)) return [];
  return camerasAt(node).nodes;
}

/** What the panel shows as the model holds from then on. */
export function settledModel({ current }: EngineChoices): Partial<GeneratorParams> {
  return current ? { model: current } : {};
}

/** All four, two in a row. */
export function engineRows({ engine, model, size, aspect }: EngineChoices): TemplateResult {
  return html`<div class="choices model">${engine}${model}</div><div class="choices">${size}${aspect}</div>`;
}

function optionOf({ value, label, switchModel, switchAlias, latencySec }: SizeOption): Option {
  const latency = latencySec ? ` · 约 ${latencySec} 秒` : '';
  return { value, label, note: switchModel && `${switchAlias || switchModel}${latency}` };
}

/** What holds is shown, also where the model does not offer it. */
function withStored(options: readonly Option[], value: string, note = '当前模型不提供'): readonly Option[] {
  if (options.some((option) => option.value === value)) return options;
  return [...options, { value, label: value, note }];
}
