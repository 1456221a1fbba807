import type { CanvasNode } from '../../stage/canvas-node';
import { say } from '../../stage/say';
import { selection } from '../../stage/selection';
import { isComparableNode, setSelection } from './selection';

/** In the order in which they were selected. */
export function selectedPictures(): CanvasNode[] {
  return selection().filter(isComparableNode);
}

/** The only selected node, when it is a picture. */
export function activeMediaNode(): CanvasNode | null {
  const [node, second] = selection();
  return node && !second && isComparableNode(node) ? node : null;
}

export function selectedMediaId(): string | null {
  return activeMediaNode()?.vdId ?? null;
}

export function hasSelectedMediaForAsset(): boolean {
  return selectedPictures().length > 0;
}

/** The reference and the picture that is compared with it, when just these two are selected. */
export function selectedComparePair(): [reference: CanvasNode, generated: CanvasNode] | null {
  const [reference, generated, third] = selection();
  return reference && generated && !third && [reference, generated].every(isComparableNode)
    ? [reference, generated]
    : null;
}

export function swapCompareSelection(): void {
  const pair = selectedComparePair();
  if (!pair) {
    say('先选两张图片，再交换参考 / 生成顺序', true);
    return;
  }
  setSelection(pair.reverse(), true);
  say('已交换 1↔2 · 当前第 1 张为参考，第 2 张为生成');
}
