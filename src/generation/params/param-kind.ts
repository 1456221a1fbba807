/*
 * Turns a stored record into a parameter node on the canvas, and such a node back into a record.
 * Both ways go through the same description of the node, so what is kept at loading has the same
 * form as what is handed over at writing.
 */
import type { NodeKind } from '../../canvas/engine/node-kinds';
import { KIND_TRAITS } from '../../canvas/nodes/kind-traits';
import { buildPanelNode } from '../../canvas/nodes/panels/panel-node';
import { filled } from '../../canvas/nodes/record-fields';
import { keepStored, storedUnlessChanged } from '../../canvas/nodes/stored-record';
import type { NodeRecord } from '../../contract/canvas-state';
import { clonePlain, isRecord } from '../../contract/plain';
import type { GeneratorParams } from './generator-params';
import type { ParamNode } from './param-node';
import { paramPanel, paramTitle } from './param-panel';

export const paramKind: NodeKind<ParamNode> = {
  ...KIND_TRAITS.param,
  type: 'param',

  build(record) {
    // A record whose params are missing or of another shape still gives a node, one that sets
    // nothing.
    const vdParams: Partial<GeneratorParams> = isRecord(record.params) ? clonePlain(record.params) : {};
    const node = buildPanelNode(record, { vdParams, vdLabel: paramTitle(vdParams) });
    keepStored(node, record, describe(node));
    return node;
  },

  write: (node) => storedUnlessChanged(node, describe(node)),

  panel: paramPanel,
};

/**
 * Positions are rounded to whole units: a node at x 10.4 is described at 10.
 */
function describe(node: ParamNode): NodeRecord {
  return {
    id: node.vdId,
    type: node.vdType,
    x: Math.round(node.x()),
    y: Math.round(node.y()),
    params: clonePlain(node.vdParams),
    ...filled({ stack: node.vdStack }),
  };
}
