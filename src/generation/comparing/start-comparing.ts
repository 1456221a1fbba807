/*
 * Makes comparing available on the canvas: it registers the node kind, then the ways to create
 * such a node from two pictures, and the menu of the node itself. The command and the downstream
 * entry both end in `createCompareNode`, where the order of the pictures decides which is the
 * reference. Putting the line back to the middle goes through `split`, which finds the node by its
 * id at each call, so that undo and redo work on the node as it is then.
 */
import { registerDownstreamNodes } from '../../canvas/editing/connecting/add-node-menus';
import { registerIslandButton } from '../../canvas/editing/island/island-acts';
import { linkEntry } from '../../canvas/editing/lineage/link-entries';
import { deleteEntry } from '../../canvas/editing/menus/common-entries';
import { selectedPictures } from '../../canvas/editing/selection/selected-media';
import { isComparableNode } from '../../canvas/editing/selection/selection';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { followClear } from '../../canvas/stage/clearing';
import { pushUndoCommand } from '../../canvas/stage/history/history';
import { registerNodeMenu } from '../../canvas/stage/menu/menu-offers';
import { registerNodeKind } from '../../canvas/stage/node-kinds';
import { nodeById } from '../../canvas/stage/node-list';
import { selection } from '../../canvas/stage/selection';
import { registerCommand } from '../../shell/keys/commands';
import { compareKind } from './compare-kind';
import { isCompareNode } from './compare-node';
import { closeComparePanel } from './compare-viewer';
import { followComparedMakers } from './compared-inputs';
import { createCompareNode } from './create-compare';
import { startFullscreen } from './fullscreen';
import { setCompareSplit, startSplitDrag } from './split-drag';

/** Lets the user look at one picture through another one. */
export function startComparing(): void {
  registerNodeKind(compareKind);
  followComparedMakers();
  startFullscreen();
  startSplitDrag();
  // The pictures of another project are not in it.
  followClear(closeComparePanel);
  registerCommand({
    id: 'compare',
    label: '对比',
    icon: 'compare',
    when: () => selection().length === 2 && selection().every(isComparableNode),
    // The selection is read again at this moment, and its order is kept: the first picture becomes
    // the reference, the second the generated one.
    run: () => createCompareNode(...selection()),
  });
  registerIslandButton({ command: 'compare', section: 'choose', before: 'star' });
  registerDownstreamNodes((source) => {
    // Read when the entries are asked for. `run` below holds on to this pair, even if the
    // selection changes before the click.
    const [reference, generated] = selectedPictures();
    // Of others, nobody has said that they are to be compared.
    const when = isComparableNode(source) && !!generated && selection().includes(source);
    return [
      {
        section: 'compare',
        id: 'compare',
        label: '图像对比',
        when,
        run: () => createCompareNode(reference, generated),
      },
    ];
  });
  const message = '连线显示状态已更新';
  registerNodeMenu([compareKind.type], (card) => [
    linkEntry(card, ['ref'], { name: '参考', message }),
    linkEntry(card, ['gen'], { name: '生成', message }),
    linkEntry(card, ['ref', 'gen'], { name: '两条', message }),
    {
      section: 'content',
      id: 'reset',
      label: '重置中间对比轴',
      run: () => isCompareNode(card) && centreSplit(card.vdId),
    },
    deleteEntry(card, '删除对比节点'),
  ]);
}

function centreSplit(id: string): void {
  const before = split(id);
  // Holds the id and a number, not the node. With the line at 0.3, undo writes 0.3 and redo writes
  // 0.5.
  pushUndoCommand({ undo: () => split(id, before), redo: () => split(id, 0.5) });
  split(id, 0.5);
  afterMutation('对比轴已回到中间');
}

/** Answers where the line was. */
function split(id: string, to?: number): number {
  const card = nodeById(id);
  // Where the node is gone or is of another kind, nothing is written and the middle is answered.
  if (!isCompareNode(card)) return 0.5;
  const before = card.vdCompare.split;
  // Compared with `undefined`, because 0 is a position too and an undo must be able to bring it
  // back.
  if (to !== undefined) setCompareSplit(card, to);
  return before;
}
