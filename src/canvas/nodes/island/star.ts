/*
 * Marks the selected picture as final through a command that also stands on the island. Label and
 * lit state are read from the node whenever they are asked for, so they follow the selection and
 * an undo without being told.
 */
import { registerCommand } from '../../../shell/keys/commands';
import { afterMutation } from '../../engine/after-mutation';
import { pushUndoCommand } from '../../engine/history/history';
import { nodeIndex } from '../../engine/node-list';
import { redrawAround } from '../../engine/scene/redrawing-nodes';
import { isImageNode } from '../image/image-node';
import { activeMediaNode } from '../selection/selected-media';
import { registerIslandButton } from './acts';

/** The user says which picture is final, and takes it back. */
export function registerStar(): void {
  const isStarred = () => !!activeMediaNode()?.vdStar;
  registerCommand({
    id: 'star',
    get label() {
      return isStarred() ? '取消定稿' : '定稿';
    },
    icon: 'star',
    when: () => [activeMediaNode()].some((node) => node && isImageNode(node)),
    isOn: isStarred,
    run: toggleStar,
  });
  registerIslandButton({ command: 'star', place: 18 });
}

function toggleStar(): void {
  const node = activeMediaNode();
  if (!node) return;
  const { vdId: id, vdStar: before = false } = node;
  // Finds the node by its id on every run, because an undo or redo may come when it is no longer
  // on the canvas; then nothing changes. Both set a fixed value instead of toggling.
  const change = (star: boolean) => {
    const starred = nodeIndex.get(id)?.sceneNode;
    if (!starred) return;
    redrawAround([starred], () => {
      starred.vdStar = star;
    });
  };
  change(!before);
  pushUndoCommand({ undo: () => change(before), redo: () => change(!before) });
  afterMutation(before ? '已取消定稿' : '已设为定稿');
}
