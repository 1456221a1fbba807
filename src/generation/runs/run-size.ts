import { sourcesAt } from '../../canvas/graph/connected';
import { camerasGiven } from '../../canvas/graph/given-pictures';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import type { StepWishes } from '../../canvas/stage/node-steps';
import { effectiveGeneratorParams } from '../generator/effective-params';
import { type GeneratorNode, isGeneratorNode } from '../generator/generator-node';
import { DESIGN_MODE_VISUAL, normalizeDesignMode } from '../recipes/design-modes';
import { batchOf } from '../recipes/recipe';
import { amongShots, type Present, presentFor } from './made-so-far';
import { structureLimit } from './run-inputs';

/**
 * How many pictures a generator orders when it is started. One that is started `along` others works from all that they will
 * have made by then.
 */
export function pictureCount(node: GeneratorNode, wishes: StepWishes = {}): number {
  const { count, present } = runAhead(node, wishes);
  return Math.max(0, count - present.length);
}

/** What a run comes to, and what of it counts as made. */
function runAhead(node: GeneratorNode, wishes: StepWishes): { count: number; present: Present[] } {
  const params = effectiveGeneratorParams(node);
  const [mode, batch] = [normalizeDesignMode(params.designMode), batchOf(params)];
  const isAlone = mode === DESIGN_MODE_VISUAL || node.vdTextOnly;
  const inputs = isAlone ? [] : sourcesAt(node, 'structure').map((source) => picturesAhead(source, wishes));
  const pictures = [...new Set(inputs.flatMap(({ there }) => there))];
  const coming = inputs.reduce((sum, input) => sum + input.coming, 0);
  const cameras = Math.min(structureLimit(mode), pictures.length + coming);
  const count = batch * (isAlone ? 1 : Math.max(1, cameras));
  if (!wishes.goesOn) return { count, present: [] };
  const all = presentFor(node);
  return { count, present: isAlone ? all : amongShots(all, pictures, batch) };
}

/** The pictures that a node gives by the time of a run: those that are there already, by their ids, and how many are to come. */
function picturesAhead(source: CanvasNode, wishes: StepWishes): { there: string[]; coming: number } {
  const isMaking = isGeneratorNode(source) && wishes.along?.has(source.vdId);
  const coming = isMaking ? pictureCount(source, wishes) : 0;
  if (!isMaking || !coming) return { there: camerasGiven(source).map(({ picture }) => picture.vdId), coming };
  // What it makes takes the place of all that it does not go on from.
  const kept = runAhead(source, wishes).present.filter(({ isComing }) => !isComing);
  return { there: kept.map(({ id }) => id), coming };
}
