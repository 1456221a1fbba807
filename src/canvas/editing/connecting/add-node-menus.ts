import { failureText } from '../../../contract/plain';
import { inSections } from '../../../shell/list-sections';
import { createGraphEdge } from '../../graph/edge-changes';
import type { CanvasNode } from '../../stage/canvas-node';
import { type MenuEntry, placeCtx } from '../../stage/menu/menu';
import type { OfferedEntry } from '../../stage/menu/menu-offers';
import { say } from '../../stage/say';
import { freePlaceAt, toolNodePlacement } from '../../stage/view/free-place';
import type { Point } from '../../stage/view/view';

const SECTIONS = ['nodes', 'compare', 'tools'] as const;

/** A node that could be made at the loose end of an edge, or something else to do there. */
export type AddNodeEntry = OfferedEntry<(typeof SECTIONS)[number]>;

/** What the largest of them takes on the canvas. */
const ROOM = { width: 430, height: 770 };

/** Asked as the menu opens, with the node at the other end and the world point at which the edge was let go. */
type Offer = (node: CanvasNode, at: Point) => readonly AddNodeEntry[];

const offers: Record<'downstream' | 'upstream', Offer[]> = { downstream: [], upstream: [] };

/** Adds nodes that can take what the node at the edge's beginning gives. */
export function registerDownstreamNodes(offer: Offer): void {
  offers.downstream.push(offer);
}

/** Adds nodes that can feed the node at the edge's end. */
export function registerUpstreamNodes(offer: Offer): void {
  offers.upstream.push(offer);
}

/** The menu of what can follow a node. */
export function showAddNodeMenu(clientX: number, clientY: number, source: CanvasNode, at: Point, byKey = false): void {
  const entries = entriesOf(offers.downstream, source, at);
  if (entries.length > 0) placeCtx(clientX, clientY, entries, { attribute: 'data-node', byKey });
  else say('该输出端点当前没有可创建的下游节点', true);
}

/** Leads to the same menu without a drag, for who has opened the node's own by key; none where nothing can follow. */
export function addNodeEntry(clientX: number, clientY: number, source: CanvasNode): MenuEntry | undefined {
  const { x, y } = freePlaceAt({ ...toolNodePlacement(source, ROOM.width, ROOM.height), ...ROOM });
  const at = { x, y: y + ROOM.height / 2 };
  if (entriesOf(offers.downstream, source, at).length === 0) return undefined;
  const run = () => showAddNodeMenu(clientX, clientY, source, at, true);
  return { id: 'links', label: '连接到新节点…', run };
}

/** The menu of what can come before a node. */
export function showAddUpstreamNodeMenu(clientX: number, clientY: number, target: CanvasNode, at: Point): void {
  const entries = entriesOf(offers.upstream, target, at);
  const hint = { id: 'hint', label: '把画布已有节点拖到左侧端口即可连接', run() {} };
  if (entries.length > 0) placeCtx(clientX, clientY, [...entries, 'line', hint], { attribute: 'data-up' });
  else say('该输入端点当前没有可创建的来源节点', true);
}

/**
 * Connects a node that was made for an edge. It stays where the two do not fit, and the user is told: `made` says what
 * there is all the same.
 */
export function connectMade(made: string, ...edge: Parameters<typeof createGraphEdge>): void {
  try {
    if (!createGraphEdge(...edge)) throw new Error('没有可用的输入端口');
  } catch (refusal) {
    say(`${made}，但连接失败：${failureText(refusal)}`, true);
  }
}

function entriesOf(from: readonly Offer[], node: CanvasNode, at: Point): AddNodeEntry[] {
  const entries = from.flatMap((offer) => offer(node, at));
  return inSections(SECTIONS, entries)
    .flat()
    .filter(({ when = true }) => when);
}
