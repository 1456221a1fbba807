/*
 * Wires books into the canvas at start: the node kind, its menu, its creation function and the way
 * finished work reaches a book. Once a node's work is over, the layout nodes it feeds take its
 * results, so a book fills up without being opened.
 */
import { deleteEntry } from '../../canvas/editing/menus/common-entries';
import { fedBy } from '../../canvas/graph/connected';
import { registerNodeMenu } from '../../canvas/stage/menu/menu-offers';
import { registerNodeKind } from '../../canvas/stage/node-kinds';
import { nodeById } from '../../canvas/stage/node-list';
import { followNodeWork, workOn } from '../../canvas/stage/node-work/node-work';
import { say } from '../../canvas/stage/say';
import { publishOnCanvas } from '../../shell/publishing';
import { takeResults } from './card/connected-items';
import { createLayoutNode } from './card/create-layout';
import { layoutKind } from './card/layout-kind';
import { isLayoutNode } from './card/layout-node';
import { openBook } from './card/open-book';
import { startShownPages } from './card/shown-page';

/**
 * One object serves as the type that is merged into `CanvasMembers` and as the value that
 * `startBooks` publishes, so the two cannot drift apart.
 */
const CANVAS_MEMBERS = { createLayoutNode };

declare global {
  interface CanvasMembers extends Readonly<typeof CANVAS_MEMBERS> {}
}

/** Lets the user make proposal books of pictures and furnishing. */
export function startBooks(): void {
  startShownPages();
  registerNodeKind(layoutKind);
  // A node that has gone, or that still has work on it, is passed over; books take results only
  // from nodes at rest.
  followNodeWork(({ nodeId }) => {
    const node = nodeById(nodeId);
    if (!node || workOn(node)) return;
    for (const fed of fedBy(node)) if (isLayoutNode(fed)) takeResults(fed);
  });
  registerNodeMenu([layoutKind.type], (card) => [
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
