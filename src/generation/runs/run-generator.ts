import type { StepWishes } from '../../canvas/stage/node-kinds';
import type { OngoingWork } from '../../canvas/stage/node-work/node-work';
import { outcomeOf, refuse, refused, type WorkOutcome } from '../../canvas/stage/node-work/work-outcome';
import { say } from '../../canvas/stage/say';
import type { ErrorNode } from '../../orders/failed/error-node';
import { beginRunStep, commitRunStep } from '../../orders/undone/run-step';
import { logBoot } from '../../shell/boot-log';
import { awaitedInput } from '../cameras';
import { effectiveGeneratorParams } from '../generator/effective-params';
import type { GeneratorNode } from '../generator/generator-node';
import { DESIGN_MODE_PLAN, DESIGN_MODE_VISUAL, type DesignMode, normalizeDesignMode } from '../recipes/design-modes';
import type { GeneratorParams } from '../recipes/generator-params';
import { batchOf } from '../recipes/recipe';
import { type Again, cameraTasks } from './camera-tasks';
import { amongShots, madeSoFar, nothingMissing, type Present, runIdFor, takeOver } from './made-so-far';
import { makePictures, sentWords, stillToCome, waitingWords } from './making';
import { expandInputs, mergedInputs } from './merged-inputs';
import { missingInput } from './missing-input';
import { prepareRun, type ReadyRun } from './preparation';
import { cancelledRun, endedRun, newProgress, preparing, type RunProgress, runUnderWay, total } from './progress';
import { NO_STYLE, structureInputs, takeInputs } from './run-inputs';
import { runTextToImageNode } from './run-text';
import { runVisualGeneratorNode } from './run-visual';
import { startRun, tellOfResults } from './starting';

/** Requests under way for one run. */
const MOST_AT_ONCE = 4;

/** What a run is to do. */
interface Wanted {
  node: GeneratorNode;
  params: GeneratorParams;
  mode: DesignMode;
  /** The only ones that are asked for, if there are any. */
  again: readonly Again[];
  /** Those that there are already, and that are not asked for. */
  present: readonly Present[];
}

/**
 * Has a generator make its pictures: as many as it is set to, for each that it is connected to. They come beside it in the
 * project in which it was started, wherever that is by then. One that works already is left alone. `failed` asks for
 * single pictures once more; with `goesOn`, only those are made that there are none of yet.
 */
export async function runGeneratorNode(
  node: GeneratorNode,
  failed: readonly ErrorNode[] = [],
  { goesOn }: StepWishes = {},
): Promise<WorkOutcome> {
  const unexpanded = mergedInputs(node).length > 0 && (await expandInputs(node));
  if (unexpanded) return unexpanded;
  const all = goesOn ? await madeSoFar(node) : [];
  if (!node.getStage()) return refused('生成节点已不在画布上');
  if (node.vdTextOnly) return runTextToImageNode(node, failed, all);
  const awaited = awaitedInput(node);
  if (awaited) return refuse(awaited);
  const params = effectiveGeneratorParams(node);
  const mode = normalizeDesignMode(params.designMode);
  if (mode === DESIGN_MODE_VISUAL) return runVisualGeneratorNode(node, failed, all);
  const missing = missingInput(node);
  if (missing) return refuse(missing);
  const { nodes: cameras } = structureInputs(node, mode);
  const isConnected = ({ vdCameraId: id }: ErrorNode) => !id || cameras.some(({ vdId }) => vdId === id);
  const again = failed.filter(isConnected).map((card) => ({ card, at: card.position() }));
  if (again.length < failed.length) {
    const message = '这张图所用的图片已不再连接到生成节点，无法重试';
    if (!again.length) return refuse(message);
    say(message, true);
  }
  const [count, batch] = again.length ? [again.length, 1] : [cameras.length, batchOf(params)];
  const progress = newProgress(count, batch, mode === DESIGN_MODE_PLAN);
  const present = amongShots(
    all,
    cameras.map(({ vdId }) => vdId),
    batch,
  );
  takeOver(progress, present);
  if (!stillToCome(total(progress), progress)) return nothingMissing(progress);
  return startRun(node, {
    engineId: params.engineId,
    failed: again.map(({ card }) => card),
    left: () => stillToCome(total(progress), progress),
    carryOut: (run) => carryOut(run, { node, params, mode, again, present }, progress),
  });
}

