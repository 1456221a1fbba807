import type { EdgeRecord, NodeRecord } from '../../../contract/canvas-state';
import { clonePlain, failureText } from '../../../contract/plain';
import { number } from '../../cards/record-fields';
import { discardNodes } from '../../editing/history/detached';
import { setSelection } from '../../editing/selection/selection';
import { graphConnectionPorts } from '../../graph/connection-rules';
import { collapsedRestoreEdges } from '../../graph/core';
import { connect, graphStore, restoreGraphEdges } from '../../graph/open-graph';
import { afterMutation } from '../../stage/after-mutation';
import { arriving } from '../../stage/arrivals';
import type { CanvasNode } from '../../stage/canvas-node';
import { taken } from '../../stage/history/taken-places';
import { nodeKind } from '../../stage/node-kinds';
import { nodeById, nodeIndex, nodes, rebuildNodeIndex } from '../../stage/node-list';
import { refuse, refused, type WorkOutcome } from '../../stage/node-work/work-outcome';
import { projectScope } from '../../stage/project-scope';
import { say } from '../../stage/say';
import { restack } from '../../stage/stacking';
import { type Box, fastVisualNodeRect, sharedBox } from '../../stage/view/boxes';
import type { Point } from '../../stage/view/view';
import { exchangeSide, pushExchange } from './exchange-members';
import { findFreeWorldSpot } from './free-spot';
import { rebuildCollapsedNode } from './group-card';
import {
  type GroupNode,
  groupsOnCanvas,
  keepForMembers,
  lastMembers,
  partFromCopies,
  proxyEdges,
  realEdge,
  withPlacedEdges,
} from './group-node';

let collapsedBusy = false;

/**
 * Puts the members of a group back in the place of its card, connected as they were, and selects them. What cannot be made
 * stays in a card.
 */
export async function expandCollapsedCard(card: GroupNode): Promise<WorkOutcome> {
  const scope = projectScope();
  if (!scope) return refuse('请先打开项目');
  if (collapsedBusy) return refused('正在展开合并节点');
  if (card.vdCollapsedTemplate.nodes.length === 0) return refuse('合并卡片里没有可恢复的节点');
  collapsedBusy = true;
  try {
    return await arriving(scope, expand(card, scope.showing));
  } finally {
    collapsedBusy = false;
  }
}

async function expand(card: GroupNode, showing: AbortSignal): Promise<WorkOutcome> {
  partFromCopies(card);
  const { nodes: records, edges } = card.vdCollapsedTemplate;
  // To ask for them makes all members once more, and few cards have lines of their own.
  const last = directEdges(card).some(({ from }) => from === card.vdId)
    ? lastMembers(card).map(({ vdId }) => vdId)
    : [];
  const { x, y } = card.position();
  const made: CanvasNode[] = [];
  const givenUp: WorkOutcome = { ending: 'cancelled', ids: [], message: '合并节点没有展开', failed: 0 };
  const unmade: NodeRecord[] = [];
  for (const record of records) {
    const at = { x: x + (number(record.x) ?? 0), y: y + (number(record.y) ?? 0) };
    const node = await build({ ...clonePlain(record), ...at, ...(card.vdRoom && { room: card.vdRoom }) });
    // Some say in their own way which one they belong to.
    if (node && card.vdRoom) node.vdRoom = card.vdRoom;
    if (showing.aborted) return givenUp;
    if (node) made.push(node);
    else unmade.push(record);
  }
  const ids = new Set(made.map(({ vdId }) => vdId));
  rebuildNodeIndex();
  // The card may have been deleted meanwhile, and its members with it.
  if (!card.getStage()) {
    discardNodes(ids);
    return givenUp;
  }
  if (made.length === 0) {
    const message = `展开失败：${unmade.length} 个节点无法恢复，合并卡片保持不变`;
    say(message, true);
    return { ...givenUp, ending: 'nothing', message, failed: unmade.length };
  }
  const home = homeOfUnmoved(card);
  bringHome(made, card, home ?? card.position());
  // Earlier versions have not noted on what the members lay.
  if (!home || home.over) makeRoom(made, card, home?.over);
  restack();

  const boundary = card.vdCollapsedBoundaryEdges;
  const direct = directEdges(card);
  const old = exchangeSide(new Set([card.vdId]));
  old.takeOff();
  const came = new Set(ids);
  if (unmade.length > 0) came.add(leftOver(card, unmade).vdId);
  rebuildNodeIndex();
  const isIn = ({ from, to }: { from: string; to: string }) => came.has(from) || came.has(to);
  const own = collapsedRestoreEdges(edges, boundary).filter(isIn);
  keepForMembers(own);
  const refused = bringBack(
    own,
    groupsOnCanvas()
      .flatMap((group) => proxyEdges(group))
      .filter(isIn),
  );
  // Nobody has said which of the members the others are for.
  const lost = direct.filter((edge) => edge.from !== card.vdId || !leadFrom(last, edge)).length;
  pushExchange(old, came);
  setSelection(made, true);
  const message = `已展开 ${made.length} 个节点`;
  afterMutation(message);
  if (lost > 0) say(`${lost} 条直接连到合并卡片的连线已断开，请重新连接到节点`, true);
  if (refused > 0) say(`${refused} 条连线没有恢复：输入端已接入其他节点`, true);
  if (unmade.length > 0) say(`${unmade.length} 个节点无法恢复，仍保留在合并卡片里`, true);
  return { ending: 'made', ids: [...ids], message, failed: unmade.length };
}

