import { getAspects, getSizes } from '../../providers/registry/capabilities';
import { modelOfEngine } from '../../providers/settings/engine-model';
import type { GeneratorParams } from './generator-params';
import { USUAL_ENGINE } from './recipe';

/**
 * A generator's parameters with a size and an aspect that the model makes, in place of those that it does not. Where no
 * model is named, the engine's own one is asked.
 */
export function fittedToModel<Params extends Partial<GeneratorParams>>(params: Params): Params {
  const { engineId = USUAL_ENGINE, size, aspect } = params;
  const model = params.model || modelOfEngine(engineId);
  return {
    ...params,
    ...(size && { size: offeredOr(getSizes(engineId, model), size) }),
    ...(aspect && { aspect: offeredOr(getAspects(engineId, model), aspect) }),
  };
}

/**
 * A generator's parameters with a size that the model makes, whoever has set the two: a larger one is refused, or costs
 * more. Shapes that it does not list, it may draw all the same.
 */
export function inMadeSize<Params extends Partial<GeneratorParams>>(params: Params): Params {
  const { size } = fittedToModel(params);
  return size ? { ...params, size } : params;
}

function offeredOr(offered: readonly string[], wanted: string): string {
  return [wanted, 'auto'].find((value) => offered.includes(value)) ?? offered[0] ?? 'auto';
}
