import { followersOf } from '../../contract/followers';
import { resetCanvasInputState } from './input/input';
import { nodeFromTarget } from './node-kinds';
import { nodes, rebuildNodeIndex } from './node-list';
import { changeSelection, selection } from './selection';
import { layers, transformer } from './stage';

const clearing = followersOf('the clearing of the canvas');

/** `run` takes away what lives beside the nodes: the selection, badges, things waiting to be drawn. */
export const followClear = clearing.follow;

/** Takes every node, the selection and every gesture off the canvas, for a project switch or a restore. */
export function clearScene(): void {
  resetCanvasInputState();
  if (selection().length > 0) changeSelection([]);
  clearing.tell();
  transformer().nodes([]);
  // One by one, each node would number all the others anew when it leaves the layer.
  const { main } = layers();
  const staying = main.getChildren((child) => !nodeFromTarget(child));
  main.removeChildren();
  for (const { sceneNode } of nodes.splice(0)) sceneNode.destroy();
  if (staying.length > 0) main.add(...staying);
  rebuildNodeIndex();
  main.batchDraw();
}
