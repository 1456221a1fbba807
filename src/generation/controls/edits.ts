import { typeFields, typeInto } from '../../canvas/editing/history/typing';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { nodeById } from '../../canvas/stage/node-list';
import { clonePlain } from '../../contract/plain';
import { type GeneratorNode, generatorTitle, isGeneratorNode } from '../generator/generator-node';
import { fittedToModel } from '../recipes/fitting';
import type { GeneratorParams } from '../recipes/generator-params';
import { isParamNode, type ParamNode, paramTitle } from '../recipes/param-node';

/**
 * Sets parameters of a generator, or of a node that several generators share, as the user has chosen them. Another model
 * begins with a size and an aspect that it makes.
 */
export function changeParams(node: GeneratorNode | ParamNode, changed: Partial<GeneratorParams>): void {
  const { vdId: id } = node;
  const { engineId, size, aspect } = node.vdParams;
  const isOtherModel = 'engineId' in changed || 'model' in changed;
  const params = isOtherModel ? fittedToModel({ engineId, size, aspect, ...changed }) : changed;
  const live = () => holderOfParams(id);
  typeInto<Partial<GeneratorParams>>(
    {
      id,
      read: () => live()?.vdParams,
      write(written) {
        const now = live();
        if (!now) return;
        Object.assign(now.vdParams, written);
        // What the node makes can be another thing by then, and is called so.
        now.vdLabel = isGeneratorNode(now) ? generatorTitle(now.vdParams, now.vdTextOnly) : paramTitle(now.vdParams);
      },
    },
    clonePlain(params),
  );
}

/** What a panel shows where a choice is gone, or was never made, holds from then on. That is no step of the user's. */
export function settleParams({ vdParams }: GeneratorNode | ParamNode, shown: Partial<GeneratorParams>): void {
  const present: Record<string, unknown> = { ...vdParams };
  const isSettled = Object.entries(shown).every(
    ([name, value]) => JSON.stringify(value) === JSON.stringify(present[name]),
  );
  if (isSettled) return;
  Object.assign(vdParams, shown.model ? fittedToModel({ ...vdParams, ...shown }) : shown);
  queueMicrotask(afterMutation);
}

/** Takes the words over from which a generator makes its pictures. */
export function changePrompt(node: GeneratorNode, vdPrompt: string): void {
  typeFields(node, { vdPrompt });
}

function holderOfParams(id: string): GeneratorNode | ParamNode | null {
  const node = nodeById(id);
  return node && (isGeneratorNode(node) || isParamNode(node)) ? node : null;
}
