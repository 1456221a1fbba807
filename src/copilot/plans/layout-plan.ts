import { nodeById } from '../../canvas/stage/node-list';
import { selection } from '../../canvas/stage/selection';
import { asRecord } from '../../contract/plain';
import { loadVisionConfig, visionProvider } from '../../providers/vision';
import { createLayoutWorkflowFromIds } from '../workflows/make-workflows';
import { newPlan } from './new-plan';
import type { Plan, PlannedPicture } from './plan';
import { runNodes } from './run-nodes';

/** A book of pictures and furnishing lists, or the one that is selected now. */
export function layoutPlan(pictures: readonly PlannedPicture[]): Plan {
  const selected = selection();
  const softIds = selected.filter(({ vdType }) => vdType === 'soft').map(({ vdId }) => vdId);
  const book = selected.find(({ vdType }) => vdType === 'layout');
  const items = book && 'vdLayout' in book ? asRecord(book.vdLayout).items : [];
  const count = Math.max(Array.isArray(items) ? items.length : 0, pictures.length);
  const bookId = pictures.length ? undefined : book?.vdId;
  return newPlan('layout', pictures, {
    details: () => [
      ['效果图', `${count} 张`],
      ['软装节点', softIds.length ? `${softIds.length} 个` : '未选择'],
      ['文案模型', count ? (loadVisionConfig()?.label ?? '未配置视觉模型') : '软装页面无需图片文案模型'],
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
