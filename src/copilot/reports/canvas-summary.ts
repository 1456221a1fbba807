import { graphStore } from '../../canvas/graph/open-graph';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { nodeKind } from '../../canvas/stage/node-kinds';
import { canvasNodes } from '../../canvas/stage/node-list';
import { projectScope } from '../../canvas/stage/project-scope';
import { clonePlain } from '../../contract/plain';
import { isLayoutNode, type LayoutNode } from '../../deliverables/books/card/layout-node';
import { shownPage } from '../../deliverables/books/card/shown-page';
import { designModeOfNode } from '../../generation/recipes/design-modes';

/** What of a node's record the summary has, where there is something. */
const TOLD = ['room', 'light', 'soft', 'layout'];

/** The open canvas in few words: its project, its nodes and how they are connected. */
export function canvasSummary() {
  const { project } = projectScope() ?? {};
  return {
    project: project ? { id: project.id, name: project.name, path: project.path } : null,
    nodes: canvasNodes().map(summaryOf),
    edges: clonePlain(graphStore().serialize()),
  };
}

function summaryOf(node: CanvasNode) {
  const { vdId: id, vdType: type } = node;
  const record: Record<string, unknown> = nodeKind(type)?.write(node) ?? {};
  const told = TOLD.flatMap((key) => (record[key] ? [[key, clonePlain(record[key])]] : []));
  const at = { x: Math.round(node.x()), y: Math.round(node.y()) };
  const shown = isLayoutNode(node) && pageOnCard(node);
  return { id, type, designMode: designModeOfNode(node), ...at, ...Object.fromEntries(told), ...shown };
}

/** Which page a book shows, from 0, and how many pages and lists of furnishing it has. */
function pageOnCard(node: LayoutNode) {
  const { page, pages, book } = shownPage(node);
  return { layoutPage: page, layoutPageCount: pages, layoutSoftCount: book.softs.length };
}
