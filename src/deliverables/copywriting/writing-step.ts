/*
 * Gives a book its writing step in a workflow: an estimate of the questions it will cost, and the
 * run itself. The run first takes in what connected nodes have made, then settles what it can
 * without a model: a book of furnishing alone gets a fixed concept, and a fully written one is
 * left as it is. Only the remaining books go on to `generateLayoutBookCopy`.
 */
import { graphInputNodesForPort } from '../../canvas/graph/connected';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { type NodeKind, nodeKind } from '../../canvas/stage/node-kinds';
import type { StepWishes } from '../../canvas/stage/node-steps';
import { newCount, outcomeOf, refuse, type WorkOutcome } from '../../canvas/stage/node-work/work-outcome';
import { rewriteBook } from '../books/card/book-step';
import { takeResults } from '../books/card/connected-items';
import type { LayoutNode } from '../books/card/layout-node';
import { presentLayout } from '../books/plan/book';
import { hasPageCopy, isWritten } from '../books/plan/page-copy';
import { layoutGridSpec, layoutMediaPages, softConfigsForLayout } from '../books/plan/page-plan';
import { softVisionTarget } from '../furnishing/vision-choices';
import { generateLayoutBookCopy } from './write-book';

/** What a book without pictures is about. */
const OF_FURNISHING = '以软装选品与空间材质为线索，整理材质、色彩、灯光和生活方式的整体关系。';

/** In a workflow, a book gets its words. */
export const WRITING_STEP: NodeKind<LayoutNode>['work'] = {
  step: writeWords,
  ahead: (card, wishes) => ({ label: '撰写整册文案', questions: questionsAhead(card, wishes) }),
};

/** One for what the book is about, and one a page: also of the pictures that are still to come into it. */
function questionsAhead(card: LayoutNode, { goesOn, anew, along }: StepWishes = {}): number {
  const layout = presentLayout(card);
  // Only nodes that take part in the same run count here; their own forecasts say how many
  // pictures they will add.
  const making = graphInputNodesForPort(card, 'media').filter(({ vdId }) => along?.has(vdId));
  const coming = making.map((node) => nodeKind(node.vdType)?.work?.ahead?.(node, { goesOn, along }).pictures ?? 0);
  const count = coming.reduce((sum, pictures) => sum + pictures, layout.items.length);
  // With room for 4 pictures a page, 6 in the book and 3 to come make 9, hence 3 pages.
  const pages = Math.ceil(count / layoutGridSpec(layout).capacity);
  const written = layoutMediaPages(layout).filter((page) => hasPageCopy(layout, page)).length;
  // If 1 of those 3 pages has its words and the concept is blank, 2 + 1 = 3 texts are missing.
  const missing = pages - written + (layout.concept.trim() ? 0 : 1);
  if (!pages || (!missing && !anew)) return 0;
  // Going on asks only for what is missing; otherwise the whole book is written again, each page
  // and the concept.
  return goesOn ? missing : pages + 1;
}

async function writeWords(card: LayoutNode, { goesOn, anew }: StepWishes = {}): Promise<WorkOutcome> {
  // Comes before the book is read, so that the pages and checks below include the results just
  // taken.
  takeResults(card);
  const { vdLayout, vdId } = card;
  const done = { ...newCount(), made: [vdId] };
  const layout = presentLayout(card);
  const pages = layoutMediaPages(layout);
  if (pages.length === 0) {
    if (softConfigsForLayout(card).length === 0) return refuse('排版节点还没有图片或软装清单');
    // A concept that is already there stays, and no model is asked in this branch.
    if (!vdLayout.concept.trim()) {
      rewriteBook(card, { ...vdLayout, concept: OF_FURNISHING });
      afterMutation();
    }
    return outcomeOf(done, '软装选品页已更新');
  }
  if (isWritten(layout) && !anew) return outcomeOf(done, '整册文案已存在');
  const target = softVisionTarget();
  if (!target) return refuse('请先配置可用的方案文案视觉模型');
  // Without `goesOn`, `onlyMissing` falls back to false, so a partly written book has all its
  // texts asked for again.
  return generateLayoutBookCopy(card, target, { onlyMissing: goesOn });
}
