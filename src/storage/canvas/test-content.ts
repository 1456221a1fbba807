import { captureNodeGeometry } from '../../canvas/editing/history/geometry';
import { graphStore } from '../../canvas/graph/open-graph';
import { nodeFromTarget, nodeKind } from '../../canvas/stage/node-kinds';
import { nodes } from '../../canvas/stage/node-list';
import { layers } from '../../canvas/stage/stage';
import type { CanvasState, NodeRecord } from '../../contract/canvas-state';

/** For tests: all that undoing and redoing bring back. */
export function content(): unknown {
  return {
    nodes: nodes.map(({ type, sceneNode }) => {
      const { id, x, y, scaleX, scaleY, rotation } = captureNodeGeometry(sceneNode);
      const [source, words] = [sceneNode.vdSourceId ?? '', wordsOf(nodeKind(type)?.write(sceneNode))];
      return {
        id,
        type,
        x: whole(x),
        y: whole(y),
        sx: scaleX,
        sy: scaleY,
        rotation: whole(rotation),
        source,
        ...words,
      };
    }),
    edges: graphStore().serialize(),
  };
}

/** For tests: the same of a stored canvas, without what this version cannot show. */
export function contentOf(state: CanvasState): unknown {
  const shown = new Set(nodes.map(({ id }) => id));
  return {
    nodes: state.nodes
      .filter(({ id }) => shown.has(id))
      .map((record) => {
        const { id, type, x, y, sx = 1, sy = 1, rotation = 0, source = '' } = record;
        return { id, type, x, y, sx, sy, rotation, source, ...wordsOf(record) };
      }),
    edges: state.edges.filter(({ id }) => graphStore().edges.has(id)),
  };
}

/** For tests: the ids of the nodes as they lie over one another, the lowest first. */
export function pile(): string[] {
  return layers().main.children.flatMap((child) => nodeFromTarget(child)?.vdId ?? []);
}

/** For tests: as numbers are stored: 0 has no sign. */
export function whole(value: number): number {
  return Math.round(value) || 0;
}

/** What is written on a node, and ticked there. */
function wordsOf({ label, text, title, noteKind, status, todoDone }: Partial<NodeRecord> = {}) {
  return { label, text, title, noteKind, status, todoDone };
}
