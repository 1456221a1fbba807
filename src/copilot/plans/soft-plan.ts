/*
 * Builds the plan that extracts furnishing from pictures and, if asked, lays it out in a book.
 * `place` puts the nodes on the canvas, and `carryOut` runs them through `runNodes`. The created
 * ids are kept in the closure, so that repeated placing can build on them.
 */
import { nodeById } from '../../canvas/stage/node-list';
import { loadVisionConfig, visionProvider } from '../../providers/vision';
import { createLayoutWorkflowFromIds, createSoftWorkflowFromIds } from '../workflows/make-workflows';
import { newPlan } from './new-plan';
import type { Plan, PlannedPicture } from './plan';
import { runNodes } from './run-nodes';

/** A list of what furnishes the rooms in pictures; `withBook` also puts it into a book. */
export function softPlan(pictures: readonly PlannedPicture[], withBook: boolean): Plan {
  /** Those that are there though the book could not be made. */
  let softIds: readonly string[] = [];
  return newPlan('soft', pictures, {
    details: () => [
      ['上下文图片', `${pictures.length} 张`],
      ['软装批次', '按空间分组（每组最多8张）'],
      ['识别模型', loadVisionConfig()?.label ?? '未配置视觉模型'],
      ['执行关卡', '提取后等待人工确认'],
      ['后续', withBook ? '创建方案排版节点' : '停留在选品复核'],
    ],
    notes: () => [],
    missing: () => (loadVisionConfig() ? null : visionProvider()),
    toBuy: () => 0,
    place: {
      words: '正在创建软装提取工作流…',
      async run() {
        const ids = pictures.map(({ id }) => id);
        // Assigned before the book is made: if that throws, the next try finds these nodes and
        // adds only the book. One survivor is enough for reuse; `runNodes` reports the gone ones
        // as failed.
        if (!softIds.some(nodeById)) ({ softIds } = await createSoftWorkflowFromIds(ids));
        const words = `已创建 ${softIds.length} 个软装提取节点`;
        if (!withBook) return { nodeIds: softIds, words: `${words}。` };
        const { layoutId } = await createLayoutWorkflowFromIds(ids, softIds);
        return { nodeIds: [...softIds, layoutId], words: `${words}和方案排版节点。` };
      },
    },
    carryOut: (run) => runNodes(run, 'soft'),
  });
}
