/*
 * Runs a generator from the press to its ordered pictures. `runGeneratorNode` first expands merged
 * cards and refuses what can't be run, and hands text-only and visual generators to runs of their
 * own. For the others it works out which shots are wanted and passes an order whose `tasks`
 * callback prepares the inputs. That callback corrects the shared `shape`, from which the closing
 * words are made.
 */
import type { StepWishes } from '../../canvas/stage/node-steps';
import { refuse, refused, type WorkOutcome } from '../../canvas/stage/node-work/work-outcome';
import { say } from '../../canvas/stage/say';
import type { ErrorNode } from '../../orders/failed/error-node';
import { missingWords } from '../../orders/runs/tally';
import { logBoot } from '../../shell/boot-log';
import { awaitedInput } from '../cameras';
import { effectiveGeneratorParams } from '../generator/effective-params';
import type { GeneratorNode } from '../generator/generator-node';
import { DESIGN_MODE_PLAN, DESIGN_MODE_VISUAL, type DesignMode, normalizeDesignMode } from '../recipes/design-modes';
import type { GeneratorParams } from '../recipes/generator-params';
import { batchOf } from '../recipes/recipe';
import { cameraTasks, type Missed, missedBy } from './camera-tasks';
import { expandInputs, groupsAtInputs } from './expand-inputs';
import { amongShots, counted, madeSoFar, missingOf, nothingMissing, presentShot, runIdFor } from './made-so-far';
import { missingInput } from './missing-input';
import { orderForGenerator } from './order-for-generator';
import { prepareRun, type ReadyCamera, type ReadyRun } from './prepare-run';
import { NO_STYLE, structureInputs, takeInputs } from './run-inputs';
import { runTextToImageNode } from './run-text';
import { runVisualGeneratorNode } from './run-visual';
import { endedRun, preparing, type RunShape, runUnderWay } from './run-words';

