/*
 * Connects lights with the rest of the canvas: registers the node kind, hands the settings to
 * generators as their `light` input, and offers menu entries that create, edit and delete lights.
 * Nothing takes effect until startLight is called.
 */
import { deleteEntry } from '../../canvas/editing/menus/common-entries';
import { revealPersistentNodePanelIfClipped } from '../../canvas/editing/panels/reveal';
import { select } from '../../canvas/editing/selection/selection';
import { graphNodePortTypes } from '../../canvas/graph/node-ports';
import { registerNodeMenu } from '../../canvas/stage/menu/menu-offers';
import { registerNodeKind } from '../../canvas/stage/node-kinds';
import { PORT } from '../../canvas/stage/port-types';
import { registerGeneratorInputs } from '../../generation/inputs';
import { publishOnCanvas } from '../../shell/publishing';
import { assignAssetImagesToLightExterior } from './asset-pictures';
import { createLightNode } from './create-light';
import { lightKind } from './light-kind';
import { isLightNode } from './light-node';
import { givenLight } from './light-settings';

/** Between the left edges of a light and of what stands on its right, in world units. */
const BESIDE_GENERATOR = 380;
/**
 * A light is 320 wide, so this leaves a gap of 40, and the 380 beside a generator one of 60.
 */
const BESIDE_LIGHT = 360;

const CANVAS_MEMBERS = { createLightNode, assignAssetImagesToLightExterior };

declare global {
  // Derived from the object that is published, so types and members cannot drift apart.
  interface CanvasMembers extends Readonly<typeof CANVAS_MEMBERS> {}
}

/** Lets the user say how the rooms are lit that generators make. */
export function startLight(): void {
  registerNodeKind(lightKind);
  // Any other kind of source yields undefined, so it contributes no light.
  registerGeneratorInputs({ light: (source) => (isLightNode(source) ? givenLight(source.vdLight) : undefined) });
  registerNodeMenu(['generator'], (generator) => [
    {
      section: 'node',
      id: 'light',
      label: '添加光影参数节点',
      when: graphNodePortTypes(generator, 'in').includes(PORT.LIGHT),
      // Passing the generator also connects the new light with it, in the same undo step.
      run: () => createLightNode({ x: generator.x() - BESIDE_GENERATOR, y: generator.y() + 24 }, generator),
    },
  ]);
  registerNodeMenu(['light'], (node) => [
    {
      section: 'node',
      id: 'edit',
      label: '编辑光影参数',
      run() {
        select(node);
        revealPersistentNodePanelIfClipped(node);
      },
    },
    {
      section: 'next',
      id: 'node',
      label: '再建一个光影节点',
      // Gets only a position, so the new light is neither connected nor given this one's settings.
      run: () => createLightNode({ x: node.x() + BESIDE_LIGHT, y: node.y() }),
    },
    deleteEntry(node, '删除光影节点'),
  ]);
  publishOnCanvas(CANVAS_MEMBERS);
}
