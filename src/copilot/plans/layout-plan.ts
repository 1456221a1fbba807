import { nodeById } from '../../canvas/stage/node-list';
import { selection } from '../../canvas/stage/selection';
import { isLayoutNode } from '../../deliverables/books/card/layout-node';
import { layoutGridSpec } from '../../deliverables/books/plan/page-plan';
import { loadVisionConfig, visionProvider } from '../../providers/vision';
import { joined } from '../../shell/texts';
import { createLayoutWorkflowFromIds } from '../workflows/make-workflows';
import { newPlan } from './new-plan';
import type { Plan, PlannedPicture } from './plan';
import { runNodes } from './run-nodes';

/** A book of pictures and furnishing lists, or the one that is selected now. */
export function layoutPlan(pictures: readonly PlannedPicture[]): Plan {
  const selected = selection();
  const softIds = selected.filter(({ vdType }) => vdType === 'soft').map(({ vdId }) => vdId);
  // Pictures that are named make a new one.
  const book = pictures.length ? undefined : selected.find(isLayoutNode);
  const { vdId: bookId, vdLayout } = book ?? {};
  const count = vdLayout?.items.length ?? pictures.length;
  const { capacity } = layoutGridSpec(vdLayout ?? { columns: count > 1 ? 2 : 1 });
  const questions = `最多提问 ${Math.ceil(count / capacity) + 1} 次`;
  return newPlan('layout', pictures, {
    details: () => [
      ['效果图', `${count} 张`],
      ['软装节点', softIds.length ? `${softIds.length} 个` : '未选择'],
      [
        '文案模型',
        count ? joined(loadVisionConfig()?.label ?? '未配置视觉模型', questions) : '软装页面无需图片文案模型',
      ],
      ['输出', bookId ? '写入已选中的方案排版节点' : '页面与设计文案'],
      ['导出', '运行后可手动导出网页或PDF'],
    ],
    notes: () => [],
    missing: () => (!count || loadVisionConfig() ? null : visionProvider()),
    toBuy: () => 0,
    place: {
      words: '正在创建方案排版节点…',
      async run() {
        if (bookId) {
          if (!nodeById(bookId)) throw new Error('计划中的方案排版节点已被删除');
          return { nodeIds: [bookId], words: '将使用画布中已选中的方案排版节点。' };
        }
        const ids = pictures.map(({ id }) => id);
        const { layoutId } = await createLayoutWorkflowFromIds(ids, softIds);
        return { nodeIds: [layoutId], words: '已在画布创建方案排版节点。' };
      },
    },
    carryOut: (run) => runNodes(run, 'layout'),
  });
}
