import { command, registerCommand } from '../../../shell/keys/commands';
import { removeEdges } from '../../graph/edge-changes';
import { markEdges, markedEdges } from '../../graph/edges/edge-marks';
import { edgeHitAtWorldPoint } from '../../graph/edges/edges-on-canvas';
import { followConnections, graphStore } from '../../graph/open-graph';
import { afterMutation } from '../../stage/after-mutation';
import { claimPress, suppressNextStageClick } from '../../stage/input/input';
import { nodeById } from '../../stage/node-list';
import { followSelection, selection } from '../../stage/selection';
import { stage } from '../../stage/stage';
import { describeNode } from '../selection/descriptions';
import { setSelection } from '../selection/selection';
import { registerSelectionStatus, updateSelectionInfo } from '../selection/status-line';

/** Edges are selected by a press or a marquee, and disconnected by the keys that delete nodes. */
export function startEdgeSelection(): void {
  claimPress('edge', ({ event, world, target }) => {
    const hit = event.button === 0 && target === stage() && edgeHitAtWorldPoint(world.x, world.y);
    if (!hit) return false;
    suppressNextStageClick();
    selectEdges([hit.id]);
    return true;
  });
  // Whoever selects nodes goes on with them.
  followSelection(clearEdgeSelection);
  followConnections(() => {
    const there = selectedEdges();
    if (there.length < markedEdges('selected').size) markEdges('selected', there);
    updateSelectionInfo();
  });
  registerSelectionStatus(describeEdges);

  registerCommand({
    id: 'disconnect',
    label: '断开连线',
    keys: command('delete')?.keys,
    when: () => selectedEdges().length > 0,
    run: disconnectSelectedEdges,
  });
}

/** The selected edges that are on the canvas. */
export function selectedEdges(): string[] {
  const { edges } = graphStore();
  return [...markedEdges('selected')].filter((id) => edges.has(id));
}

/** Makes these edges the selection, beside the selected nodes with `keepNodes`. */
export function selectEdges(ids: Iterable<string>, keepNodes = false): void {
  if (!keepNodes) setSelection();
  markEdges('selected', ids);
  updateSelectionInfo();
}

export function clearEdgeSelection(): void {
  markEdges('selected');
  updateSelectionInfo();
}

/** Disconnects what the selected edges connect; false when none is selected. Undone, they are selected again. */
export function disconnectSelectedEdges(): boolean {
  const ids = new Set(selectedEdges());
  const count = removeEdges(
    ({ id }) => ids.has(id),
    () => selectEdges(ids),
  );
  if (count > 0) afterMutation(count > 1 ? `已断开 ${count} 条连线` : '已断开连线');
  return count > 0;
}

function describeEdges(): string | undefined {
  const [first, ...others] = selectedEdges();
  const edge = first && graphStore().edges.get(first);
  if (!edge) return undefined;
  const nodes = selection().length;
  if (others.length === 0 && nodes === 0) return `已选中连线 · ${nameOf(edge.from)} → ${nameOf(edge.to)} · Delete 断开`;
  const beside = nodes > 0 ? ` · ${nodes} 个节点` : '';
  return `已选中 ${others.length + 1} 条连线${beside} · Delete 断开连线`;
}

function nameOf(id: string): string {
  const node = nodeById(id);
  return describeNode(node) || id;
}
