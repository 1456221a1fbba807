import { registerRetries } from '../../orders/retrying/retry';
import { hasKey, refuseWithoutKey } from '../controls/ask-for-key';
import { isGeneratorNode } from '../generator/generator-node';
import { runGeneratorNode } from './run-generator';

/** Lets generators make their pictures. */
export function startRuns(): void {
  registerRetries((cards, source) => {
    if (!isGeneratorNode(source)) return null;
    const { engineId } = source.vdParams;
    return { cards, run: () => (hasKey(engineId) ? runGeneratorNode(source, cards) : refuseWithoutKey(engineId)) };
  });
}
