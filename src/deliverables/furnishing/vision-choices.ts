import type { TemplateResult } from 'lit-html';
import { type Choice, choice } from '../../canvas/editing/controls/choice';
import { loadConfigs } from '../../providers/engine-configs';
import { PROVIDERS } from '../../providers/registry/engines';
import { visionModelsForEngine } from '../../providers/registry/model-lists';
import { aliasOf } from '../../providers/registry/model-names';
import { loadVisionConfig, type VisionTarget, visionModelOf } from '../../providers/vision';

/** What a user, or a stored node, has chosen. Both are empty where nobody has. */
export interface VisionChoice {
  engineId: string;
  model: string;
}

const ENGINES = ['dazevi', 'openai', 'deepseek'] as const;

/** They have no eyes. */
const ONLY_TALKS = /^deepseek-(vl2|chat|v4-pro)$/i;

/** All models that can be asked what is in a picture, those that the engines are set to first. */
function softVisionChoices(): VisionTarget[] {
  const configs = loadConfigs();
  return ENGINES.flatMap((engineId) => {
    if (!configs[engineId]?.apiKey) return [];
    const names = new Map(visionModelsForEngine(engineId).map(({ id, alias }) => [id, alias]));
    return [...new Set([visionModelOf(engineId), ...names.keys()])]
      .filter((model) => model && !ONLY_TALKS.test(model))
      .map((model) => ({
        engineId,
        model,
        label: `${PROVIDERS[engineId].label} / ${names.get(model) ?? aliasOf(model)}`,
      }));
  });
}

/**
 * Who is asked: the first of these choices that can be had now; without any, the model that the user prefers for whatever is
 * recognised in pictures. Null when none is set up.
 */
export function softVisionTarget(...wanted: (VisionChoice | undefined)[]): VisionTarget | null {
  const choices = softVisionChoices();
  const found = [...wanted, loadVisionConfig()].map((choice) =>
    choices.find(({ engineId, model }) => engineId === choice?.engineId && model === choice.model),
  );
  return found.find(Boolean) ?? choices[0] ?? null;
}

interface ModelList extends Pick<Choice, 'name' | 'tip' | 'isLocked'> {
  /** Who is asked now. */
  target: VisionTarget | null;
  change(chosen: { visionEngine: string; visionModel: string }): void;
}

/** Lets the user choose who is asked. */
export function visionModelList({ name, tip, isLocked, target, change }: ModelList): TemplateResult {
  const choices = softVisionChoices();
  const textOf = ({ engineId, model }: VisionChoice) => `${engineId}|${model}`;
  return choice({
    name,
    tip,
    options: choices.map((each) => ({ value: textOf(each), label: each.label })),
    value: target ? textOf(target) : '',
    ...(!target && { shown: '未配置视觉模型' }),
    isLocked: isLocked || !target,
    choose(value) {
      const chosen = choices.find((each) => textOf(each) === value);
      if (chosen) change({ visionEngine: chosen.engineId, visionModel: chosen.model });
    },
  });
}
