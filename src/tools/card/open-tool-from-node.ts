/*
 * Opens a card's editor on its source picture, or says why it can't. A missing picture is reported
 * before a missing editor, so an unknown tool without a picture gets the message about the
 * picture.
 */
import { select } from '../../canvas/editing/selection/selection';
import { say } from '../../canvas/stage/say';
import type { ToolNode } from '../tool-node';
import { saidOfSource, sourceOf } from '../tool-source';
import { toolEditor } from '../tools';

/** Opens a tool large, on the picture that its card shows. */
export function openToolFromNode(card: ToolNode): void {
  const source = sourceOf(card);
  const open = toolEditor(card);
  if (!source) say(saidOfSource(card) || '这个工具节点的来源图片已不存在', true);
  else if (!open) say('这个工作台节点类型暂不支持打开', true);
  else {
    // A node that is off the canvas has no stage and can't be selected, but the editor still opens
    // on it.
    if (source.getStage()) select(source);
    open(card, source);
  }
}
