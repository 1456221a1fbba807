import { nodes } from '../../canvas/stage/node-list';
import { randomBase36 } from '../../contract/ids';

/** An id for a new node. Several can be made within a millisecond: it is drawn again while it is taken. */
export function newNodeId(prefix: string): string {
  const isTaken = (wanted: string) => nodes.some(({ id }) => id === wanted);
  let id: string;
  do id = prefix + Date.now().toString(36) + randomBase36(2);
  while (isTaken(id));
  return id;
}
