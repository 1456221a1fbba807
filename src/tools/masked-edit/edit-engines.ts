import { panelModels } from '../../generation/controls/models';
import { engineOfRecipe } from '../../generation/recipes/current-recipe';
import { loadConfigs } from '../../providers/engine-configs';
import { inpaintRouteFor } from '../../providers/registry/capabilities';
import { engineOf, PROVIDERS } from '../../providers/registry/engines';
import { aliasOf, realIdOf } from '../../providers/registry/model-names';

/** How an engine is told what to repaint: by a mask, or by a second picture with the area in red. */
export type EditRoute = Exclude<ReturnType<typeof inpaintRouteFor>, 'unsupported'>;

/** Who repaints. */
export interface EditEngine {
  engineId: string;
  model: string;
  route: EditRoute;
}

/** A model that can repaint a part of a picture, as lists show it. */
export interface InpaintModelOption extends EditEngine {
  engineLabel: string;
  alias: string;
}

/** The engine that is asked for; without one, that of the recipe, each with the model that it is set to. Fails with the reason. */
export function editEngine(wanted: Partial<Pick<EditEngine, 'engineId' | 'model'>>): EditEngine {
  const engineId = wanted.engineId || engineOfRecipe();
  const engine = engineOf(engineId);
  const config = loadConfigs()[engineId];
  if (!config?.apiKey?.trim()) throw new Error(`请先在设置中配置「${engine?.label || engineId}」的 API Key`);
  const model = realIdOf(wanted.model || config.model || engine?.model, engineId);
  const route = inpaintRouteFor(engineId, model);
  if (route === 'unsupported') {
    throw new Error('当前模型不支持局部重绘，请换用 GPT Image、NanoBanana 或豆包 Seedream');
  }
  return { engineId, model, route };
}

/** All models that can repaint a part of a picture and have a key, those of the recipe's engine first. */
export function inpaintModelOptions(): InpaintModelOption[] {
  const configs = loadConfigs();
  const engines = new Set([engineOfRecipe(), ...Object.keys(PROVIDERS)]);
  return [...engines].flatMap((engineId) => {
    const engine = engineOf(engineId);
    const config = configs[engineId];
    if (!engine?.image || !config?.apiKey?.trim()) return [];
    const { models, current } = panelModels(engineId);
    return [...new Set([current, ...models])].flatMap((model): InpaintModelOption[] => {
      const route = inpaintRouteFor(engineId, model);
      if (route === 'unsupported') return [];
      return [{ engineId, engineLabel: engine.label, model, alias: aliasOf(model), route }];
    });
  });
}
