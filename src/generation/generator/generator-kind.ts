/*
 * Describes generator nodes to the canvas: how one is built, written to a record and shown in a
 * panel.
 */
import type { NodeKind } from '../../canvas/engine/node-kinds';
import { KIND_TRAITS } from '../../canvas/nodes/kind-traits';
import { storedUnlessChanged } from '../../canvas/nodes/stored-record';
import { buildGeneratorNode, describeGenerator, type GeneratorNode } from './generator-node';
import { generatorPanel } from './generator-panel';

export const generatorKind: NodeKind<GeneratorNode> = {
  ...KIND_TRAITS.generator,
  type: 'generator',
  build: buildGeneratorNode,
  write: (node) => storedUnlessChanged(node, describeGenerator(node)),
  // Read at each call, so it follows a change of the parameters.
  engine: ({ vdParams }) => vdParams.engineId,
  panel: generatorPanel,
};
