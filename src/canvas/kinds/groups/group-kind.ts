/*
 * Tells the canvas how to build, store, copy, search, connect and open a group's card. Some
 * handlers take the stored record and work without a card, others read the live card and the
 * pictures of its members.
 */
import { KIND_TRAITS } from '../../cards/kind-traits';
import { storedUnlessChanged } from '../../cards/stored-record';
import { forOtherProjects } from '../../editing/copies/templates';
import { picturesGiven } from '../../graph/given-pictures';
import type { NodeKind } from '../../stage/node-kinds';
import { expandCollapsedCard } from './expand';
import { describeGroup, PREVIEW, rebuildCollapsedNode } from './group-card';
import {
  coverTransform,
  edgesBehind,
  type GroupNode,
  lastMembers,
  mergedPictures,
  templateOf,
  withOwnMembers,
} from './group-node';

/** One card in the place of a group of nodes. */
export const groupKind: NodeKind<GroupNode> = {
  ...KIND_TRAITS.collapsed,
  type: 'collapsed',
  build: rebuildCollapsedNode,
  write: (card) => storedUnlessChanged(card, describeGroup(card)),
  remapIds: withOwnMembers,
  members: ({ template }) => templateOf(template).nodes.map(({ id }) => id),
  // The template goes through templateOf first, so damaged members and edges are not carried
  // along.
  carried: ({ template }) => ({ template: forOtherProjects(templateOf(template)) }),
  open: expandCollapsedCard,
  badgeArea: PREVIEW,
  pictures: {
    // Without an index this is the thumb; index 1 is the second merged picture, and an index past
    // the end gives an empty source.
    picture: (card, resultIndex) =>
      resultIndex === undefined ? card.vdCollapsedThumb : (mergedPictures(card)[resultIndex]?.source ?? ''),
    turned: (card, resultIndex) =>
      resultIndex === undefined ? coverTransform(card) : mergedPictures(card)[resultIndex]?.turned,
    // Each index is a place in mergedPictures, as picture and turned expect it back. A room given
    // to the card goes before the member's own.
    viewed: (card) =>
      mergedPictures(card).map(({ label, room, isFinal }, resultIndex) => ({
        label,
        detail: '已合并',
        resultIndex,
        room: card.vdRoom || room,
        isFinal,
      })),
    // A group without pictures is not listed. The first label doubles as the file name.
    listed(card) {
      const merged = mergedPictures(card);
      if (merged.length === 0) return undefined;
      const words = merged.flatMap((picture) => [picture.label, picture.room, ...picture.words]);
      return {
        title: '合并节点',
        detail: `已合并 ${merged.length} 张图片`,
        words,
        fileName: words[0] ?? '',
        hasFavorite: merged.some(({ isFavorite }) => isFavorite),
      };
    },
  },
  graph: {
    ...KIND_TRAITS.collapsed.graph,
    seenFor: edgesBehind,
    // The member shown on the card comes first, so its pictures lead.
    gives: (card) => lastMembers(card).flatMap(picturesGiven),
  },
  words: {
    describe: ({ vdCollapsedCount: count }) => ({
      short: `合并节点 · ${count} 个节点 · 双击或按 Q 展开`,
      status: '合并节点 · 双击或按 Q 展开',
    }),
  },
  work: { ahead: () => ({ awaits: '请先展开合并节点再运行' }) },
};
