import { changeFields } from '../../canvas/editing/history/fields';
import type { NodeKind, StepWishes } from '../../canvas/stage/node-kinds';
import { newCount, outcomeOf, refuse, type WorkOutcome } from '../../canvas/stage/node-work/work-outcome';
import { takeResults } from '../books/card/connected-items';
import type { LayoutNode } from '../books/card/layout-node';
import { presentLayout } from '../books/plan/book';
import { isWritten } from '../books/plan/page-copy';
import { layoutMediaPages, softConfigsForLayout } from '../books/plan/page-plan';
import { softVisionTarget } from '../furnishing/vision-choices';
import { generateLayoutBookCopy } from './write-book';

/** What a book without pictures is about. */
const OF_FURNISHING = '以软装选品与空间材质为线索，整理材质、色彩、灯光和生活方式的整体关系。';

/** In a workflow, a book gets its words. */
export const WRITING_STEP: NodeKind<LayoutNode>['work'] = {
  step: writeWords,
  ahead(card) {
    const label = '撰写整册文案';
    return isWritten(presentLayout(card)) ? { label } : { label, questions: '整册 1 次，每页图片 1 次' };
  },
};

async function writeWords(card: LayoutNode, { goesOn, anew }: StepWishes = {}): Promise<WorkOutcome> {
  takeResults(card);
  const { vdLayout, vdId } = card;
  const done = { ...newCount(), made: [vdId] };
  const layout = presentLayout(card);
  const pages = layoutMediaPages(layout);
  if (pages.length === 0) {
    if (softConfigsForLayout(card).length === 0) return refuse('排版节点还没有图片或软装清单');
    if (!vdLayout.concept.trim()) changeFields<LayoutNode>(card, { vdLayout: { ...vdLayout, concept: OF_FURNISHING } });
    return outcomeOf(done, '软装选品页已更新');
  }
  if (isWritten(layout) && !anew) return outcomeOf(done, '整册文案已存在');
  const target = softVisionTarget();
  if (!target) return refuse('请先配置可用的方案文案视觉模型');
  return generateLayoutBookCopy(card, target, { onlyMissing: goesOn });
}
