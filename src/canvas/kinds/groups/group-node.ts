import type { EdgeRecord, NodeRecord } from '../../../contract/canvas-state';
import { asRecord, isRecord } from '../../../contract/plain';
import type { Card } from '../../cards/card';
import { number, text } from '../../cards/record-fields';
import type { WorkflowTemplate } from '../../editing/copies/templates';
import { collapsedBoundaryEdges, collapsedProxyEdges, collapsedRestoreEdges } from '../../graph/core';
import { hasPicture, picturesGiven } from '../../graph/given-pictures';
import { isMediaConnectionSource } from '../../graph/node-ports';
import { graphStore } from '../../graph/open-graph';
import type { CanvasNode } from '../../stage/canvas-node';
import { taken, withTaken } from '../../stage/history/taken-places';
import type { MediaTransform } from '../../stage/media/pictures';
import { mediaNodeSource } from '../../stage/media/sources';
import { recallNode } from '../../stage/merged-nodes';
import { nodeKind } from '../../stage/node-kinds';
import { canvasNodes, nodeById, nodeIndex } from '../../stage/node-list';
import type { RecordedPicture } from '../../stage/node-pictures';
import { redrawAround } from '../../stage/scene/redrawing-nodes';
import type { Point } from '../../stage/view/view';

/** An edge that a card keeps, with its place among the inputs of its target: there, the first one can count for more. */
interface KeptEdge extends EdgeRecord {
  place?: number;
}

/** What the card of a group keeps of the nodes in whose place it stands. */
interface GroupFields {
  /** The members as they were, placed from their common corner, and the edges among them. */
  vdCollapsedTemplate: WorkflowTemplate;
  /** The edges between a member and the outside, as they were: each names the member. */
  vdCollapsedBoundaryEdges: KeptEdge[];
  /** The picture of one of the members. */
  vdCollapsedThumb: string;
  vdCollapsedCount: number;
  /** The member in whose place the card was put. */
  vdCollapsedAnchor: string;
  /** Where that member stood, where the card was put, as others may have been in its way, and on which nodes members lay. */
  vdCollapsedHome: (Point & { card: Point; over?: readonly string[] }) | undefined;
  /** The room that the user has given to all members at once. */
  vdRoom: string | undefined;
}

export type GroupNode = Card<GroupFields>;

let groups: { index: typeof nodeIndex | undefined; cards: readonly GroupNode[] } = { index: undefined, cards: [] };

/** A template is never changed, only replaced. */
const members = new WeakMap<WorkflowTemplate, ReadonlyMap<string, NodeRecord>>();
const pictures = new WeakMap<WorkflowTemplate, readonly RecordedPicture[]>();

export function isGroupNode(node: CanvasNode | undefined): node is GroupNode {
  return !!node && 'vdCollapsedTemplate' in node;
}

function collapsedMemberIds(card: GroupNode): Set<string> {
  return new Set(card.vdCollapsedTemplate.nodes.map(({ id }) => id).filter(Boolean));
}

/** The edges by which a card is connected in the place of its members. An outside end may be in another group by now. */
export function proxyEdges(card: GroupNode, kept: readonly EdgeRecord[] = card.vdCollapsedBoundaryEdges): EdgeRecord[] {
  return collapsedProxyEdges(kept, collapsedMemberIds(card), card.vdId)
    .map((edge) => ({ ...edge, from: standIn(edge.from), to: standIn(edge.to) }))
    .filter(({ from, to }) => from !== to);
}

/** Whether a node is on the canvas, by itself or merged into a card. */
export function isOnCanvas(id: string): boolean {
  return nodeIndex.has(id) || !!groupOf(id);
}

/** The pictures of the members, in their order. */
export function mergedPictures({ vdCollapsedTemplate: template }: GroupNode): readonly RecordedPicture[] {
  const known = pictures.get(template);
  if (known) return known;
  const all = template.nodes.flatMap((record) => nodeKind(record.type)?.pictures?.recorded?.(record) ?? []);
  const found = all.filter(({ source }) => source);
  pictures.set(template, found);
  return found;
}

/** A member as it would come back; undefined for any other node. */
function mergedNode(id: string): CanvasNode | undefined {
  for (const { vdCollapsedTemplate: template, vdRoom } of groupsNow()) {
    const known = members.get(template) ?? new Map(template.nodes.map((record) => [record.id, record]));
    members.set(template, known);
    const record = known.get(id);
    if (record) return recallNode(record, vdRoom);
  }
  return undefined;
}

