import { invalidatePersistentPanels } from '../../canvas/editing/panels/panels';
import { workOn } from '../../canvas/stage/node-work/node-work';
import { type GeneratorNode, restingWords } from './generator-node';

/** Says how it is with a generator. The next save takes it along. */
export function showStatus(node: GeneratorNode, status: string): void {
  node.vdStatusText = status;
  invalidatePersistentPanels([node]);
}

/** What a generator says of itself: how its run goes, or how the last one went. */
export function generatorStatus(node: GeneratorNode): string {
  return workOn(node)?.words || node.vdStatusText || restingWords(node.vdTextOnly);
}