async function carryOut(run: OngoingWork, wanted: Wanted, progress: RunProgress): Promise<WorkOutcome> {
  const { node, params, again, present } = wanted;
  const capture = beginRunStep();
  const runId = runIdFor(node, again.length + present.length > 0);
  // The generator is free at once, also while a picture that had come before is still being stored.
  run.signal.addEventListener('abort', () => run.end(cancelledRun(progress)));
  run.say(preparing(progress));
  const ready = await prepare(wanted, progress);
  const tasks = run.signal.aborted
    ? []
    : cameraTasks(node, ready, { run, runId, batch: batchOf(params), again, present });
  if (!tasks.length && !run.signal.aborted) {
    const what = progress.isPlan ? '楼层平面' : '结构机位';
    const message = `${what}全部读取失败，请检查图片文件是否还在项目里`;
    run.end(message);
    return refuse(message);
  }
  if (tasks.length) {
    if (!again.length) tellMissing(ready, progress.isPlan);
    const started = performance.now();
    run.say(`准备生成 0/${tasks.length}…`);
    await makePictures(tasks, {
      run,
      tally: progress,
      capture,
      what: params,
      atOnce: Math.min(MOST_AT_ONCE, Number(params.concurrency) || MOST_AT_ONCE),
      tell: () => run.say(runUnderWay(progress, (performance.now() - started) / 1000)),
    });
  }
  commitRunStep(capture, '生成图片');
  return finish(run, progress);
}

async function prepare({ node, params, mode, again }: Wanted, progress: RunProgress): Promise<ReadyRun> {
  const started = performance.now();
  const ready = await prepareRun(params, mode, takeInputs(node, params, mode));
  if (!again.length) progress.cameras = ready.cameras.length;
  progress.skipped = ready.skipped.length;
  const conditioned = ready.cameras.filter(({ sent, picture }) => sent !== picture).length;
  const [all, materials] = [performance.now() - started, ready.materialTime].map(Math.round);
  logBoot(`[gen] 参考准备 ${all}ms · 材质拼图 ${materials}ms · 参考调色 ${conditioned} 机位`);
  return ready;
}

/** Pictures are made without what could not be read, and the user knows it. */
function tellMissing({ skipped, isStyleMissing }: ReadyRun, isPlan: boolean): void {
  if (isStyleMissing) say(NO_STYLE, true);
  if (!skipped.length) return;
  const names = skipped.map(({ sourceIndex, label }) =>
    isPlan ? `${sourceIndex + 1}F「${label}」` : `机位 ${sourceIndex + 1}「${label}」`,
  );
  say(`已跳过 ${names.join('、')}：图片读取失败，其余继续生成`, true);
  logBoot(`[gen] 跳过无法读取的输入 · ${names.length} 个`);
}

function finish(run: OngoingWork, progress: RunProgress): WorkOutcome {
  const { failed } = progress;
  const made = progress.made.length;
  const { aborted: isCancelled } = run.signal;
  const status = isCancelled ? cancelledRun(progress) : endedRun(progress);
  run.end(status);
  if (!made) return outcomeOf(progress, status, isCancelled);
  const missing = [failed && `失败 ${failed} 张`, waitingWords(progress), sentWords(progress)].filter(Boolean);
  const message = [`生成节点已完成 ${made} 张`, ...missing].join('，');
  tellOfResults(run, message);
  return outcomeOf(progress, message, isCancelled);
}
