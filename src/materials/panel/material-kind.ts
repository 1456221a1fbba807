/*
 * Tells the canvas how a material node is built, stored, copied, created and described. The
 * materials belong to the room in the store, and the node's own record just names that room. When
 * a node is carried elsewhere, its materials travel beside the record; building the node takes
 * them out again and offers them to the store under the room's name.
 */
import { cardRecord } from '../../canvas/cards/card';
import { KIND_TRAITS } from '../../canvas/cards/kind-traits';
import { text } from '../../canvas/cards/record-fields';
import { keepStored, storedUnlessChanged, writeAnew } from '../../canvas/cards/stored-record';
import { buildPanelNode } from '../../canvas/editing/panels/panel-node';
import type { NodeKind } from '../../canvas/stage/node-kinds';
import { isAnchor } from '../../canvas/stage/node-references';
import { currentRoom } from '../../canvas/stage/state-sections';
import type { NodeRecord } from '../../contract/canvas-state';
import { DESIGN_MODE_VISUAL } from '../../generation/recipes/design-modes';
import { originOf } from '../../generation/results/origin';
import { recogniseSoon } from '../recognition/recognise';
import { keepHint } from '../recognition/room-answer';
import { namedMaterials } from '../store/entries';
import { adoptMaterials, materialsForRoom, storedSet, UNNAMED_ROOM } from '../store/store';
import { askRoom } from './ask-room';
import { materialFace } from './material-card';
import { type MaterialNode, roomOf } from './material-node';
import { materialPanel } from './material-panel';
import { takeReference } from './references';

export const materialKind: NodeKind<MaterialNode> = {
  ...KIND_TRAITS.material,
  type: 'material',
  build: buildMaterialGroup,
  write: (node) => storedUnlessChanged(node, recordOf(node)),
  carried: ({ room }) => ({ materials: storedSet(text(room) ?? '') }),
  create: {
    label: '空间材质',
    icon: 'material',
    after: 'note',
    isMadeAlone: true,
    // Pictures for graphic design have no rooms.
    suits: (other) => originOf(other).mode !== DESIGN_MODE_VISUAL,
    // The user is asked only where no room is given, and an empty answer gives null in place of a
    // record.
    record: async (_from, room) => {
      const named = room || (await askRoom());
      return named ? { room: named } : null;
    },
  },
  mark: (node) => (isAnchor(node) ? 'anchor' : undefined),
  panel: materialPanel,
  takePictures: takeReference,
  graph: {
    // Recognition starts by itself only for an input at the reference port, and only when isAsked
    // is set.
    inputAdded: (node, { port }, isAsked) => {
      if (port === 'reference' && isAsked) recogniseSoon(node);
    },
  },
  words: {
    describe(node) {
      const room = roomOf(node);
      const short = `空间材质 · ${room} · ${namedMaterials(materialsForRoom(room))} 项`;
      return {
        short,
        full: `${short} · 地面 / 墙面 / 柜体 / 吊顶基准`,
        status: '空间材质节点 · 直接在节点内设置材质',
      };
    },
  },
  work: {
    keepWords: keepHint,
  },
};

/** Puts a material node on the canvas, whether it is new, stored, or a copy from another project with its materials. */
function buildMaterialGroup({ materials, ...record }: NodeRecord): MaterialNode {
  const { id, type, x, y, stack } = record;
  const stored = text(record.room)?.trim();
  // A blank or missing room falls back to the current one, and then to the name for rooms without
  // any.
  const vdRoom = stored || currentRoom() || UNNAMED_ROOM;
  // A room that has materials keeps them: when a copy brings terrazzo to a room whose floor is
  // marble, the floor stays marble.
  adoptMaterials(vdRoom, materials);
  // It is always as large as its panel, and never turned.
  const node: MaterialNode = buildPanelNode({ id, type, x, y, stack }, { vdRoom }, materialFace);
  // The materials have been taken out of this record, so they aren't written back with the node
  // and can't compete with those in the store.
  keepStored(node, record, recordOf(node));
  // Later, the current room can be another one.
  if (!stored) writeAnew(node);
  return node;
}

function recordOf(node: MaterialNode): NodeRecord {
  return { ...cardRecord(node), room: node.vdRoom };
}