/** Every card with a picture asks for them, at each drawing: they are looked for once for each list of nodes. */
function groupsNow(): readonly GroupNode[] {
  if (groups.index !== nodeIndex) groups = { index: nodeIndex, cards: groupsOnCanvas() };
  return groups.cards;
}

function recalledMembers({ vdCollapsedTemplate: { nodes: members }, vdRoom }: GroupNode): CanvasNode[] {
  return members.map((record) => recallNode(record, vdRoom));
}

function inputsOf(id: string): EdgeRecord[] {
  const card = groupOf(id);
  const edges = card ? [...card.vdCollapsedTemplate.edges, ...card.vdCollapsedBoundaryEdges] : [];
  return edges.filter(({ to }) => to === id);
}

/** Members have changed since they were merged. */
export function rewriteMembers(records: readonly NodeRecord[]): void {
  const now = new Map(records.map((record) => [record.id, record]));
  for (const card of groupsOnCanvas()) {
    const { vdCollapsedTemplate: template, vdCollapsedThumb: thumb } = card;
    if (!template.nodes.some(({ id }) => now.has(id))) continue;
    const shown = mergedPictures(card).findIndex(({ source }) => source === thumb);
    card.vdCollapsedTemplate = { ...template, nodes: template.nodes.map((member) => now.get(member.id) ?? member) };
    card.vdCollapsedThumb = mergedPictures(card)[shown]?.source ?? thumb;
  }
}

/** These members are gone for good, and were connected to nothing. Answers the cards in which none is left. */
export function dropMembers(ids: ReadonlySet<string>): string[] {
  const cards = groupsOnCanvas().filter((card) => card.vdCollapsedTemplate.nodes.some(({ id }) => ids.has(id)));
  if (!cards.length) return [];
  redrawAround(cards, () => {
    for (const card of cards) {
      const { vdCollapsedTemplate: template, vdCollapsedAnchor: anchor, vdCollapsedHome: home } = card;
      const staying = template.nodes.filter(({ id }) => !ids.has(id));
      card.vdCollapsedTemplate = { ...template, nodes: staying };
      card.vdCollapsedCount = staying.length;
      const [before, next] = [template.nodes.find(({ id }) => id === anchor), staying[0]];
      if (!before || !next || !ids.has(anchor)) continue;
      // The others come back where they were, whoever of them leads the way.
      const [x = 0, y = 0] = (['x', 'y'] as const).map(
        (axis) => (number(next[axis]) ?? 0) - (number(before[axis]) ?? 0),
      );
      card.vdCollapsedAnchor = next.id;
      card.vdCollapsedHome = home && { ...home, x: home.x + x, y: home.y + y };
    }
  });
  return cards.flatMap(({ vdId, vdCollapsedCount }) => (vdCollapsedCount ? [] : vdId));
}

/** For whoever asks for a node wherever it is. */
export const MERGED_NODES = {
  find: mergedNode,
  all: () => groupsNow().flatMap(recalledMembers),
  inputs: inputsOf,
};

/**
 * What a line from the card itself leads on from: the members that give pictures, and of which no other picture in the group was
 * made. The one that the card shows comes first.
 */
export function lastMembers(card: GroupNode): CanvasNode[] {
  const giving = recalledMembers(card).filter(
    (node) => isMediaConnectionSource(node) && picturesGiven(node).some(hasPicture),
  );
  const leading = new Set(giving.map(({ vdId }) => vdId));
  const hasMade = (node: CanvasNode) => picturesGiven(node).some((made) => made !== node && leading.has(made.vdId));
  // What is made from words has no edge from its generator.
  const used = new Set(giving.filter(hasMade).map(({ vdId }) => vdId));
  for (const id of leading) {
    for (const { from } of card.vdCollapsedTemplate.edges.filter(({ to }) => to === id)) {
      used.add(from);
      leading.add(from);
    }
  }
  const last = giving.filter(({ vdId }) => !used.has(vdId));
  const isShown = (node: CanvasNode) => mediaNodeSource(node) === card.vdCollapsedThumb;
  return [...last.filter(isShown), ...last.filter((node) => !isShown(node))];
}

/** The ids and the rooms of a node and, where it is a group's card, of those in whose place it stands. */
export function withMembers(node: CanvasNode): { id: string; room: string }[] {
  const { vdId: id, vdRoom: room = '' } = node;
  const members = isGroupNode(node) ? node.vdCollapsedTemplate.nodes : [];
  return [{ id, room }, ...members.map((member) => ({ id: member.id, room: room || (text(member.room) ?? '') }))];
}

