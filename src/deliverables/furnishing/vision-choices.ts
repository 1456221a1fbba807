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
export function softVisionChoices(): VisionTarget[] {
  const configs = loadConfigs();
  return ENGINES.flatMap((engineId) => {
    if (!configs[engineId]?.apiKey) return [];
    const models = new Set([visionModelOf(engineId), ...visionModelsForEngine(engineId).map(({ id }) => id)]);
    return [...models]
      .filter((model) => model && !ONLY_TALKS.test(model))
      .map((model) => ({ engineId, model, label: `${PROVIDERS[engineId].label} / ${aliasOf(model)}` }));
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
