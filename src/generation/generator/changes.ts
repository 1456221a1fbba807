import { afterMutation } from '../../canvas/engine/after-mutation';
import { invalidatePersistentPanels } from '../../canvas/nodes/panels/panels';
import type { GeneratorParams } from '../params/generator-params';
import { type GeneratorNode, generatorTitle } from './generator-node';

/** Sets parameters as the user has chosen them. What the generator makes can be another thing by then, and is called so. */
export function changeGenerator(node: GeneratorNode, params: Partial<GeneratorParams>): void {
  Object.assign(node.vdParams, params);
  node.vdLabel = generatorTitle(node.vdParams, node.vdTextOnly);
  afterMutation();
}

/** Says how it is with a generator. The next save takes it along. */
export function showStatus(node: GeneratorNode, status: string): void {
  node.vdStatusText = status;
  invalidatePersistentPanels([node]);
}
