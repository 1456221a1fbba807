import { nodes } from '../node-list';
import { currentRoom, resetSections, setCurrentRoom } from '../state-sections';
import { pushUndoCommand } from './history';

/** Which room is worked in, and the room of every node. */
interface SpaceState {
  currentRoom: string;
  nodeRooms: { id: string; room: string }[];
}

export function captureSpaceState(): SpaceState {
  return {
    currentRoom: currentRoom(),
    nodeRooms: nodes.map(({ id, sceneNode }) => ({ id, room: sceneNode.vdRoom ?? '' })),
  };
}

/** Makes the change of rooms since `before` one undo step. */
export function pushSpaceCommand(before: SpaceState): void {
  const after = captureSpaceState();
  pushUndoCommand({ undo: () => applySpaceState(before), redo: () => applySpaceState(after) });
}

/** The style anchor and the rooms' references belong to one assignment of rooms, so they go with it. */
function applySpaceState(state: SpaceState): void {
  resetSections(['anchor', 'rooms']);
  setCurrentRoom(state.currentRoom);
  const rooms = new Map(state.nodeRooms.map(({ id, room }) => [id, room]));
  for (const { id, sceneNode } of nodes) sceneNode.vdRoom = rooms.get(id) ?? sceneNode.vdRoom;
}
