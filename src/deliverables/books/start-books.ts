import { registerDownstreamNodes } from '../../canvas/editing/connecting/add-node-menus';
import { registerIslandButton } from '../../canvas/editing/island/acts';
import { deleteEntry } from '../../canvas/editing/menus/common-entries';
import { isComparableNode } from '../../canvas/editing/selection/selection';
import { registerCanvasMenu, registerNodeMenu } from '../../canvas/stage/menu/offers';
import { registerNodeKind } from '../../canvas/stage/node-kinds';
import { say } from '../../canvas/stage/say';
import { selection } from '../../canvas/stage/selection';
import { DESIGN_MODE_VISUAL, designModeOfNode } from '../../generation/recipes/design-modes';
import { registerCommand } from '../../shell/keys/commands';
import { publishOnCanvas } from '../../shell/publishing';
import { canBeInBook, createLayoutNode } from './card/create-layout';
import { layoutKind } from './card/layout-kind';
import { isLayoutNode } from './card/layout-node';
import { openBook } from './card/opening';
import { startShownPages } from './card/shown-page';

const CANVAS_MEMBERS = { createLayoutNode };

declare global {
  interface CanvasMembers extends Readonly<typeof CANVAS_MEMBERS> {}
}

/** Lets the user make proposal books of pictures and furnishing. */
export function startBooks(): void {
  startShownPages();
  registerNodeKind(layoutKind);
  registerCanvasMenu((at) => [
    { section: 'create', id: 'layout', label: '版式输出节点', icon: 'layout', run: () => createLayoutNode(at) },
  ]);
  registerDownstreamNodes((source, at) => [
    {
      section: 'nodes',
      id: 'layout',
      label: designModeOfNode(source) === DESIGN_MODE_VISUAL ? '视觉平面排版' : '版式输出',
      icon: 'layout',
      when: canBeInBook(source),
      run: () => createLayoutNode(at, source),
    },
  ]);
  registerNodeMenu(['image', 'variant', 'generator', 'soft'], (source) => [
    {
      section: 'next',
      id: 'layout',
      label: '新建版式输出节点',
      icon: 'layout',
      run: () => createLayoutNode(null, source),
    },
  ]);
  registerCommand({
    id: 'layout',
    label: '排成方案册',
    icon: 'layout',
    when: () => selection().length > 0 && selection().every(isComparableNode),
    run: () => createLayoutNode(),
  });
  registerIslandButton({ command: 'layout', section: 'more' });
  registerNodeMenu(['layout'], (card) => [
    { section: 'node', id: 'edit', label: '编辑版式输出', run: () => isLayoutNode(card) && openBook(card) },
    {
      section: 'node',
      id: 'export',
      label: '打开排版并导出',
      run() {
        if (!isLayoutNode(card)) return;
        openBook(card);
        say('在排版编辑器中点“导出 PNG”');
      },
    },
    deleteEntry(card, '删除排版节点'),
  ]);
  publishOnCanvas(CANVAS_MEMBERS);
}
