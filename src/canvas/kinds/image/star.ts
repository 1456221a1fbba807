/*
 * Lets the user mark the active picture as final, by a command and an island button that refers to
 * it by id. The mark is `vdStar` on the node, changed through `changeFields`.
 */
import { registerCommand } from '../../../shell/keys/commands';
import { changeFields } from '../../editing/history/fields';
import { registerIslandButton } from '../../editing/island/island-acts';
import { activeMediaNode } from '../../editing/selection/selected-media';
import { isImageNode } from './image-node';

/** The user says which picture is final, and takes it back. */
export function registerStar(): void {
  const isStarred = () => !!activeMediaNode()?.vdStar;
  registerCommand({
    id: 'star',
    // A getter, as the wording depends on which node is active when it is read.
    get label() {
      return isStarred() ? '取消定稿' : '定稿';
    },
    icon: 'star',
    when: () => [activeMediaNode()].some((node) => node && isImageNode(node)),
    isOn: isStarred,
    run: toggleStar,
  });
  registerIslandButton({ command: 'star', section: 'choose' });
}

function toggleStar(): void {
  const node = activeMediaNode();
  if (node) changeFields(node, { vdStar: !node.vdStar }, node.vdStar ? '已取消定稿' : '已设为定稿');
}
