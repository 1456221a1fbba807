/*
 * Carries out canvas nodes as one workflow and turns its outcome into a plan's ending. `runNodes`
 * sorts out nodes that have left the canvas, passes progress to the caller through `say` and
 * `sayStep`, and hands the outcome to `withGone` and then `endingOf`. There the results are
 * flattened in run order and worded by `renderWords` for batches of renders, or by `workflowWords`
 * for other kinds. The counting functions pass the same `goesOn` as the run, so changing it in one
 * place alone would let the announced number drift from what is ordered.
 */
import { nodeById } from '../../canvas/stage/node-list';
import { cancelNodeWork } from '../../canvas/stage/node-work/node-work';
import { joined } from '../../shell/texts';
import type { DagRunOutcome, WorkflowNodeResult } from '../workflows/dag';
import { NOT_THERE, runWorkflowByIds } from '../workflows/run-workflow';
import { picturesAhead, questionsAhead, workflowNodeDescriptor } from '../workflows/workflow-steps';
import type { PlanEnding, PlanKind, PlanRun, PlanStep } from './plan';

/**
 * A cancelled step is shown as skipped. A status without an entry here is shown as done by
 * `runNodes`.
 */
const STATES: Record<string, PlanStep['state']> = {
  success: 'done',
  waiting: 'waiting',
  failed: 'failed',
  skipped: 'skipped',
  cancelled: 'skipped',
};

export const ALL_THERE = '图片都已在画布上，没有重新生成';

/**
 * Counts as failed yet not as unfinished, since no nodes are left to go on with.
 */
const GONE: PlanEnding = {
  words: '计划的节点已不在画布上，没有运行',
  message: '计划的节点已被删除或合并，没有运行任何步骤。需要时请重新告诉我。',
  hasFailed: true,
  isUnfinished: false,
  madeIds: [],
  waitingIds: [],
};

/** How many pictures nodes would order now: what they have made already is not bought again. */
export function picturesToCome(ids: readonly string[]): number {
  return picturesAhead(ids, { goesOn: true });
}

/** How often they would ask a model for words. */
export function questionsToCome(ids: readonly string[]): number {
  return questionsAhead(ids, { goesOn: true });
}

/** Carries out nodes as one workflow, and only what is missing of it. */
export async function runNodes({ nodeIds, signal, say, sayStep }: PlanRun, kind: PlanKind): Promise<PlanEnding> {
  const gone = nodeIds.filter((id) => !nodeById(id));
  // An empty list ends here too, as 0 equals 0. When just some are gone, the run goes ahead and
  // `withGone` adds them as failures.
  if (gone.length === nodeIds.length) return GONE;
  // Numbered by place in `nodeIds`, gone ones included: the second id is 批次 2 even if the first
  // has left the canvas.
  const names = new Map(kind === 'render' ? nodeIds.map((id, index) => [id, `批次 ${index + 1}`]) : []);
  /** With the members of groups, once they are at work. */
  const atWork = new Set(nodeIds);
  // Data nodes are never reported as steps, but they still join `atWork`, so that a stop reaches
  // them as well.
  const step = (id: string, words: string, state: PlanStep['state']) => {
    const { label = '', executionMode } = workflowNodeDescriptor(id) ?? {};
    atWork.add(id);
    if (executionMode !== 'data') sayStep({ id, name: names.get(id) ?? label, words, state });
  };
  // Reads `atWork` when the abort comes, so ids that `step` has added during the run are cancelled
  // too.
  const stop = () => {
    for (const id of atWork) cancelNodeWork(id);
  };
  signal.addEventListener('abort', stop);
  let done = 0;
  const tell = () =>
    say(
      kind === 'render'
        ? `群组运行中 · ${done}/${nodeIds.length} 个批次`
        : `通用群组运行中 · ${done}/${nodeIds.length} 个节点`,
    );
  for (const id of nodeIds) step(id, '等待', 'awaited');
  tell();
  try {
    const outcome = await runWorkflowByIds(nodeIds, {
      goesOn: true,
      // An abort event does not fire again for a listener added after it, so a signal aborted
      // beforehand is noticed only through this flag.
      shouldStop: () => signal.aborted,
      onNodeStatus: (id, words) => step(id, words, 'running'),
      onProgress({ node, result: { status, message = '' } }) {
        done += 1;
        step(node.id, status === 'skipped' ? '前面的步骤还没有完成' : message, STATES[status] ?? 'done');
        tell();
      },
    });
    return endingOf(withGone(outcome, gone), kind, signal.aborted);
  } finally {
    // Also runs when the workflow throws; a listener left behind would let a later abort cancel
    // new work on the same nodes.
    signal.removeEventListener('abort', stop);
  }
}

