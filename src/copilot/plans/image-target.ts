import { panelModels } from '../../generation/controls/models';
import { getRecipeSnapshot } from '../../generation/recipes/current-recipe';
import { enginesWithKeys } from '../../generation/recipes/engines-with-keys';
import { getSizes } from '../../providers/registry/capabilities';
import { modelAvailability } from '../../providers/registry/catalogue';
import { engineOf } from '../../providers/registry/engines';
import { aliasOf } from '../../providers/registry/model-names';
import { bestModelForSize } from '../../providers/registry/size-options';

/** Who makes the pictures of a plan. */
export interface ImageTarget {
  engineId: string;
  model: string;
  label: string;
  /** Whether the model says that it makes pictures of the wanted size. */
  supports: boolean;
}

/**
 * The model that the user works with, whatever the size. Only where its engine has no key, another one that has: first
 * one that makes the size. Null when none is set up.
 */
export function imageTargetForSize(size: string): ImageTarget | null {
  const { engineId, model } = getRecipeSnapshot();
  const engines = enginesWithKeys();
  if (engines.includes(engineId)) return targetOf(engineId, size, model);
  const targets = engines.map((engine) => targetOf(engine, size));
  return targets.find(({ supports }) => supports) ?? targets[0] ?? null;
}

/** A model that makes pictures of a size, first one of the engine that the user works with. Null when none does. */
export function otherTargetForSize(size: string): ImageTarget | null {
  const { engineId } = getRecipeSnapshot();
  const engines = enginesWithKeys().toSorted((one, other) => Number(other === engineId) - Number(one === engineId));
  const all = engines.flatMap((engine) => makersOf(engine, size).map((model) => targetOf(engine, size, model)));
  return all.find(({ supports }) => supports) ?? null;
}

/** The models by which an engine may render in a size. Some of the relay's are too slow for large ones. */
function makersOf(engine: string, size: string): string[] {
  if (engine === 'dazevi') {
    const best = bestModelForSize(size, { withRef: true });
    return best ? [best.id] : [];
  }
  return panelModels(engine).models.filter((model) => modelAvailability(engine, model).status !== 'missing');
}

function targetOf(engineId: string, size: string, wanted?: string): ImageTarget {
  const model = panelModels(engineId, wanted).current;
  const sizes: readonly string[] = getSizes(engineId, model);
  return {
    engineId,
    model,
    label: `${aliasOf(model)} · ${engineOf(engineId)?.label ?? engineId}`,
    supports: size === 'auto' || !sizes.length || sizes.includes(size),
  };
}
