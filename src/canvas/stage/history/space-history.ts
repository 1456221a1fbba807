import { nodes } from '../node-list';
import { type NodeReferences, nodeReferences, setNodeReferences } from '../node-references';
import { currentRoom, setCurrentRoom } from '../state-sections';
import { pushUndoCommand } from './history';

/** Which room is worked in, the room of every node, and by which pictures the rooms go. */
interface SpaceState {
  currentRoom: string;
  nodeRooms: { id: string; room: string }[];
  references: NodeReferences;
}

export function captureSpaceState(): SpaceState {
  return {
    currentRoom: currentRoom(),
    nodeRooms: nodes.map(({ id, sceneNode }) => ({ id, room: sceneNode.vdRoom ?? '' })),
    references: nodeReferences(),
  };
}

/** Makes the change of rooms since `before` one undo step. */
export function pushSpaceCommand(before: SpaceState): void {
  const after = captureSpaceState();
  pushUndoCommand({ undo: () => applySpaceState(before), redo: () => applySpaceState(after) });
}

function applySpaceState(state: SpaceState): void {
  setNodeReferences(state.references);
  setCurrentRoom(state.currentRoom);
  const rooms = new Map(state.nodeRooms.map(({ id, room }) => [id, room]));
  for (const { id, sceneNode } of nodes) sceneNode.vdRoom = rooms.get(id) ?? sceneNode.vdRoom;
}