/** With those that had left the canvas before: the user has been told that they would be carried out. */
function withGone(outcome: DagRunOutcome, gone: readonly string[]): DagRunOutcome {
  const { order, results, summary } = outcome;
  // Entries in the shape of ordinary results, so that `endingOf` and the wording count them like
  // other failures; `summary.failed` has to grow by the same number.
  const failed = gone.map((nodeId) => [nodeId, { nodeId, status: 'failed', message: NOT_THERE }]);
  return {
    ...outcome,
    order: [...order, ...gone],
    results: { ...results, ...Object.fromEntries(failed) },
    summary: { ...summary, failed: summary.failed + gone.length },
  };
}

function endingOf(outcome: DagRunOutcome, kind: PlanKind, isStopped: boolean): PlanEnding {
  const { results, order, summary, cancelled } = outcome;
  // Ids without a result drop out. Batches are recast before anything is counted, so one turned
  // into a failure by `asBatch` shows up in `hasFailed` and not in `waitingIds`.
  const all = order.flatMap((id) => results[id] ?? []).map((step) => (kind === 'render' ? asBatch(step) : step));
  const isCancelled = cancelled || isStopped;
  // A node can succeed as a whole and still have lost single pictures, which its own `failed`
  // count tells. After a cancel nothing counts as failed, but the ending is still unfinished.
  const hasFailed = !isCancelled && all.some(({ status, failed = 0 }) => status === 'failed' || failed > 0);
  return {
    ...(kind === 'render' ? renderWords(all, isCancelled) : workflowWords(all, summary, { kind, isCancelled })),
    hasFailed,
    isUnfinished: isCancelled || hasFailed || summary.skipped > 0,
    madeIds: all.flatMap(({ resultIds = [], status }) => (status === 'waiting' ? [] : resultIds)),
    waitingIds: all.flatMap(({ nodeId, status }) => (status === 'waiting' ? nodeId : [])),
  };
}

/** A batch has all that it needs from the plan: where something has gone since, nobody is asked to bring it. */
function asBatch(step: WorkflowNodeResult): WorkflowNodeResult {
  // Result ids mark a batch whose pictures are ordered; only such a batch goes on waiting.
  return step.status === 'waiting' && !step.resultIds?.length ? { ...step, status: 'failed' } : step;
}

/** What waits is no step of the user's: somebody else has ordered its pictures, or they could not be stored. */
function isComing({ resultIds = [] }: WorkflowNodeResult): boolean {
  // A result id that is not on the canvas stands for a picture still to come. Without result ids
  // the answer is false, and the step is taken to wait for the user.
  return resultIds.some((id) => !nodeById(id));
}

type Words = Pick<PlanEnding, 'words' | 'message'>;