/** How the picture on the card is turned: as the member that has it turns it. */
export function coverTransform(card: GroupNode): MediaTransform | undefined {
  return mergedPictures(card).find(({ source }) => source === card.vdCollapsedThumb)?.turned;
}

/** The card in whose place a node stands no more. */
export function groupOf(id: string): GroupNode | undefined {
  return groupsOnCanvas().find((card) => collapsedMemberIds(card).has(id));
}

export function groupsOnCanvas(): GroupNode[] {
  return canvasNodes().filter(isGroupNode);
}

/** Each edge with one end in a group is kept by its card until that member is back. Answers those that are seen meanwhile. */
export function keepForMembers(edges: readonly EdgeRecord[]): EdgeRecord[] {
  return groupsOnCanvas().flatMap((card) => {
    const own = collapsedBoundaryEdges(edges, collapsedMemberIds(card));
    if (own.length === 0) return [];
    const known = new Set(card.vdCollapsedBoundaryEdges.flatMap((edge) => [edge.id, wayOf(edge)]));
    const more = own.filter((edge) => !known.has(edge.id) && !known.has(wayOf(edge)));
    card.vdCollapsedBoundaryEdges = [...card.vdCollapsedBoundaryEdges, ...more];
    return proxyEdges(card, own);
  });
}

/** Of these edges, some are seen in the place of members' own, which their cards give up. The answer takes that back. */
export function forgetForMembers(edges: readonly EdgeRecord[]): () => void {
  if (edges.length === 0) return () => {};
  const connected = new Set([...graphStore().edges.values()].map(wayOf));
  const away = edges.filter((edge) => !connected.has(wayOf(edge)));
  const cut = new Set(
    groupsOnCanvas().flatMap((card) => away.flatMap((edge) => edgesBehind(card, edge).map(({ id }) => id))),
  );
  const given = groupsOnCanvas().flatMap((card) => {
    const { vdId: cardId, vdCollapsedBoundaryEdges: kept } = card;
    const gone = taken(kept, ({ id }) => cut.has(id));
    if (gone.length > 0) card.vdCollapsedBoundaryEdges = kept.filter(({ id }) => !cut.has(id));
    return gone.length > 0 ? { cardId, gone } : [];
  });
  return () => {
    for (const { cardId, gone } of given) {
      const card = nodeById(cardId);
      // It may have come to others meanwhile.
      if (isGroupNode(card)) card.vdCollapsedBoundaryEdges = withTaken(card.vdCollapsedBoundaryEdges, gone);
    }
  };
}

/** The edges of members that are seen as this one of their card. */
export function edgesBehind(card: GroupNode, edge: EdgeRecord): EdgeRecord[] {
  const isSo = (kept: KeptEdge) => proxyEdges(card, [kept]).some((proxy) => wayOf(proxy) === wayOf(edge));
  return card.vdCollapsedBoundaryEdges.filter(isSo);
}

function wayOf({ from, to, port }: EdgeRecord): string {
  return [from, to, port].join(' ');
}

/** The edge for which one that ends at a group's card stands; any other stands for itself. */
export function realEdge(edge: EdgeRecord): EdgeRecord {
  for (const end of [edge.from, edge.to]) {
    const card = nodeById(end);
    if (!isGroupNode(card)) continue;
    const proxy = proxyEdges(card).find(
      ({ from, to, port }) => from === edge.from && to === edge.to && port === edge.port,
    );
    const real = card.vdCollapsedBoundaryEdges.find(({ id }) => proxy?.id.startsWith(`${id}::`));
    if (real) return real;
  }
  return edge;
}

/** All edges as they were if no nodes were merged. One line between two cards can stand for several. */
export function realEdges(): KeptEdge[] {
  const kept = groupsOnCanvas().flatMap(({ vdCollapsedBoundaryEdges }) => vdCollapsedBoundaryEdges);
  const others = [...graphStore().edges.values()].filter((edge) => realEdge(edge) === edge);
  const places = new Map<string, number>();
  return withPlacedEdges(others, collapsedRestoreEdges(kept, [])).map((edge) => {
    const input = `${edge.to} ${edge.port}`;
    const place = places.get(input) ?? 0;
    places.set(input, place + 1);
    return { ...edge, place };
  });
}

