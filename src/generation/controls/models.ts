import type { Option } from '../../canvas/editing/controls/choice';
import { canvasNodes } from '../../canvas/stage/node-list';
import { loadConfigs, saveConfig } from '../../providers/engine-configs';
import { modelsForEngine } from '../../providers/registry/catalogue';
import { engineOf, PROVIDERS } from '../../providers/registry/engines';
import { dedupeModels, filterImageModels } from '../../providers/registry/model-lists';
import { realIdOf } from '../../providers/registry/model-names';
import { modelOfEngine } from '../../providers/settings/engine-model';
import { isGeneratorNode } from '../generator/generator-node';
import { currentRecipe } from '../recipes/current-recipe';
import { enginesWithKeys } from '../recipes/engines-with-keys';
import type { GeneratorParams } from '../recipes/generator-params';
import { isParamNode } from '../recipes/param-node';
import { USUAL_ENGINE } from '../recipes/recipe';
import { settleParams } from './edits';

type Params = Partial<GeneratorParams>;

/** What stands on a narrow list. */
const SHORT_LABELS: Record<string, string> = { dazevi: 'dov', volc: '火山', runninghub: 'RH', custom: '自定义' };

/** The engines that make pictures. */
export function imageEngines(): Option[] {
  const configs = loadConfigs();
  return Object.entries(PROVIDERS).flatMap(([value, { label, image, hint }]) =>
    image ? { value, label, tip: hint, note: configs[value]?.apiKey ? undefined : '未设置密钥' } : [],
  );
}

export function shortLabel(engine: string): string {
  return SHORT_LABELS[engine] ?? engineOf(engine)?.label ?? engine;
}

/**
 * The real ids of an engine's models that make pictures, that of its settings among them, and the one that is at work where
 * `model` is chosen, or none.
 */
export function panelModels(engine: string, model = ''): { models: string[]; current: string } {
  const own = modelOfEngine(engine);
  const listed = filterImageModels([...modelsForEngine(engine), own], engine);
  const wanted = realIdOf(model, engine) || own;
  const models = dedupeModels(listed, engine, wanted);
  return { models, current: wanted || models[0] || '' };
}

/** Another engine begins with the model that it is set to. */
export function engineChange(engineId: string): Params {
  return { engineId, model: modelOfEngine(engineId) };
}

/**
 * The first engine that gets a key makes the pictures from then on: until now there was nothing to choose between. A
 * choice of another engine than the usual one stays.
 */
export function takeUpFirstEngine(engine: string): void {
  if (enginesWithKeys().join() !== engine) return;
  const isUnchosen = ({ engineId = USUAL_ENGINE }: Params) => engineId === USUAL_ENGINE;
  const recipe = currentRecipe();
  if (recipe && isUnchosen(recipe)) Object.assign(recipe, { engineId: engine, model: undefined });
  for (const node of canvasNodes()) {
    if ((!isGeneratorNode(node) && !isParamNode(node)) || !isUnchosen(node.vdParams)) continue;
    settleParams(node, engineChange(engine));
  }
}

/** What is chosen on a panel is the engine's model in the settings, too, and that of generators for which none is chosen. */
export function syncNodeModelToGlobal({ engineId, model }: Params): void {
  if (!engineId) return;
  saveConfig(engineId, { ...loadConfigs()[engineId], model });
}
