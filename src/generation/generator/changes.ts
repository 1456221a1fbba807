import { invalidatePersistentPanels } from '../../canvas/editing/panels/panels';
import { workOn } from '../../canvas/stage/node-work/node-work';
import { type GeneratorNode, restingWords } from './generator-node';

/** Says how it is with a generator, and answers what was said before. The next save takes it along. */
export function showStatus(node: GeneratorNode, status: string): string {
  const before = node.vdStatusText;
  node.vdStatusText = status;
  invalidatePersistentPanels([node]);
  return before;
}

/** What a generator says of itself: how its run goes, or how the last one went. */
export function generatorStatus(node: GeneratorNode): string {
  return workOn(node)?.words || node.vdStatusText || restingWords(node.vdTextOnly);
}
