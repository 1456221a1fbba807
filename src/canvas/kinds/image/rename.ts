import { html } from 'lit-html';
import { logBoot } from '../../../shell/boot-log';
import { changeFields } from '../../editing/history/fields';
import { openNodeEditor } from '../../editing/writing/node-editor';
import type { CanvasNode } from '../../stage/canvas-node';
import { registerNodeMenu } from '../../stage/menu/menu-offers';
import { nodeKind } from '../../stage/node-kinds';
import { nodeById } from '../../stage/node-list';
import { type ImageNode, isImageNode, pictureName } from './image-node';

/** Lets the user call a node something else. */
export function renameNode(node: CanvasNode): void {
  const { vdId: id, vdLabel = '' } = node;
  // What the user sees can be the name of its file.
  const before = nodeKind(node.vdType)?.pictures?.listed?.(node)?.title || vdLabel;
  logBoot(`renameNode 打开: ${id}`);
  openNodeEditor(node, {
    label: '重命名',
    fields: html`<input class="field" name="label" .value=${before} aria-label="名称" autocomplete="off" autofocus />`,
    saveLabel: '确定',
    above: 54,
    draft: (record, { label = '' }) => ({ ...record, label: label.trim() || vdLabel }),
    save({ label = '' }) {
      const after = label.trim();
      logBoot(`renameNode 提交: ${id}`);
      const renamed = nodeById(id);
      if (after && after !== before && renamed)
        changeFields<ImageNode | CanvasNode>(renamed, named(renamed, after), '已重命名');
    },
  });
}

/** A picture with a name that many have by themselves would go on being called like its file. */
function named(node: CanvasNode, vdLabel: string): Partial<ImageNode> {
  const isSeen = !isImageNode(node) || pictureName({ vdLabel, vdFileName: node.vdFileName }) === vdLabel;
  return isSeen ? { vdLabel } : { vdLabel, vdFileName: '' };
}

/** Lets the user rename pictures from their menu. */
export function startRenaming(): void {
  registerNodeMenu(['image'], (node) => [
    { section: 'node', id: 'rename', label: '重命名', run: () => renameNode(node) },
  ]);
}
