import { changeFields } from '../../../canvas/editing/history/fields';
import { graphInputNodesForPort } from '../../../canvas/graph/connected';
import { isGroupNode, isOnCanvas, lastPictures } from '../../../canvas/kinds/groups/group-node';
import { afterMutation } from '../../../canvas/stage/after-mutation';
import type { CanvasNode, LostInput } from '../../../canvas/stage/node-kinds';
import { nodeById } from '../../../canvas/stage/node-list';
import { redrawAround } from '../../../canvas/stage/scene/redrawing-nodes';
import type { EdgeRecord } from '../../../contract/canvas-state';
import { standsFor } from '../../../generation/newest-results';
import { designModeOfNode } from '../../../generation/recipes/design-modes';
import { storedContext } from '../../../generation/results/generation-context';
import { layoutItemFromMember, layoutItemFromNode } from '../config/items';
import { type LayoutConfig, type LayoutItem, layoutConfigDefaults } from '../config/layout-config';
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

/** A new book of what these nodes give. */
export function bookOf(from: readonly CanvasNode[]): LayoutConfig {
  return layoutConfigDefaults(
    from.flatMap(({ vdId }) => itemsOf(vdId)),
    designModeOfNode(from[0]),
  );
}

/** What a node gives to a book: its picture; those of a generator's latest run; those that are merged into a card. */
function itemsOf(from: string): LayoutItem[] {
  const source = nodeById(from);
  if (isGroupNode(source)) {
    return lastPictures(source).flatMap((id) => {
      const item = layoutItemFromMember(id);
      return item ? { ...item, fedBy: from } : [];
    });
  }
  return (source ? standsFor(source).toSorted(byCamera) : []).flatMap((node) => {
    const item = layoutItemFromNode(node);
    return item ? { ...item, ...(node !== source && { fedBy: from }) } : [];
  });
}

/** What is made in one run comes in any order. */
function byCamera(...nodes: [one: CanvasNode, other: CanvasNode]): number {
  const [one, other] = nodes.map((node) => storedContext(node));
  const order = (one?.cameraIndex ?? 0) - (other?.cameraIndex ?? 0);
  return order || (one?.variantIndex ?? 0) - (other?.variantIndex ?? 0);
}

/** Answers whether there was one that the book did not have. */
export function addItems(card: LayoutNode, items: readonly LayoutItem[]): boolean {
  const { vdLayout: layout } = card;
  const added = items.filter((item) => !layout.items.some((other) => isSame(item, other)));
  if (added.length > 0) changeBook(card, { ...layout, items: [...layout.items, ...added] });
  return added.length > 0;
}

/**
 * A generator that feeds a book has made more since, or what it has made is gone: the book has what there is. Only what goes is
 * an undo step: words can go with it.
 */
export function followResults(card: LayoutNode): void {
  const { vdLayout: layout } = card;
  const present = layout.items.filter(({ fedBy, sourceNodeId = '' }) => !fedBy || isOnCanvas(sourceNodeId));
  const generators = graphInputNodesForPort(card, 'media').filter(({ vdType }) => vdType === 'generator');
  const added = generators
    .flatMap(({ vdId }) => itemsOf(vdId))
    .filter((item) => !layout.dropped.includes(item.sourceNodeId ?? '') && !present.some((own) => isSame(own, item)));
  const isLess = present.length < layout.items.length;
  if (added.length === 0 && !isLess) return;
  const vdLayout = withItems(layout, [...present, ...added]);
  if (isLess) {
    changeFields<LayoutNode>(card, { vdLayout });
    return;
  }
  changeBook(card, vdLayout);
  afterMutation(undefined, [card]);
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
  const after = JSON.stringify(card.vdLayout);
  return {
    putBack(again) {
      // What was changed meanwhile stays.
      if (JSON.stringify(again.vdLayout) === after) changeBook(again, before);
      else
        addItems(
          again,
          before.items.filter((item) => !items.includes(item)),
        );
    },
  };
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
