import { registerRetry } from '../../orders/retrying/retry';
import { isGeneratorNode } from '../generator/generator-node';
import { runGeneratorNode } from './run-generator';

/** Lets generators make their pictures. */
export function startRuns(): void {
  registerRetry((card, source) => (isGeneratorNode(source) ? () => runGeneratorNode(source, card) : null));
}
