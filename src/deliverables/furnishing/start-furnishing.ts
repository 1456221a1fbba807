import { deleteEntry } from '../../canvas/editing/menus/common-entries';
import { registerNodeMenu } from '../../canvas/stage/menu/menu-offers';
import { registerNodeKind } from '../../canvas/stage/node-kinds';
import { nodeById } from '../../canvas/stage/node-list';
import { say } from '../../canvas/stage/say';
import { publishOnCanvas } from '../../shell/publishing';
import { createSoftNode } from './create-soft';
import { openSoftEditor } from './editor/open-furnishing-editor';
import { startExtraction } from './extraction/extract';
import { softKind } from './soft-kind';
import { isSoftNode } from './soft-node';

const CANVAS_MEMBERS = { createSoftNode, openSoftEditor, openSoftEditorById };

declare global {
  interface CanvasMembers extends Readonly<typeof CANVAS_MEMBERS> {}
}

/** Lets the user list what can be bought of the rooms in their pictures. */
export function startFurnishing(): void {
  registerNodeKind(softKind);
  startExtraction();
  registerNodeMenu([softKind.type], (node) => [
    { section: 'node', id: 'edit', label: '编辑软装提取与选品', run: () => openSoftEditorById(node.vdId) },
    {
      section: 'node',
      id: 'export',
      label: '打开清单并导出',
      run() {
        openSoftEditorById(node.vdId);
        say('在软装编辑器中点“导出 CSV”或“导出 JSON”');
      },
    },
    deleteEntry(node, '删除软装节点'),
  ]);
  publishOnCanvas(CANVAS_MEMBERS);
}

function openSoftEditorById(id: string): void {
  const node = nodeById(id);
  if (isSoftNode(node)) openSoftEditor(node);
}
