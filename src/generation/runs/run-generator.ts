import { afterMutation } from '../../canvas/engine/after-mutation';
import { say } from '../../canvas/engine/say';
import { beginCreationCapture, commitCreationCapture } from '../../canvas/nodes/history/creation';
import { randomBase36 } from '../../contract/ids';
import { loadConfigs } from '../../providers/engine-configs';
import { logBoot } from '../../shell/boot-log';
import { lasting } from '../../shell/lasting-work';
import { clearErrorCardsForSource, removeErrorCards } from '../errors/error-cards';
import type { ErrorNode } from '../errors/error-node';
import type { GeneratorNode } from '../generator/generator-node';
import { DESIGN_MODE_PLAN, normalizeDesignMode } from '../modes/design-modes';
import { effectiveGeneratorParams } from '../params/effective-params';
import type { GeneratorParams } from '../params/generator-params';
import { beginRun, type GeneratorRun, type RunOutcome } from './active-runs';
import { addCost } from './generation-log';
import { makePictures } from './making';
import { prepareRun, type ReadyRun } from './preparation';
import { cancelledRun, endedRun, type Progress, preparing, total } from './progress';
import { type CameraInput, structureInputs, takeInputs } from './run-inputs';
import { type Again, placeTasks, tasksOf } from './tasks';

/** Pictures for each camera. */
const MOST = 4;

/**
 * Has a generator make its pictures: as many as it is set to, for each that it is connected to. They come beside it in the
 * project in which it was started, wherever that is by then. One that works already is left alone. `again` asks for a single
 * picture that has failed.
 */
export async function runGeneratorNode(node: GeneratorNode, again?: ErrorNode): Promise<RunOutcome> {
  const params = effectiveGeneratorParams(node);
  const mode = normalizeDesignMode(params.designMode);
  const { nodes: cameras } = structureInputs(node, mode);
  if (!cameras.length) return refuse('生成节点左侧还没有连接图片');
  if (!loadConfigs()[params.engineId]?.apiKey) return refuse('请先在设置中配置引擎 API Key');
  const run = beginRun(node);
  if (!run) return { made: 0, failed: 0, message: '生成节点正在运行' };

  const progress: Progress = {
    cameras: again ? 1 : cameras.length,
    batch: again ? 1 : batchOf(params),
    isPlan: mode === DESIGN_MODE_PLAN,
    active: 0,
    made: 0,
    failed: 0,
    skipped: 0,
    times: [],
    sizes: new Set(),
  };
  // The generator is free at once, also while a picture that had come before is still being stored.
  run.signal.addEventListener('abort', () => run.end(cancelledRun(progress)));
  const work = {
    scope: run.scope,
    get running() {
      return Math.max(1, total(progress) - progress.made - progress.failed);
    },
  };
  if (again) removeErrorCards((card) => card === again);
  else clearErrorCardsForSource(node.vdId);
  return lasting(work, carryOut(run, node, params, progress, again && placeOf(again)));
}

function batchOf({ batch }: GeneratorParams): number {
  return Math.min(MOST, Math.max(1, batch || 1));
}

function placeOf(card: ErrorNode): Again {
  return { index: card.vdBatchIndex, total: card.vdBatchTotal, at: card.position() };
}

function refuse(message: string): RunOutcome {
  say(message, true);
  return { made: 0, failed: 0, message };
}

async function carryOut(
  run: GeneratorRun,
  node: GeneratorNode,
  params: GeneratorParams,
  progress: Progress,
  again?: Again,
): Promise<RunOutcome> {
  const capture = beginCreationCapture();
  const runId = `genrun-${Date.now().toString(36)}-${randomBase36(5)}`;
  try {
    run.say(preparing(progress));
    const ready = await prepare(node, params, progress);
    if (!again) progress.cameras = ready.cameras.length;
    if (!ready.cameras.length) {
      const what = progress.isPlan ? '楼层平面' : '结构机位';
      const message = `${what}全部读取失败，请检查图片文件是否还在项目里`;
      run.end(message);
      return refuse(message);
    }
    if (!run.signal.aborted) {
      const tasks = tasksOf(ready, batchOf(params), again);
      const placed = placeTasks(node, tasks, { scope: run.scope, recipe: ready.recipe, at: again?.at });
      await makePictures(placed, { run, runId, ready, progress, capture });
    }
  } catch (failure) {
    run.end('生成失败');
    throw failure;
  }
  const { made, failed } = progress;
  const isCancelled = run.signal.aborted;
  run.end(isCancelled ? cancelledRun(progress) : endedRun(progress));
  if (made) addCost(params.engineId, made, params.model);
  const message = made ? `生成节点已完成 ${made} 张${failed ? `，失败 ${failed} 张` : ''}` : endedRun(progress);
  commitCreationCapture(capture, '生成图片');
  if (made && run.scope.isOpen()) afterMutation(message);
  else if (made) say(`「${run.scope.project.name}」的${message}`);
  return { made, failed, message, ...(isCancelled && { isCancelled }) };
}

async function prepare(node: GeneratorNode, params: GeneratorParams, progress: Progress): Promise<ReadyRun> {
  const started = performance.now();
  const mode = normalizeDesignMode(params.designMode);
  const ready = await prepareRun(params, mode, takeInputs(node, params, mode));
  progress.skipped = ready.skipped.length;
  if (ready.skipped.length && ready.cameras.length) tellSkipped(ready.skipped, progress.isPlan);
  const conditioned = ready.cameras.filter(({ sent, picture }) => sent !== picture).length;
  const [all, materials] = [performance.now() - started, ready.materialTime].map(Math.round);
  logBoot(`[gen] 参考准备 ${all}ms · 材质拼图 ${materials}ms · 参考调色 ${conditioned} 机位`);
  return ready;
}

function tellSkipped(skipped: readonly CameraInput[], isPlan: boolean): void {
  const names = skipped.map(({ sourceIndex, label }) =>
    isPlan ? `${sourceIndex + 1}F「${label}」` : `机位 ${sourceIndex + 1}「${label}」`,
  );
  say(`已跳过 ${names.join('、')}：图片读取失败，其余继续生成`, true);
  logBoot(`[gen] 跳过无法读取的输入 · ${JSON.stringify(names)}`);
}
