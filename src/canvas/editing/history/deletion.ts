import { isWorkedOn } from '../../../shell/lasting-work';
import { afterMutation } from '../../stage/after-mutation';
import { pushUndo, pushUndoCommand } from '../../stage/history/history';
import { resetCanvasInputState } from '../../stage/input/input';
import { projectScope } from '../../stage/project-scope';
import { selection } from '../../stage/selection';
import { discardNodes, presenceOf } from './detached';

/**
 * More nodes than these are not kept alive for an undo: the whole canvas is written down instead, unless something is still
 * being made for it, of which it would hold some and not the rest.
 */
const MOST_KEPT = 5000;

/** Deletes the selected nodes as one step that can be undone. */
export function deleteSelectionReversible(): void {
  // A node may be in the middle of a drag: its move is a step of its own.
  resetCanvasInputState();
  const ids = new Set(selection().map((node) => node.vdId));
  if (!ids.size) return;
  if (ids.size > MOST_KEPT && !isWorkedOn(projectScope())) {
    pushUndo();
    discardNodes(ids);
    afterMutation('已删除（超过 5000 个节点，使用快照撤销）');
  } else {
    deleteNodes(ids);
    afterMutation('已删除（Ctrl+Z 可恢复）');
  }
}

/** Takes nodes off the canvas as one undo step; the caller ends the change. */
export function deleteNodes(ids: ReadonlySet<string>): void {
  const { takeOff, putBack, dispose } = presenceOf(ids);
  takeOff();
  pushUndoCommand({ undo: putBack, redo: takeOff, dispose });
}
