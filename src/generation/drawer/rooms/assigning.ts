import { isComparableNode } from '../../../canvas/editing/selection/selection';
import { isGroupNode, mergedPictures, withMembers } from '../../../canvas/kinds/groups/group-node';
import { afterMutation } from '../../../canvas/stage/after-mutation';
import type { CanvasNode } from '../../../canvas/stage/canvas-node';
import { captureSpaceState, pushSpaceCommand } from '../../../canvas/stage/history/space-history';
import { canvasNodes } from '../../../canvas/stage/node-list';
import { nodeReferences, setNodeReferences } from '../../../canvas/stage/node-references';
import { redrawAround } from '../../../canvas/stage/scene/redrawing-nodes';
import { setCurrentRoom } from '../../../canvas/stage/state-sections';
import { DESIGN_MODE_CONCEPT, designModeOfNode } from '../../recipes/design-modes';
import { originOf, showsRoom } from '../../results/origin';
import { roomReference } from './room-references';

/**
 * These nodes belong to a room from now on, and so does what shows the same, as far as it was with them, or in no room; it is
 * worked in.
 */
export function applyRoomToSelection(listed: readonly CanvasNode[], room: string): void {
  if (!listed.length) return;
  const before = captureSpaceState();
  const leaving = listed.flatMap(withMembers);
  const left = new Set(leaving.flatMap((node) => node.room || []));
  const rooms = new Map(leaving.map((node) => [node.id, node.room]));
  const isWith = ({ vdRoom }: CanvasNode, { vdId }: CanvasNode) =>
    rooms.has(vdId) && (!vdRoom || vdRoom === rooms.get(vdId));
  const made = canvasNodes().filter(
    (node) => isComparableNode(node) && showingTheSame(node).some((from) => isWith(node, from)),
  );
  const moving = new Set([...listed, ...made]);
  const [only = ''] = left;
  // Cards of materials or generators have a room, too, and nothing to do with its reference.
  const staying = canvasNodes().filter((node) => !moving.has(node) && (isComparableNode(node) || isGroupNode(node)));
  const isLeftEmpty = !staying.flatMap(withMembers).some((node) => node.room === only);
  if (left.size === 1 && isLeftEmpty) moveReference(only, room);
  redrawAround(moving, () => {
    for (const node of moving) node.vdRoom = room;
  });
  setCurrentRoom(room);
  pushSpaceCommand(before);
  const pictures = [...moving].reduce((sum, node) => sum + (isGroupNode(node) ? mergedPictures(node).length : 1), 0);
  afterMutation(`已设置空间：${room}（${pictures} 张）`);
}

/** A picture, and what has led to it. A view of a concept was often drawn from the plan of a whole flat. */
function showingTheSame(picture: CanvasNode): readonly CanvasNode[] {
  const { way } = originOf(picture);
  const first = way.findLastIndex((each) => designModeOfNode(each) === DESIGN_MODE_CONCEPT);
  const before = way[first + 1];
  return first < 0 || (before && showsRoom(before)) ? way : way.slice(0, first + 1);
}

/** The results in a room go by no picture any more. */
export function clearRoomRef(room: string): void {
  const reference = roomReference(room);
  if (!reference) return;
  const before = captureSpaceState();
  const { anchor, rooms } = nodeReferences();
  const { [room]: _cleared, ...others } = rooms;
  setNodeReferences({ anchor: anchor === reference.nodeId ? null : anchor, rooms: others });
  pushSpaceCommand(before);
  afterMutation(`已清除「${room}」空间参考`);
}

/** A room that is renamed, as all of it moves, keeps its reference, unless the new name has one of its own. */
function moveReference(from: string, to: string): void {
  if (from === to || !roomReference(from) || roomReference(to)) return;
  const { anchor, rooms } = nodeReferences();
  const { [from]: moved, ...others } = rooms;
  setNodeReferences({ anchor, rooms: { ...others, [to]: moved } });
}