/** Connects the members again, each input in its old place. Answers how many edges have no room any more. */
function bringBack(own: readonly EdgeRecord[], proxies: readonly EdgeRecord[]): number {
  const ids = new Set(own.map(({ id }) => id));
  const back = taken(withPlacedEdges(graphStore().serialize(), own), ({ id }) => ids.has(id));
  const refused = restoreGraphEdges([...back.map(({ item }) => item), ...proxies], back);
  return refused.filter(({ id, from, to }) => ids.has(id) && nodeIndex.has(from) && nodeIndex.has(to)).length;
}

/** The lines that end at the card itself, and stand for none of a member's. */
function directEdges({ vdId }: GroupNode): EdgeRecord[] {
  return graphStore()
    .edgesFor(vdId)
    .filter((edge) => realEdge(edge) === edge);
}

/**
 * A line that was drawn from the card leads on from the members whose pictures it has given, as far as there is room. Answers
 * whether any could be connected.
 */
function leadFrom(members: readonly string[], { to, port, role }: EdgeRecord): boolean {
  const target = nodeById(to);
  const connected = members.flatMap((id) => {
    const source = nodeById(id);
    const fits = source && target && graphConnectionPorts(source, target).includes(port);
    return (fits && connect({ from: id, to, port, role }, false)) || [];
  });
  return connected.length > 0;
}

/** Null, and a word in the console, for what cannot be made. */
async function build(record: NodeRecord): Promise<CanvasNode | null> {
  try {
    return (await nodeKind(record.type)?.build(record, { deferMedia: true })) ?? null;
  } catch (failure) {
    console.warn('[collapse] 展开节点失败', record.type, failureText(failure));
    return null;
  }
}

/** Where the member was in whose place the card still stands; undefined once the user has moved it. */
function homeOfUnmoved(card: GroupNode): GroupNode['vdCollapsedHome'] {
  const home = card.vdCollapsedHome;
  return home && card.x() === home.card.x && card.y() === home.card.y ? home : undefined;
}

/** The member in whose place the card was put comes back there, and the others around it as they were. */
function bringHome(made: readonly CanvasNode[], card: GroupNode, home: Point): void {
  const anchor = made.find(({ vdId }) => vdId === card.vdCollapsedAnchor);
  if (!anchor) return;
  const { x, y } = fastVisualNodeRect(anchor);
  for (const node of made) {
    node.position({ x: Math.round(node.x() + home.x - x), y: Math.round(node.y() + home.y - y) });
  }
}

/** Members that would lie on other nodes give way to them, but for those on which they have always lain. */
function makeRoom(made: readonly CanvasNode[], card: GroupNode, over: readonly string[] = []): void {
  const own = new Set([card.vdId, ...made.map(({ vdId }) => vdId), ...over]);
  const occupied: Box[] = nodes.flatMap(({ id, sceneNode }) => (own.has(id) ? [] : [fastVisualNodeRect(sceneNode)]));
  const isCovering = (node: CanvasNode) => occupied.some((other) => sharedBox(fastVisualNodeRect(node), other));
  if (!made.some(isCovering)) return;
  for (const node of made) {
    const box = fastVisualNodeRect(node);
    const free = findFreeWorldSpot(box, occupied);
    node.position({ x: Math.round(node.x() + free.x - box.x), y: Math.round(node.y() + free.y - box.y) });
    occupied.push({ ...box, ...free });
  }
}

/** A card of what could not be made, with what it was connected to. */
function leftOver(card: GroupNode, unmade: readonly NodeRecord[]): GroupNode {
  const { edges } = card.vdCollapsedTemplate;
  const ids = new Set(unmade.map(({ id }) => id));
  const isInside = ({ from, to }: { from: string; to: string }) => ids.has(from) && ids.has(to);
  const touches = ({ from, to }: { from: string; to: string }) => ids.has(from) || ids.has(to);
  return rebuildCollapsedNode({
    ...nodeKind(card.vdType)?.write(card),
    id: `${card.vdId}r`,
    type: 'collapsed',
    template: { version: 1, nodes: [...unmade], edges: edges.filter(isInside) },
    boundaryEdges: [...edges, ...card.vdCollapsedBoundaryEdges].filter((edge) => touches(edge) && !isInside(edge)),
    count: unmade.length,
  });
}
