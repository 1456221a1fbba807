/*
 * Connects the materials of rooms to the rest of the canvas in one call that registers callbacks
 * and starts the store and the recognition. The callbacks written here keep nothing themselves:
 * they go from a node to its room name, and from that name to the stored set, whenever they are
 * asked, so a renamed room or a changed material is seen at the next call.
 */
import { deleteEntry } from '../canvas/editing/menus/common-entries';
import { registerNodeMenu } from '../canvas/stage/menu/menu-offers';
import { registerNodeKind } from '../canvas/stage/node-kinds';
import { canvasNodes } from '../canvas/stage/node-list';
import { registerRoomMaterials } from '../generation/drawer/rooms/room-materials';
import { registerGeneratorInputs } from '../generation/inputs';
import { loadVisionConfig } from '../providers/vision';
import { publishOnCanvas } from '../shell/publishing';
import { createMaterialNode, editMaterials, openMaterialForSelection, openMaterials } from './panel/create-material';
import { materialKind } from './panel/material-kind';
import { isMaterialNode, materialReferenceNodes, roomOf } from './panel/material-node';
import { assignAssetImagesToMaterialSlot } from './panel/references';
import { materialNames } from './pictures/prompt';
import { sentMaterials } from './pictures/sent-materials';
import { startRecognition } from './recognition/room-answer';
import { namedMaterials } from './store/entries';
import { materialsForRoom, startMaterialStore } from './store/store';

/** Between a material node and another one that is made from its menu, in world units. */
const GAP = 20;

const CANVAS_MEMBERS = {
  createMaterialNode,
  openMaterialForSelection,
  assignAssetImagesToMaterialSlot,
  getVisionConfig: loadVisionConfig,
};

declare global {
  // Taken from the object itself, so a member added there is typed here without a second list.
  interface CanvasMembers extends Readonly<typeof CANVAS_MEMBERS> {}
}

/** Lets the user say what the surfaces of rooms are made of, which generators then take over. */
export function startSurfaces(): void {
  startMaterialStore();
  // Answers left from an earlier session are passed over if their step has no reading when the
  // project becomes ready.
  startRecognition();
  registerNodeKind(materialKind);
  registerGeneratorInputs({
    materialRoom: (source) => (isMaterialNode(source) ? roomOf(source) : ''),
    materials: sentMaterials,
    materialNames: (room) => materialNames(materialsForRoom(room) ?? {}),
  });
  registerRoomMaterials({
    count: (room) => namedMaterials(materialsForRoom(room)),
    open: openMaterials,
    seenIn(picture) {
      // The first node that refers to the picture decides, even if nodes of other rooms do so too.
      const node = canvasNodes().find((each) => isMaterialNode(each) && materialReferenceNodes(each).includes(picture));
      return node && roomOf(node);
    },
  });
  registerNodeMenu(['material'], (node) => {
    if (!isMaterialNode(node)) return [];
    // Beside a node at x 100 that is 300 wide, the new one stands at 420. Both name one room, so
    // they share its set.
    const another = () => createMaterialNode(roomOf(node), { x: node.x() + node.width() + GAP, y: node.y() });
    return [
      { section: 'node', id: 'edit', label: '编辑空间材质', run: () => editMaterials(node) },
      { section: 'next', id: 'node', label: '再建一个材质节点', run: another },
      deleteEntry(node, '删除材质节点'),
    ];
  });
  publishOnCanvas(CANVAS_MEMBERS);
}
