import { failureText } from '../../../contract/plain';
import { say } from '../../stage/say';
import { selection } from '../../stage/selection';
import { captureSelectionTemplate, instantiateTemplate } from './templates';

/** Between a node and its copy, in world units. */
const OFFSET = 40;

/** Copies the selected nodes, with the edges among them, a little below and right of where they are. */
export async function duplicateSelection(): Promise<void> {
  const template = captureSelectionTemplate();
  if (!template) return;
  const originals = selection();
  const at = {
    x: originals.reduce((least, node) => Math.min(least, node.x()), Number.POSITIVE_INFINITY) + OFFSET,
    y: originals.reduce((least, node) => Math.min(least, node.y()), Number.POSITIVE_INFINITY) + OFFSET,
  };
  try {
    const copies = await instantiateTemplate(template, at, { label: '已复制节点组' });
    if (!copies.length) say('选中的节点类型暂不支持复制', true);
  } catch (failure) {
    say(`复制失败：${failureText(failure)}`, true);
  }
}
