import { graphInputNodesForPort } from '../../canvas/graph/connected';
import type { StepWishes } from '../../canvas/stage/node-kinds';
import { effectiveGeneratorParams } from '../generator/effective-params';
import { type GeneratorNode, isGeneratorNode } from '../generator/generator-node';
import { newestResults } from '../newest-results';
import { DESIGN_MODE_VISUAL, normalizeDesignMode } from '../recipes/design-modes';
import { batchOf } from '../recipes/recipe';
import { amongShots, presentFor } from './made-so-far';
import { structurePictures } from './merged-inputs';
import { structureLimit } from './run-inputs';

/**
 * How many pictures a generator orders when it is started. One that is started `along` others works from all that they will
 * have made by then.
 */
export function pictureCount(node: GeneratorNode, { goesOn, along }: StepWishes = {}): number {
  const params = effectiveGeneratorParams(node);
  const [mode, batch] = [normalizeDesignMode(params.designMode), batchOf(params)];
  const isAlone = mode === DESIGN_MODE_VISUAL || node.vdTextOnly;
  const coming = graphInputNodesForPort(node, 'structure')
    .filter((source): source is GeneratorNode => isGeneratorNode(source) && !!along?.has(source.vdId))
    .reduce((sum, source) => sum + pictureCount(source, { along }) - newestResults(source).length, 0);
  const pictures = structurePictures(node, mode);
  const cameras = Math.min(structureLimit(mode), pictures.length + coming);
  const count = batch * (isAlone ? 1 : Math.max(1, cameras));
  if (!goesOn) return count;
  const all = presentFor(node);
  const present = isAlone ? all : amongShots(all, pictures, batch);
  return Math.max(0, count - present.length);
}