/** What has become of batches of renders: they wait only when their pictures are paid for and cannot be stored. */
function renderWords(batches: readonly WorkflowNodeResult[], isCancelled: boolean): Words {
  const made = batches.reduce((sum, { created = 0 }) => sum + created, 0);
  if (isCancelled) {
    return {
      words: `任务已取消 · 已保留完成的 ${made} 张结果`,
      message: `群组任务已取消。取消前完成的 ${made} 张结果仍保留在画布中；已下单的仍会送来，不会重复购买。`,
    };
  }
  const failed = batches.reduce((sum, batch) => sum + (batch.failed ?? 0), 0);
  // Batches that failed without a count of failed pictures. They are told apart from `failed`,
  // which counts pictures: one batch losing 2 pictures adds 2 there and nothing here.
  const unbegun = batches.filter((batch) => batch.status === 'failed' && !batch.failed);
  const waiting = batches.filter(({ status }) => status === 'waiting').length;
  const stored = waiting ? `有 ${waiting} 个批次的图片已下单、还没有送到：会自动送来，或可在画布的卡片上取回。` : '';
  if (!made && !failed && !unbegun.length && !waiting) {
    return { words: ALL_THERE, message: `${ALL_THERE}。` };
  }
  if (!failed && !unbegun.length) {
    return {
      words: joined(`运行完成 · 已生成 ${made} 张结果`, waiting > 0 && `${waiting} 个批次待取回`),
      message: `群组运行完成：已生成 ${made} 张结果，并自动连接到生成节点。${stored}`,
    };
  }
  const what = [
    failed ? `${failed} 张失败` : '',
    unbegun.length ? `${unbegun.length} 个批次失败（${unbegun[0]?.message}）` : '',
  ].filter(Boolean);
  return {
    words: joined(`运行结束 · 成功 ${made} 张`, ...what),
    message: `群组运行结束：生成 ${made} 张，有 ${what.join('、')}。失败结果仍保留在画布中，可单独检查并重试。${stored}`,
  };
}

function workflowWords(
  steps: readonly WorkflowNodeResult[],
  { success, failed, skipped, waiting }: DagRunOutcome['summary'],
  { kind, isCancelled }: { kind: PlanKind; isCancelled: boolean },
): Words {
  // Only the first failure's message is quoted, however many nodes failed.
  const reason = steps.find(({ status }) => status === 'failed')?.message ?? '';
  if (isCancelled) {
    const words = `群组任务已取消 · 已完成 ${success} 个节点`;
    return { words, message: words };
  }
  // The order of these cases matters. One step waiting for the user is enough to skip this branch
  // and get the pause wording below, even if others only wait for pictures.
  if (waiting && steps.every((step) => step.status !== 'waiting' || isComing(step))) {
    return {
      words: joined('运行结束', `${waiting} 个节点的图片还没有送到`, failed > 0 && `失败 ${failed} 个`),
      message: `${waiting} 个节点的图片已下单、还没有送到：会自动送来，或可在画布的卡片上取回。${failed ? `另有 ${failed} 个节点失败：${reason}` : ''}`,
    };
  }
  if (waiting) {
    return {
      words: joined(`运行已暂停 · ${waiting} 个节点等待人工确认`, failed > 0 && `失败 ${failed} 个`),
      message: `工作流已运行到人工确认节点。请在画布中完成确认后再让我继续运行。${failed ? `另有 ${failed} 个节点失败：${reason}` : ''}`,
    };
  }
  if (failed) {
    return {
      words: `运行结束 · 成功 ${success} · 失败 ${failed} · 跳过 ${skipped}`,
      message: `工作流运行结束：成功 ${success} 个节点，失败 ${failed} 个，跳过 ${skipped} 个。${reason}`,
    };
  }
  // Reached only when no whole node failed: nodes with 2 and 1 lost items give 3 here.
  const lost = steps.reduce((sum, step) => sum + (step.failed ?? 0), 0);
  const words = kind === 'layout' ? '方案文案与页面已生成' : `群组运行完成 · 成功 ${success} 个节点`;
  return {
    words: joined(words, lost > 0 && `其中 ${lost} 项失败`),
    message: lost ? `工作流运行结束，其中 ${lost} 项失败，可说「继续」补做。` : '工作流运行完成。',
  };
}
