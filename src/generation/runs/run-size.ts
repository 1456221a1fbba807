import { effectiveGeneratorParams } from '../generator/effective-params';
import type { GeneratorNode } from '../generator/generator-node';
import { DESIGN_MODE_VISUAL, normalizeDesignMode } from '../recipes/design-modes';
import { batchOf } from '../recipes/recipe';
import { amongShots, resultsOn } from './made-so-far';
import { structureCount } from './merged-inputs';
import { structureInputs } from './run-inputs';

/** How many pictures a generator orders when it is started. */
export function pictureCount(node: GeneratorNode): number {
  const params = effectiveGeneratorParams(node);
  const mode = normalizeDesignMode(params.designMode);
  const isAlone = mode === DESIGN_MODE_VISUAL || node.vdTextOnly;
  return batchOf(params) * (isAlone ? 1 : Math.max(1, structureCount(node, mode)));
}

/** How many of them there are none of on the canvas yet. */
export function missingCount(node: GeneratorNode): number {
  const params = effectiveGeneratorParams(node);
  const mode = normalizeDesignMode(params.designMode);
  const isAlone = mode === DESIGN_MODE_VISUAL || node.vdTextOnly;
  const all = resultsOn(node);
  const present = isAlone ? all : amongShots(all, structureInputs(node, mode).nodes, batchOf(params));
  return Math.max(0, pictureCount(node) - present.length);
}
