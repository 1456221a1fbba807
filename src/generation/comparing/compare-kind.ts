/*
 * Tells the canvas how to build, store, copy, open and link a comparison card. What it works on is
 * the card's `vdCompare`, read from the record by `comparedOf` and written back by
 * `describeCompare`. Changes of its inputs go to `compareInput` and `forgetInput`.
 */
import { KIND_TRAITS } from '../../canvas/cards/kind-traits';
import { storedUnlessChanged } from '../../canvas/cards/stored-record';
import { plainNode } from '../../canvas/stage/merged-nodes';
import type { NodeKind } from '../../canvas/stage/node-kinds';
import { isRecord } from '../../contract/plain';
import { buildCompareGroup, describeCompare } from './compare-card';
import { type CompareNode, comparedOf } from './compare-node';
import { openCompareNodeFullscreen } from './compare-viewer';
import { compareInput, forgetInput } from './compared-inputs';

/** Two pictures in one card, one to be seen through the other. */
export const compareKind: NodeKind<CompareNode> = {
  ...KIND_TRAITS.compare,
  type: 'compare',
  build: buildCompareGroup,
  recall: (record) => plainNode(record, { vdCompare: comparedOf(record) }),
  write: (card) => storedUnlessChanged(card, describeCompare(card)),
  // The ids within `refBefore` and `genBefore` have to change too, or a copy would still name the
  // old nodes there.
  remapIds: (record, newId) => ({
    ...record,
    refId: newId(record.refId),
    genId: newId(record.genId),
    ...(isRecord(record.refBefore) && { refBefore: { ...record.refBefore, refId: newId(record.refBefore.refId) } }),
    ...(isRecord(record.genBefore) && { genBefore: { ...record.genBefore, genId: newId(record.genBefore.genId) } }),
  }),
  open: openCompareNodeFullscreen,
  pictures: { picture: ({ vdCompare }) => vdCompare.genSrc },
  graph: {
    inputAdded: compareInput,
    inputRemoved: forgetInput,
    // Hidden links count here as well: hiding one leaves its picture an input. Sides without an id
    // are left out, while `links` lists both.
    sources: ({ vdCompare: { refId, genId } }) => [refId, genId].filter(Boolean),
    links: ({ vdCompare: { refId, genId, refLinkHidden, genLinkHidden } }) => [
      { role: 'ref', from: refId, isHidden: refLinkHidden },
      { role: 'gen', from: genId, isHidden: genLinkHidden },
    ],
    // Any role but `ref` is taken for `gen`.
    hideLink({ vdCompare }, role, isHidden) {
      vdCompare[role === 'ref' ? 'refLinkHidden' : 'genLinkHidden'] = isHidden;
    },
  },
  words: {
    describe({ vdCompare: { refRole, room } }) {
      const short = `对比节点：${refRole || '参考'} / 生成${room ? ` · ${room}` : ''}`;
      return {
        short,
        full: `${short} · 拖动画布节点或中间轴查看细节`,
        status: '对比节点 · 拖动中间轴查看细节',
      };
    },
  },
};