/** Requests under way for one run. */
const MOST_AT_ONCE = 4;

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
  // Merged cards come first, as cameras and settings are read from the connections below. An
  // outcome from the expansion ends the run here.
  const unexpanded = groupsAtInputs(node).length > 0 && (await expandInputs(node));
  if (unexpanded) return unexpanded;
  const all = goesOn ? await madeSoFar(node) : [];
  // The node may have been removed from the canvas during the waits above.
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
  // A failed card without a camera id can't be checked, and is let through.
  const isConnected = ({ vdCameraId: id }: ErrorNode) => !id || cameras.some(({ vdId }) => vdId === id);
  const again = failed.filter(isConnected);
  // Of three failed cards with one disconnected, the user is told and two are tried again. If none
  // is left, the run is refused.
  if (again.length < failed.length) {
    const message = '这张图所用的图片已不再连接到生成节点，无法重试';
    if (!again.length) return refuse(message);
    say(message, true);
  }
  const isPlan = mode === DESIGN_MODE_PLAN;
  // A retry counts single pictures: three failed cards are 3 × 1, whatever the batch. A whole run
  // with four cameras and a batch of 2 comes to 8.
  const shape: RunShape = again.length
    ? { cameras: again.length, batch: 1, isPlan, skipped: 0 }
    : { cameras: cameras.length, batch: batchOf(params), isPlan, skipped: 0 };
  const ids = cameras.map(({ vdId }) => vdId);
  const present = amongShots(all, ids, shape.batch);
  const count = shape.cameras * shape.batch;
  // Without `goesOn` nothing counts as present, so a whole run makes everything anew.
  if (present.length >= count) return nothingMissing(present);
  const runId = runIdFor(node, again, present);
  // Tells whether this run will make a shot: its camera is still connected, its variant is within
  // the batch and it isn't there yet. With a batch of 2, variant 2 is left over from a larger one.
  const isMade = ({ camera, variant }: Missed) =>
    ids.includes(camera) && variant < shape.batch && !presentShot(present, camera, variant);
  const asked = missedBy(again, ids);
  // A retry touches only the cards it was given, so the other places stay out of it.
  const others = again.length ? [] : missedBy(missingOf(node, present), ids);
  const [first = ''] = ids;
  // A whole run has places of its own, and what it no longer makes gives way to its first picture.
  const missed = goesOn
    ? others.filter(isMade)
    : others.map((each) => ({ ...each, ...(!isMade(each) && { camera: first, variant: 0 }), at: undefined }));
  // `concurrency` can only lower the limit: 2 gives two requests at once, 9 gives four, and 0 or
  // something that is no number gives four as well.
  return orderForGenerator(node, {
    engineId: params.engineId,
    step: '生成图片',
    count,
    present: counted(present),
    again: again.length ? again : missed.map(({ card }) => card),
    atOnce: Math.min(MOST_AT_ONCE, Number(params.concurrency) || MOST_AT_ONCE),
    async tasks(work) {
      work.say(preparing(shape));
      const ready = await prepare(node, params, mode);
      // Cameras that could not be read leave the total. A retry keeps the number of its cards.
      // `ended` reads the same object later, so it has to be changed in place.
      if (!again.length) shape.cameras = ready.cameras.length;
      shape.skipped = ready.skipped.length;
      const tasks = cameraTasks(node, ready, {
        work,
        runId,
        batch: batchOf(params),
        again: asked,
        present,
        missed,
      });
      // Text in place of tasks gives the reason why there is nothing to make.
      if (!tasks.length) return `${isPlan ? '楼层平面' : '结构机位'}全部读取失败，请检查图片文件是否还在项目里`;
      // Only cameras that a task is made from count, so a retry of one doesn't warn about the
      // style of another.
      const isMade = ({ input }: ReadyCamera) => tasks.some(({ madeFrom }) => madeFrom?.includes(input.source.vdId));
      if (ready.cameras.some((camera) => camera.isStyleMissing && isMade(camera))) say(NO_STYLE, true);
      if (!again.length) tellMissing(ready, isPlan);
      return tasks;
    },
    words: {
      going: runUnderWay,
      ended: (tally, isCancelled) => endedRun(tally, isCancelled, shape),
      // A count of 0 failed leaves a 0 in the list, which the filter takes out with other empty
      // parts.
      made: (tally) =>
        [`生成节点已完成 ${tally.made.length} 张`, tally.failed && `失败 ${tally.failed} 张`, ...missingWords(tally)]
          .filter(Boolean)
          .join('，'),
      failed: ' 生成失败',
    },
  });
}

async function prepare(node: GeneratorNode, params: GeneratorParams, mode: DesignMode): Promise<ReadyRun> {
  const started = performance.now();
  // `takeInputs` runs to its end before `prepareRun` is called, so the canvas is read before this
  // function first waits.
  const ready = await prepareRun(params, mode, takeInputs(node, params, mode));
  const conditioned = ready.cameras.filter(({ sent, picture }) => sent !== picture).length;
  const [all, materials] = [performance.now() - started, ready.materialTime].map(Math.round);
  logBoot(`[gen] 参考准备 ${all}ms · 材质拼图 ${materials}ms · 参考调色 ${conditioned} 机位`);
  return ready;
}

/** Pictures are made without what could not be read, and the user knows it. What is marked goes by its marks alone. */
function tellMissing({ cameras, inputs, skipped }: ReadyRun, isPlan: boolean): void {
  const marked = cameras
    .filter(({ referenceKind }) => referenceKind === 'mark')
    .map(({ input }) => `「${input.label}」`);
  // Said only with a style connected; otherwise there is nothing that the marked pictures go
  // without.
  if (inputs.style && marked.length) say(`${marked.join('、')}按标记修改，没有参照风格图`);
  if (!skipped.length) return;
  // Numbers follow the place among all connected inputs, as in the result labels: index 0 is 1F or
  // 机位 1.
  const names = skipped.map(({ sourceIndex, label }) =>
    isPlan ? `${sourceIndex + 1}F「${label}」` : `机位 ${sourceIndex + 1}「${label}」`,
  );
  say(`已跳过 ${names.join('、')}：图片读取失败，其余继续生成`, true);
  logBoot(`[gen] 跳过无法读取的输入 · ${names.length} 个`);
}
