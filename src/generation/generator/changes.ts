import { invalidatePersistentPanels } from '../../canvas/editing/panels/panels';
import type { GeneratorNode } from './generator-node';

/** Says how it is with a generator. The next save takes it along. */
export function showStatus(node: GeneratorNode, status: string): void {
  node.vdStatusText = status;
  invalidatePersistentPanels([node]);
}
