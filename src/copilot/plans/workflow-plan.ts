import { isGroupNode } from '../../canvas/kinds/groups/group-node';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { nodeKind } from '../../canvas/stage/node-kinds';
import { nodeById } from '../../canvas/stage/node-list';
import { selection } from '../../canvas/stage/selection';
import { isGeneratorNode } from '../../generation/generator/generator-node';
import { groupsAtInputs } from '../../generation/runs/expand-inputs';
import type { Unclear } from '../intents/order-for';
import { type WorkflowNodeDescriptor, workflowNodeDescriptor } from '../workflows/workflow-steps';
import { newPlan } from './new-plan';
import type { Plan } from './plan';
import { ALL_THERE, picturesToCome, questionsToCome, runNodes } from './run-nodes';

/** What is missing of the selected nodes. */
export function workflowPlan(selected: readonly CanvasNode[] = selection()): Plan | Unclear {
  const ids = selected.map(({ vdId }) => vdId);
  // What these make would be bought without having been counted.
  if (selected.some((node) => hasMergedWork(node) || isFedByMergedWork(node))) {
    return {
      error: '合并节点',
      text: '选中的节点里有合并节点，或用到合并节点里的结果。请先选中它按 Q 展开，再告诉我运行，这样才知道要生成多少张。',
    };
  }
  const steps = stepsOf(ids);
  if (!steps.length) return { error: '没有运行对象', text: '请先在画布中选中需要运行的工作流节点。' };
  if (!steps.some(({ executionMode }) => executionMode === 'auto')) {
    const text = '当前选择只包含输入数据或人工操作节点，没有可自动执行的处理节点。';
    return { error: '没有可执行节点', text: [text, ...awaitedBy(steps)].join('') };
  }
  return newPlan('workflow', [], {
    nodeIds: ids.toSorted(),
    details() {
      const now = stepsOf(ids);
      const [automatic, data, manual] = ['auto', 'data', 'manual'].map(
        (mode) => now.filter(({ executionMode }) => executionMode === mode).length,
      );
      return [
        ['选中节点', `${now.length} 个`],
        ['自动节点', `${automatic} 个`],
        ['数据节点', `${data} 个`],
        ['人工关卡', manual ? `${manual} 个` : '无'],
        ['执行方式', manual ? '运行到人工节点后暂停' : '按依赖顺序自动运行'],
        ['将生成', `${picturesToCome(ids)} 张图片（已完成的不再购买）`],
      ];
    },
    notes: () => awaitedBy(stepsOf(ids)),
    missing: () => null,
    toBuy: () => picturesToCome(ids),
    toAsk: () => questionsToCome(ids),
    async carryOut(run) {
      const isDone = hasAll(ids);
      const ending = await runNodes({ ...run, nodeIds: ids }, 'workflow');
      if (!isDone || ending.hasFailed || ending.waitingIds.length) return ending;
      return { ...ending, words: ALL_THERE, message: `${ALL_THERE}。需要重新生成时，请在生成节点的面板上点“生成”。` };
    },
  });
}

type Step = Pick<WorkflowNodeDescriptor, 'label' | 'executionMode' | 'manualReason'>;

/** What these nodes would do now, carried out together. */
function stepsOf(ids: readonly string[]): Step[] {
  const wishes = { goesOn: true, along: new Set(ids) };
  return ids.flatMap((id) => {
    const step = workflowNodeDescriptor(id, wishes);
    // Merged photographs are expanded by the run itself.
    return step ? { ...step, ...(isGroupNode(nodeById(id)) && { executionMode: 'data' }) } : [];
  });
}

/** Whether these are generators, with what feeds them, that have made all their pictures. */
function hasAll(ids: readonly string[]): boolean {
  const isData = (id: string) => workflowNodeDescriptor(id)?.executionMode === 'data';
  return picturesToCome(ids) === 0 && ids.every((id) => isGeneratorNode(nodeById(id)) || isData(id));
}

/** What the user has to do for them. */
function awaitedBy(steps: readonly Step[]): string[] {
  return steps.flatMap(({ executionMode, label, manualReason }) =>
    executionMode === 'manual' ? `「${label}」${manualReason}。` : [],
  );
}

/** Whether a node works from all that a merged one has made: nobody knows how much that is. */
function isFedByMergedWork(node: CanvasNode): boolean {
  return groupsAtInputs(node).some(({ vdCollapsedTemplate: { nodes: members }, vdCollapsedBoundaryEdges: edges }) => {
    const feeding = edges.flatMap(({ from, to }) => (to === node.vdId ? from : []));
    return members.some(({ id, type }) => type === 'generator' && feeding.includes(id));
  });
}

/** Whether a node is the card of a group in which something else than pictures is merged. */
function hasMergedWork(node: CanvasNode): boolean {
  return (
    isGroupNode(node) &&
    node.vdCollapsedTemplate.nodes.some(({ type }) => {
      const { step, ahead } = nodeKind(type)?.work ?? {};
      return step || ahead;
    })
  );
}
