/*
 * Plans a book: named pictures or furnishing lists alone get a new layout node, while a selected
 * book is used again. The number of pictures is fixed when the plan is made, but whether the copy
 * is written is looked up at each call, so the card follows later edits. Placing settles which
 * node is used, and carrying out then runs it.
 */
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { nodeById } from '../../canvas/stage/node-list';
import { isLayoutNode } from '../../deliverables/books/card/layout-node';
import { presentLayout } from '../../deliverables/books/plan/book';
import { isWritten } from '../../deliverables/books/plan/page-copy';
import { layoutGridSpec } from '../../deliverables/books/plan/page-plan';
import { loadVisionConfig, visionProvider } from '../../providers/vision';
import { joined } from '../../shell/texts';
import { NO_PICTURES, type Unclear } from '../intents/order-for';
import { createLayoutWorkflowFromIds } from '../workflows/make-workflows';
import { newPlan } from './new-plan';
import type { Plan, PlannedPicture } from './plan';
import { runNodes } from './run-nodes';

/** A book of pictures and the `selected` furnishing lists, or the selected one. */
export function layoutPlan(pictures: readonly PlannedPicture[], selected: readonly CanvasNode[]): Plan | Unclear {
  const softIds = selected.filter(({ vdType }) => vdType === 'soft').map(({ vdId }) => vdId);
  // Pictures that are named make a new one.
  const book = pictures.length ? undefined : selected.find(isLayoutNode);
  if (!book && !pictures.length && !softIds.length) return NO_PICTURES;
  const { vdId: bookId } = book ?? {};
  const layout = book && presentLayout(book);
  // A selected book counts its own items, as no pictures are named then; furnishing lists alone
  // give 0.
  const count = layout?.items.length ?? pictures.length;
  const { capacity } = layoutGridSpec(layout ?? { columns: count > 1 ? 2 : 1 });
  /** What the user may have corrected is not written anew. */
  const hasWords = () => {
    const now = nodeById(bookId);
    return isLayoutNode(now) && isWritten(presentLayout(now));
  };
  // One question for each group of up to `capacity` pictures, and one more: 5 pictures at a
  // capacity of 2 make 3 + 1 = 4.
  const toAsk = () => (count && !hasWords() ? Math.ceil(count / capacity) + 1 : 0);
  const whoWrites = () => {
    if (hasWords()) return '文案已齐全，不会重写';
    const questions = `最多提问 ${toAsk()} 次`;
    return count ? joined(loadVisionConfig()?.label ?? '未配置视觉模型', questions) : '软装页面无需图片文案模型';
  };
  return newPlan('layout', pictures, {
    nodeIds: [bookId, ...softIds.toSorted()],
    details: () => [
      ['效果图', `${count} 张`],
      ['软装节点', softIds.length ? `${softIds.length} 个` : '未选择'],
      ['文案模型', whoWrites()],
      ['输出', bookId ? '写入已选中的方案排版节点' : '页面与设计文案'],
      ['导出', '运行后可手动导出网页或PDF'],
    ],
    notes: () => [],
    // Without pictures no copy is asked for, so no vision model has to be set up.
    missing: () => (!count || loadVisionConfig() ? null : visionProvider()),
    toBuy: () => 0,
    toAsk,
    place: {
      words: '正在创建方案排版节点…',
      async run() {
        if (bookId) {
          // The book can be deleted between planning and placing.
          if (!nodeById(bookId)) throw new Error('计划中的方案排版节点已被删除');
          return { nodeIds: [bookId], words: '将使用画布中已选中的方案排版节点。' };
        }
        const ids = pictures.map(({ id }) => id);
        const { layoutId } = await createLayoutWorkflowFromIds(ids, softIds);
        return { nodeIds: [layoutId], words: '已在画布创建方案排版节点。' };
      },
    },
    async carryOut(run) {
      const words = '方案书的文案已经齐全，没有重新撰写';
      // Read before the run, since copy that the run itself writes would count as well afterwards.
      const isDone = hasWords();
      const ending = await runNodes(run, 'layout');
      if (!isDone || ending.hasFailed) return ending;
      return { ...ending, words, message: `${words}。需要重写时，可在它的编辑器中点“生成整册文案”。` };
    },
  });
}
