/*
 * Tells the canvas how a book card is built, written, copied, created, connected and described.
 * Most entries hand over to the card, to the connected items or to the editor; what is worked out
 * here is how a stored book changes when it leaves its place. Carried elsewhere, it takes its
 * present pictures along and may lose its title; copied, it has its node ids replaced.
 */
import { KIND_TRAITS } from '../../../canvas/cards/kind-traits';
import { storedUnlessChanged } from '../../../canvas/cards/stored-record';
import { FED_WITH_PICTURES } from '../../../canvas/kinds/image/import/feed-pictures';
import type { NodeKind } from '../../../canvas/stage/node-kinds';
import { nodeById } from '../../../canvas/stage/node-list';
import { projectScope } from '../../../canvas/stage/project-scope';
import { asRecord, isRecord, recordsIn } from '../../../contract/plain';
import { originOf } from '../../../generation/results/origin';
import { WRITING_STEP } from '../../copywriting/writing-step';
import { withCurrentItems } from '../config/items';
import { storedLayoutConfig } from '../config/layout-config';
import { presentLayout } from '../plan/book';
import { addConnected, bookOf, removeDisconnected } from './connected-items';
import { bookName, describeLayout, PAGE_PLACE, rebuildLayoutNode } from './layout-card';
import { isLayoutNode, type LayoutNode } from './layout-node';
import { openBook } from './open-book';
import { pageAsPicture } from './shown-page';
import { broughtAgain, takeIntoBook } from './taking-pictures';

/** A proposal book for the client. */
export const layoutKind: NodeKind<LayoutNode> = {
  ...KIND_TRAITS.layout,
  type: 'layout',
  build: rebuildLayoutNode,
  write: (card) => storedUnlessChanged(card, describeLayout(card)),
  remapIds: (record, newId) => ({ ...record, layout: withNewIds(asRecord(record.layout), newId) }),
  // Elsewhere, its pictures are as they are seen here, and not as they were when they came into the book.
  carried({ id, layout }) {
    // The record may have no live book card under its id; then the stored book is read instead.
    const card = nodeById(id);
    const present = isLayoutNode(card) ? presentLayout(card) : storedLayoutConfig(layout);
    return { layout: withoutProjectName({ ...withCurrentItems(present) }) };
  },
  create: {
    label: '版式输出',
    // The mode of the source decides the name, as bookOf also takes the new book's mode from its
    // first node.
    labelFor: (source) => bookName(originOf(source).mode),
    icon: 'layout',
    takesSeveral: true,
    besides: ['image', 'variant', 'generator', 'soft'],
    isOpened: 'fed',
    record: (from) => ({ layout: bookOf(from) }),
  },
  open: openBook,
  badgeArea: PAGE_PLACE,
  takePictures: takeIntoBook,
  // With no nodes to judge there is always room; otherwise the rule shared with other cards that
  // are fed with pictures decides.
  hasRoomForPictures: (card, zone, nodes) =>
    nodes.length === 0 || FED_WITH_PICTURES.hasRoomForPictures(card, zone, nodes),
  pictures: { picture: () => '', handedOn: pageAsPicture },
  graph: { inputAdded: addConnected, broughtAgain, inputRemoved: removeDisconnected },
  work: WRITING_STEP,
  words: {
    describe(card) {
      // Counts the pictures of the present book, which may differ from those stored in the card.
      // Twelve of them give "版式输出 · 12 张".
      const layout = presentLayout(card);
      const short = `版式输出 · ${layout.items.length} 张`;
      return {
        short,
        full: `${short} · ${layout.aspect} · ${layout.theme === 'dark' ? '深色' : '浅色'}`,
        status: `${bookName(layout.designMode)}节点 · 双击进入排版`,
      };
    },
  },
};

/** Another client's book is called like that client's project. */
function withoutProjectName({ title, ...layout }: Record<string, unknown>): Record<string, unknown> {
  // Only a title equal to the project's name is left out; one that the user has changed stays.
  return title === projectScope()?.project.name ? layout : { ...layout, title };
}

/** A copied book shows the copies of its pictures, as far as these were copied along. */
function withNewIds(layout: Record<string, unknown>, newId: (id: unknown) => unknown): Record<string, unknown> {
  // Without a list of items the book is passed on untouched, its other ids included.
  if (!Array.isArray(layout.items)) return layout;
  const ids = (value: unknown) => (Array.isArray(value) ? value.map(newId) : value);
  // Replaces only the named fields that hold a value, so that none is added and newId is not asked
  // about a missing id. An item with sourceNodeId "a" and no fedBy gets a new sourceNodeId and
  // still has no fedBy.
  const renew = <Each extends object>(each: Each, names: readonly string[], renewed = newId): Each => ({
    ...each,
    ...Object.fromEntries(
      Object.entries(each).flatMap(([name, value]) => (value && names.includes(name) ? [[name, renewed(value)]] : [])),
    ),
  });
  // Each place that holds node ids has to be named here, or the copy goes on pointing at the old
  // nodes. Lists of ids go through ids, single ones through newId.
  return {
    ...renew(layout, ['dropped', 'silent'], ids),
    pageCopy: recordsIn(layout.pageCopy).map((copy) => renew(copy, ['pictures', 'shown'], ids)),
    items: layout.items.map((item) => (isRecord(item) ? renew(item, ['sourceNodeId', 'fedBy', 'photograph']) : item)),
    gone: recordsIn(layout.gone).map((item) => renew(item, ['id', 'photograph', 'next'])),
  };
}
