import { presentNodes } from '../../canvas/stage/merged-nodes';
import type { GeneratorParams } from '../../generation/recipes/generator-params';
import {
  generatedResultTimeMs,
  rerollParamsFromContext,
  storedContext,
} from '../../generation/results/generation-context';

/** By what the newest result was made: first one of these pictures, then any. Null where there is none. */
export function lastMadeWith(ids: readonly string[]): GeneratorParams | null {
  const results = presentNodes().flatMap((node) => {
    const context = storedContext(node);
    const isOwn = ids.includes(node.vdId) || ids.includes(context?.sourceNodeId ?? '');
    return context ? { context, isOwn, at: generatedResultTimeMs(node) } : [];
  });
  const [newest] = results.sort((one, other) => Number(other.isOwn) - Number(one.isOwn) || other.at - one.at);
  return newest ? rerollParamsFromContext(newest.context) : null;
}
