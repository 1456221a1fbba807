import { randomBase36 } from '../../../contract/ids';
import { clonePlain } from '../../../contract/plain';
import { templateOfNodes } from '../../editing/copies/templates';
import { select } from '../../editing/selection/selection';
import { saveNodeEditors } from '../../editing/writing/node-editor';
import { collapsedBoundaryEdges, collapsedInternalEdges } from '../../graph/core';
import { restoreGraphEdges } from '../../graph/open-graph';
import { afterMutation } from '../../stage/after-mutation';
import { COLLAPSED_H, COLLAPSED_W } from '../../stage/constants';
import { resetCanvasInputState } from '../../stage/input/input';
import { mediaNodeSource } from '../../stage/media/sources';
import { nodes, rebuildNodeIndex } from '../../stage/node-list';
import { say } from '../../stage/say';
import { selection } from '../../stage/selection';
import { raise } from '../../stage/stacking';
import { fastVisualNodeRect, sharedBox } from '../../stage/view/boxes';
import { moveIntoView } from '../../stage/view/fitting';
import { exchangeSide, pushExchange } from './exchange-members';
import { expandCollapsedCard } from './expand';
import { findFreeWorldSpot } from './free-spot';
import { rebuildCollapsedNode } from './group-card';
import { isGroupNode, proxyEdges, realEdges } from './group-node';
import { collapseTargets } from './members';

/** Merges the selection into one card, or expands the card that is selected. */
export function toggleCollapseSelection(): unknown {
  const chosen = selection();
  const [only] = chosen;
  if (chosen.length === 1 && isGroupNode(only)) return expandCollapsedCard(only);
  const refusal = collapseRefusal();
  if (refusal) say(refusal, true);
  else collapseSelectionToCard();
  return undefined;
}

function collapseRefusal(): string {
  const chosen = selection();
  if (chosen.length === 0) return '先选择要合并的节点，或按 Q 选中一个连通网络';
  if (chosen.some(isGroupNode)) return '请先展开已有的合并节点';
  // Counts the targets and not the selection: one selected node is enough if it stands for a
  // network of two or more.
  return collapseTargets(chosen).length < 2 ? '至少选择两个节点，或选中一个连通的节点网络' : '';
}

function collapseSelectionToCard(): void {
  // A node may be in the middle of a drag: its move is a step of its own.
  resetCanvasInputState();
  const chosen = selection();
  const targets = collapseTargets(chosen);
  // The card takes the place of this member, the first selected one that is really merged.
  const anchor = chosen.find((node) => targets.includes(node)) ?? targets[0];
  if (!anchor) return;
  const ids = new Set(targets.map(({ vdId }) => vdId));
  // The editor goes with its node, and could be closed with the project before that comes back.
  saveNodeEditors(ids);
  // Has to be read before the members are taken off, which withdraws their edges. Those between
  // members go into the template, those that lead outside into the boundary edges.
  const edges = realEdges();
  const template = clonePlain(templateOfNodes(ids, collapsedInternalEdges(edges, ids)));
  const count = template.nodes.length;
  const others = nodes.flatMap(({ id, sceneNode }) => (ids.has(id) ? [] : { id, ...fastVisualNodeRect(sceneNode) }));
  const own = targets.map(fastVisualNodeRect);
  // Nodes that the members already lay on. Expanding does not make the members give way to these.
  const over = others.flatMap((other) => (own.some((box) => sharedBox(box, other)) ? other.id : []));
  const { x, y } = fastVisualNodeRect(anchor);
  const wished = { x: Math.round(x), y: Math.round(y), width: COLLAPSED_W, height: COLLAPSED_H };
  // The members are not among the obstacles, as they are about to leave. The spot found may differ
  // from the wished one, so both are kept in `home`: a card still at its spot sends the members
  // back to the wished place.
  const place = findFreeWorldSpot(wished, others);

  const members = exchangeSide(ids);
  members.takeOff();
  const card = rebuildCollapsedNode({
    id: `clp${Date.now().toString(36)}${randomBase36(3)}`,
    type: 'collapsed',
    ...place,
    template,
    boundaryEdges: collapsedBoundaryEdges(edges, ids),
    thumb: targets.map((node) => mediaNodeSource(node)).find(Boolean),
    count,
    anchor: anchor.vdId,
    home: { x: wished.x, y: wished.y, card: { x: place.x, y: place.y }, over },
  });
  // The undo step looks the card up by its id, so the index must know it first.
  rebuildNodeIndex();
  raise([card]);
  restoreGraphEdges(proxyEdges(card));
  // Comes after the edges are restored, because edges unknown at this moment are later treated as
  // newly come.
  pushExchange(members, new Set([card.vdId]));
  select(card);
  afterMutation(`已合并 ${count} 个节点`);
  // It stands where the first member was or has room, which may be beyond what the user looks at.
  moveIntoView(card);
}
