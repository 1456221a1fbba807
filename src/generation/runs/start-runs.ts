import { registerRetries } from '../../orders/retrying/retry';
import { isGeneratorNode } from '../generator/generator-node';
import { runGeneratorNode } from './run-generator';

/** Lets generators make their pictures. */
export function startRuns(): void {
  registerRetries((cards, source) =>
    isGeneratorNode(source) ? { cards, run: () => runGeneratorNode(source, cards) } : null,
  );
}
