import { graphInputNodesForPort, sourcesAt } from '../../../canvas/graph/connected';
import { picturesGiven } from '../../../canvas/graph/given-pictures';
import { isGroupNode } from '../../../canvas/kinds/groups/group-node';
import { afterMutation } from '../../../canvas/stage/after-mutation';
import type { CanvasNode } from '../../../canvas/stage/canvas-node';
import { presentNode } from '../../../canvas/stage/merged-nodes';
import type { LostInput } from '../../../canvas/stage/node-in-graph';
import { nodeById } from '../../../canvas/stage/node-list';
import { redrawAround } from '../../../canvas/stage/scene/redrawing-nodes';
import type { EdgeRecord } from '../../../contract/canvas-state';
import { originOf } from '../../../generation/results/origin';
import { layoutItemFromNode, withCurrentItems } from '../config/items';
import { type LayoutConfig, type LayoutItem, layoutConfigDefaults, usualColumns } from '../config/layout-config';
import { presentLayout } from '../plan/book';
import { mergedBook } from '../plan/merged-book';
import { withItems } from '../plan/page-copy';
import type { LayoutNode } from './layout-node';
import { bookHasChanged } from './shown-page';

type Input = Readonly<Pick<EdgeRecord, 'from' | 'port'>>;

/** A picture that is connected comes into the book, unless it is there already. */
export function addConnected(card: LayoutNode, { from, port }: Input): void {
  const source = nodeById(from);
  if (port === 'media' && source) addItems(card, itemsOf(source.vdId));
  else changeBook(card, card.vdLayout);
}

/** A new book of what these nodes give. Who has selected all has a generator and what it has made: that comes in once. */
export function bookOf(from: readonly CanvasNode[]): LayoutConfig {
  const items = new Map<unknown, LayoutItem>();
  for (const item of from.flatMap(({ vdId }) => itemsOf(vdId))) {
    const name = item.sourceNodeId ?? item;
    if (!items.has(name)) items.set(name, item);
  }
  return layoutConfigDefaults([...items.values()], from[0] && originOf(from[0]).mode);
}

/** What a node gives to a book: its picture; those of a generator's latest run; those that are merged into a card. */
function itemsOf(from: string): LayoutItem[] {
  const source = presentNode(from);
  return picturesGiven(source).flatMap((node) => {
    const item = layoutItemFromNode(node);
    return item ? { ...item, ...(node !== source && { fedBy: from }) } : [];
  });
}

/** Answers whether there was one that the book did not have. */
export function addItems(card: LayoutNode, items: readonly LayoutItem[]): boolean {
  const { vdLayout: layout } = card;
  const added = missing(items, presentLayout(card).items);
  if (added.length > 0) changeBook(card, withMore(layout, added));
  return added.length > 0;
}

/** The book with all that a connected node gives; undefined where nothing of that is missing. */
export function withBroughtAgain(card: LayoutNode, { vdId }: CanvasNode): LayoutConfig | undefined {
  const { vdLayout: layout } = card;
  const items = missing(itemsOf(vdId), presentLayout(card).items);
  if (items.length === 0) return undefined;
  const back = new Set(items.map(({ sourceNodeId }) => sourceNodeId));
  return { ...withMore(layout, items), dropped: layout.dropped?.filter((id) => !back.has(id)) };
}

/** What the generators and tools that feed a book have made since comes into it. The run is the undo step. */
export function takeResults(card: LayoutNode): void {
  const { vdLayout: layout } = card;
  const { items: present } = presentLayout(card);
  const makers = sourcesAt(card, 'media').filter(
    (source) => !isGroupNode(source) && picturesGiven(source)[0] !== source,
  );
  const runs = makers.map(({ vdId }) => itemsOf(vdId));
  const dropped = layout.dropped ?? leftOutOf(runs, present);
  const added = missing(runs.flat(), present).filter(({ sourceNodeId = '' }) => !dropped.includes(sourceNodeId));
  const isNoted = layout.dropped !== undefined || dropped.length === 0;
  if (added.length === 0 && isNoted) return;
  changeBook(card, { ...withMore(layout, added), dropped });
  afterMutation(undefined, [card]);
}

/** Until a book has several pictures, or texts for several pages, nobody has said how many a page is to have. */
function withMore(layout: LayoutConfig, added: readonly LayoutItem[]): LayoutConfig {
  // What they show is known as long as they are there.
  const { items } = withCurrentItems({ ...layout, items: [...layout.items, ...added] });
  const isSaid = layout.items.length > 1 || layout.pageCopy.length > 1;
  const columns = isSaid ? layout.columns : Math.max(layout.columns, usualColumns(items));
  return { ...withItems(layout, items), columns };
}

/** Of a run of which a book has some pictures, the user has taken the others out. */
function leftOutOf(runs: readonly LayoutItem[][], present: readonly LayoutItem[]): string[] {
  const known = runs.filter((items) => missing(items, present).length < items.length);
  return missing(known.flat(), present).flatMap(({ sourceNodeId }) => sourceNodeId ?? []);
}

function missing(items: readonly LayoutItem[], present: readonly LayoutItem[]): LayoutItem[] {
  return items.filter((item) => !present.some((own) => isSame(own, item)));
}

/** A picture goes with its edge; an undo brings it back to its place, with what was written for it. */
export function removeDisconnected(card: LayoutNode, { from, port }: Input): LostInput<LayoutNode> | undefined {
  const before = card.vdLayout;
  const connected = new Set(graphInputNodesForPort(card, 'media').map(({ vdId }) => vdId));
  const items = before.items.filter(
    ({ sourceNodeId = '', fedBy = '' }) =>
      (sourceNodeId !== from && fedBy !== from) || connected.has(sourceNodeId) || connected.has(fedBy),
  );
  changeBook(card, port === 'media' ? withItems(before, items) : before);
  if (items.length === before.items.length || port !== 'media') return undefined;
  const { vdLayout: after } = card;
  return { putBack: (again) => changeBook(again, mergedBook(after, again.vdLayout, before)) };
}

/** Gives a card another book, and draws it anew. The caller ends the change. */
export function changeBook(card: LayoutNode, layout: LayoutConfig): void {
  redrawAround([card], () => {
    card.vdLayout = layout;
    bookHasChanged();
  });
}

function isSame(one: LayoutItem, other: LayoutItem): boolean {
  return (!!one.sourceNodeId && one.sourceNodeId === other.sourceNodeId) || (!!one.src && one.src === other.src);
}
