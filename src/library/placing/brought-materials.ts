import { text } from '../../canvas/cards/record-fields';
import { currentRoom } from '../../canvas/stage/state-sections';
import type { Asset } from '../../contract/library';
import { isRecord } from '../../contract/plain';
import { bringMaterials, UNNAMED_ROOM } from '../../materials/store/store';

type Graph = NonNullable<Asset['graph']>;

/**
 * Brings the materials of a workflow, also of its merged nodes, into the project. Answers the workflow with the rooms that have
 * them now, and where these are others than it was made with.
 */
export function withMaterials(graph: Graph) {
  const brought: ReturnType<typeof bringMaterials>[] = [];
  const moved = new Map<string, string>();
  const placed: Graph = JSON.parse(JSON.stringify(graph), (_key, value: unknown) => {
    if (!isRecord(value) || value.type !== 'material' || !isRecord(value.materials)) return value;
    const wanted = text(value.room)?.trim() || currentRoom() || UNNAMED_ROOM;
    const materials = bringMaterials(wanted, value.materials);
    brought.push(materials);
    if (materials.room !== wanted) moved.set(wanted, materials.room);
    return { ...value, room: materials.room };
  });
  const leave = () => {
    for (const materials of brought) materials.leave();
  };
  const comeBack = () => {
    for (const materials of brought) materials.comeBack();
  };
  return { placed, moved, leave, comeBack };
}
