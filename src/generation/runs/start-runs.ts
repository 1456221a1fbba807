import { registerRetry } from '../../orders/retrying/retry';
import { isGeneratorNode } from '../generator/generator-node';
import { startActiveRuns } from './active-runs';
import { runGeneratorNode } from './run-generator';

/** Lets generators make their pictures. */
export function startRuns(): void {
  startActiveRuns();
  registerRetry((card, source) => (isGeneratorNode(source) ? () => runGeneratorNode(source, card) : null));
}