/** Edges with the kept ones among them, each in its place among the inputs of its target. */
export function withPlacedEdges(others: readonly EdgeRecord[], kept: readonly KeptEdge[]): EdgeRecord[] {
  const all = [...others];
  const placeOf = ({ place = Number.MAX_SAFE_INTEGER }: KeptEdge) => place;
  for (const edge of kept.toSorted((one, other) => placeOf(one) - placeOf(other))) {
    const next = all.filter(({ to, port }) => to === edge.to && port === edge.port)[placeOf(edge)];
    all.splice(next ? all.indexOf(next) : all.length, 0, edge);
  }
  return all;
}

/**
 * The record of a card whose members are its own: nodes and edges have their ids only once on a canvas. Like every other
 * copy, it is connected to nothing that was not copied along, unless it `staysConnected`.
 */
export function withOwnMembers(
  record: NodeRecord,
  newId: (id: unknown) => unknown,
  staysConnected = false,
): NodeRecord {
  const { nodes: members, edges } = templateOf(record.template);
  const stamp = Date.now().toString(36);
  const idAt = (place: number) => `${record.id}-${stamp}${place}`;
  const own = members.map(({ id }, place) => (newId(id) === id ? idAt(place) : String(newId(id))));
  const ids = new Map(members.map(({ id }, place) => [id as unknown, own[place]]));
  const renew = (id: unknown): unknown => ids.get(id) ?? newId(id);
  const ends = (edge: EdgeRecord, place: number) => ({
    ...edge,
    id: `${record.id}-${stamp}e${place}`,
    from: String(renew(edge.from)),
    to: String(renew(edge.to)),
  });
  const template: WorkflowTemplate = {
    version: 1,
    nodes: members.map((member, place) => ({
      ...(nodeKind(member.type)?.remapIds?.(member, renew) ?? member),
      id: own[place] ?? member.id,
    })),
    edges: edges.map(ends),
  };
  const boundary = edgesOf(record.boundaryEdges).filter(
    ({ from, to }) => staysConnected || (renew(from) !== from && renew(to) !== to),
  );
  return {
    ...record,
    template,
    boundaryEdges: boundary.map((edge, place) => ends(edge, edges.length + place)),
    anchor: renew(record.anchor),
  };
}

/**
 * Earlier versions copied a card with the very members of its original. Before they come onto the canvas, all but one of
 * these cards get members of their own.
 */
export function partFromCopies(card: GroupNode): void {
  const ids = collapsedMemberIds(card);
  const isCopy = (other: GroupNode) => other !== card && [...collapsedMemberIds(other)].some((id) => ids.has(id));
  const copies = groupsOnCanvas().filter(isCopy);
  const isDamaged = ids.size < card.vdCollapsedTemplate.nodes.length;
  if (isDamaged || [...ids].some((id) => nodeIndex.has(id))) copies.push(card);
  for (const copy of copies) {
    const { vdId: id, vdType: type, vdCollapsedTemplate: template, vdCollapsedAnchor: anchor } = copy;
    const record = { id, type, template, anchor, boundaryEdges: copy.vdCollapsedBoundaryEdges };
    const own = withOwnMembers(record, (same) => same, true);
    copy.vdCollapsedTemplate = templateOf(own.template);
    copy.vdCollapsedBoundaryEdges = edgesOf(own.boundaryEdges);
    copy.vdCollapsedAnchor = String(own.anchor);
  }
}

export function templateOf(stored: unknown): WorkflowTemplate {
  const { nodes: members, edges } = asRecord(stored);
  const isNode = (member: unknown): member is NodeRecord => isRecord(member) && !!member.id && !!member.type;
  return { version: 1, nodes: Array.isArray(members) ? members.filter(isNode) : [], edges: edgesOf(edges) };
}

export function homeOf(stored: unknown): GroupFields['vdCollapsedHome'] {
  const { x, y, card, over } = asRecord(stored);
  const [left, top] = [asRecord(card).x, asRecord(card).y].map(number);
  const [homeX, homeY] = [x, y].map(number);
  if (homeX === undefined || homeY === undefined || left === undefined || top === undefined) return undefined;
  return { x: homeX, y: homeY, card: { x: left, y: top }, ...(Array.isArray(over) && { over }) };
}

export function edgesOf(stored: unknown): EdgeRecord[] {
  const isEdge = (edge: unknown): edge is EdgeRecord => isRecord(edge) && !!edge.from && !!edge.to;
  return Array.isArray(stored) ? stored.filter(isEdge) : [];
}

function standIn(id: string): string {
  if (nodeIndex.has(id)) return id;
  return groupOf(id)?.vdId ?? id;
}
