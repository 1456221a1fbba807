import { KIND_TRAITS } from '../../canvas/cards/kind-traits';
import { storedUnlessChanged } from '../../canvas/cards/stored-record';
import { FED_WITH_PICTURES } from '../../canvas/kinds/image/import/feed-pictures';
import type { NodeKind } from '../../canvas/stage/node-kinds';
import { newCount, outcomeOf } from '../../canvas/stage/node-work/work-outcome';
import type { NodeRecord } from '../../contract/canvas-state';
import { openSoftEditor } from './editor/open-furnishing-editor';
import { extractSoftItemsForNode } from './extraction/extract';
import { SOFT_TITLE, type SoftPlacement, softStatusCounts, storedSoftConfig } from './items';
import { buildSoftGroup, describeSoft } from './soft-card';
import type { SoftNode } from './soft-node';

/** The furnishing of a room: found in its renderings, matched to products, and handed on to books. */
export const softKind: NodeKind<SoftNode> = {
  ...KIND_TRAITS.soft,
  ...FED_WITH_PICTURES,
  type: 'soft',
  build: buildSoftGroup,
  write: (node) => storedUnlessChanged(node, describeSoft(node)),
  remapIds: withNewIds,
  create: {
    label: SOFT_TITLE,
    icon: 'soft',
    after: 'layout',
    takesSeveral: true,
    besides: ['image', 'variant', 'generator'],
    isOpened: true,
  },
  open: openSoftEditor,
  words: {
    describe({ vdSoft: { items, room } }) {
      const short = `${SOFT_TITLE} · ${items.length} 项 · 确认 ${softStatusCounts(items).confirmed}`;
      const status = `${SOFT_TITLE}节点 · 双击进入识图、定位与选品`;
      return { short, full: `${short} · ${room || '未指定空间'}`, status };
    },
  },
  work: {
    engine: ({ vdSoft }) => vdSoft.visionEngine,
    ahead: () => ({ label: SOFT_TITLE, isReviewed: true }),
    async step(node, { anew } = {}) {
      const waits = (message: string) => outcomeOf({ ...newCount(), waiting: [node.vdId] }, message);
      const { items } = node.vdSoft;
      if (items.length && !anew) {
        if (items.some(({ confirmed }) => !confirmed)) return waits('软装清单已经存在，等待人工确认');
        return outcomeOf({ ...newCount(), made: [node.vdId] }, '软装已确认，进入下游排版');
      }
      const outcome = await extractSoftItemsForNode(node);
      return outcome.ending === 'made' ? waits('软装已提取，等待人工确认') : outcome;
    },
  },
};

/** A copy finds its pieces in the copies of its renderings. */
function withNewIds(record: NodeRecord, newId: (id: unknown) => unknown): NodeRecord {
  const copied = (id: string) => String(newId(id));
  const moved = ({ picture, ...place }: SoftPlacement): SoftPlacement => {
    const sourceNodeId = copied(place.sourceNodeId);
    // In another project, the copy of a picture has a file of its own.
    return { ...place, sourceNodeId, ...(picture && sourceNodeId === place.sourceNodeId && { picture }) };
  };
  const soft = storedSoftConfig(record.soft);
  const items = soft.items.map((item) => ({
    ...item,
    sourceNodeId: copied(item.sourceNodeId),
    placements: item.placements.map(moved),
  }));
  return { ...record, soft: { ...soft, items } };
}
