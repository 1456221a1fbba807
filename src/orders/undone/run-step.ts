import {
  beginCreationCapture,
  type CreationCapture,
  commitCreationCapture,
} from '../../canvas/editing/history/creation';
import { nodeKind } from '../../canvas/stage/node-kinds';
import { nodeById } from '../../canvas/stage/node-list';
import { isErrorNode } from '../failed/error-node';
import type { Try } from '../retrying/asked-again';
import { forgetUndone, keepUndone } from './undone-results';

/**
 * Pictures are ordered that come as one undo step. It stands where they were ordered: whatever the user has done since then is
 * undone before it.
 */
export function beginRunStep(): CreationCapture {
  const capture = beginCreationCapture();
  capture.moment = capture.begun;
  return capture;
}

/**
 * All that was ordered has come, or never will. Undone, it is still in the list of pictures, and the cards of the `tries` are
 * there again. `tell` hears of each undo and redo: what has made the pictures says how many there are.
 */
export function commitRunStep(
  capture: CreationCapture,
  label: string,
  tries: readonly Try[] = [],
  tell?: (isUndone: boolean) => void,
): void {
  const { scope, own } = capture;
  if (!scope) return;
  const count = [...own].filter((id) => !isErrorNode(nodeById(id))).length;
  commitCreationCapture(capture, label, {
    undone: count ? `已撤销生成：${count} 张图片离开画布，仍可从图片列表放回` : undefined,
    leave() {
      tell?.(true);
      const back = Promise.all(tries.map((each) => each.comeBack()));
      keepUndone(
        scope,
        [...own].flatMap((id) => {
          const node = nodeById(id);
          return (node && !isErrorNode(node) && nodeKind(node.vdType)?.write(node)) || [];
        }),
      );
      return back;
    },
    comeBack() {
      tell?.(false);
      forgetUndone(scope, own);
    },
  });
}
