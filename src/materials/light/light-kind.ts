import { cardRecord } from '../../canvas/cards/card';
import { KIND_TRAITS } from '../../canvas/cards/kind-traits';
import { keepStored, storedUnlessChanged } from '../../canvas/cards/stored-record';
import { buildPanelNode } from '../../canvas/editing/panels/panel-node';
import type { NodeKind } from '../../canvas/stage/node-kinds';
import type { NodeRecord } from '../../contract/canvas-state';
import { clonePlain } from '../../contract/plain';
import { DESIGN_MODE_VISUAL } from '../../generation/recipes/design-modes';
import { originOf } from '../../generation/results/origin';
import type { LightNode } from './light-node';
import { lightPanel } from './light-panel';
import { lightSummary, storedLight } from './light-settings';
import { takeWindowPicture } from './taking-pictures';

export const lightKind: NodeKind<LightNode> = {
  ...KIND_TRAITS.light,
  type: 'light',
  build: buildLightGroup,
  write: (node) => storedUnlessChanged(node, recordOf(node)),
  create: {
    label: '光影参数',
    icon: 'light',
    after: 'material',
    // Pictures for graphic design have no rooms.
    suits: (other) => originOf(other).mode !== DESIGN_MODE_VISUAL,
  },
  panel: lightPanel,
  takePictures: takeWindowPicture,
  // A file that is let go elsewhere on the panel need not be meant for the windows.
  hasRoomForPictures: (_node, zone) => zone !== '',
  words: {
    describe(node) {
      const short = `光影参数 · ${lightSummary(node)}`;
      return {
        short,
        full: `${short} · 色温 / 强度 / 阴影柔度 / 光源方向`,
        status: '光影参数节点 · 直接在节点内调整参数',
      };
    },
  },
};

/** Puts a light on the canvas, whether it is new or stored. */
function buildLightGroup(record: NodeRecord): LightNode {
  const { id, type, x, y, stack } = record;
  // It is always as large as its panel, and never turned.
  const node = buildPanelNode({ id, type, x, y, stack }, { vdLight: storedLight(record.light), vdLabel: '光影参数' });
  keepStored(node, record, recordOf(node));
  return node;
}

function recordOf(node: LightNode): NodeRecord {
  return { ...cardRecord(node), light: clonePlain(node.vdLight) };
}
