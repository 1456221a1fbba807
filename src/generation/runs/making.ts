import { say } from '../../canvas/engine/say';
import { addToCapture, type CreationCapture } from '../../canvas/nodes/history/creation';
import { failureText, isRecord } from '../../contract/plain';
import { logBoot } from '../../shell/boot-log';
import { announceConceptOnce } from '../generator/concept-notice';
import { DESIGN_MODE_CONCEPT, DESIGN_MODE_PLAN } from '../modes/design-modes';
import { orderPicture } from '../orders/orders';
import type { GeneratorRun } from './active-runs';
import { askPatiently } from './asking';
import { composeRefs } from './compose-refs';
import type { ReadyCamera, ReadyRun } from './preparation';
import { type Progress, underWay } from './progress';
import { resultContext } from './result-record';
import type { PlacedTask } from './tasks';

/** Requests under way for one run. */
const MOST_AT_ONCE = 4;

/** What the pictures of a run have in common beside what is asked for them. */
interface Making {
  run: GeneratorRun;
  runId: string;
  ready: ReadyRun;
  progress: Progress;
  /** Takes note of each picture that comes onto the canvas. */
  capture: CreationCapture;
}

/** Makes all pictures of a run, some at a time, and brings each into the project as soon as it is there. */
export async function makePictures(tasks: readonly PlacedTask[], making: Making): Promise<void> {
  const { run, ready, progress } = making;
  const started = performance.now();
  const tell = () => run.say(underWay(progress, (performance.now() - started) / 1000));
  run.signal.addEventListener('abort', () => {
    for (const { visual } of tasks) visual.cancel();
  });
  run.say(`准备生成 0/${tasks.length}…`);
  const clock = setInterval(tell, 1000);
  // Different cameras come before second pictures of any.
  const queue = tasks.toSorted((one, other) => one.variant - other.variant).values();
  const work = async () => {
    for (const task of queue) {
      if (run.signal.aborted) return;
      progress.active += 1;
      tell();
      await make(task, making);
      progress.active -= 1;
      tell();
    }
  };
  const atOnce = Math.min(tasks.length, MOST_AT_ONCE, Number(ready.params.concurrency) || MOST_AT_ONCE);
  try {
    await Promise.all(Array.from({ length: Math.max(1, atOnce) }, work));
  } finally {
    clearInterval(clock);
  }
}

/** Never fails: what goes wrong with one picture is told in its place, and keeps no other from coming. */
async function make(task: PlacedTask, { run, runId, ready, progress, capture }: Making): Promise<void> {
  const { camera, variant, label, visual } = task;
  const { scope, generatorId } = run;
  const number = camera.input.sourceIndex + 1;
  const name = progress.isPlan ? `楼层 ${number}F` : `机位 ${number}`;
  const describe = () => {
    const { x, y } = visual.position();
    return {
      label,
      x: Math.round(x),
      y: Math.round(y),
      room: run.generator()?.vdRoom ?? '',
      source: generatorId,
      generationContext: resultContext(ready, camera, variant, { generatorId, runId }),
      edge: { from: generatorId, port: 'source', role: 'result' },
    };
  };
  const started = performance.now();
  let answered = started;
  visual.activate();
  try {
    const added = await orderPicture(scope, { describe, card: task.size }, async (delivery) => {
      const address = await askFor(camera, ready, run.signal, delivery);
      answered = performance.now();
      return address;
    });
    visual.stop();
    if (added.node) addToCapture(capture, added.node);
    progress.made += 1;
    progress.times.push(answered - started);
    progress.sizes.add(`${added.w}×${added.h}`);
    const { model, size } = ready.params;
    const [asking, saving] = [answered - started, performance.now() - answered].map(Math.round);
    logBoot(`[gen] ${name} 完成 · ${model || '?'} · ${size || 'auto'} · 推理 ${asking}ms · 保存 ${saving}ms`);
    if (ready.mode === DESIGN_MODE_CONCEPT) announceConceptOnce();
  } catch (failure) {
    if (isRecord(failure) && failure.name === 'AbortError') {
      visual.cancel();
      logBoot(`[gen] ${name} 已取消`);
      return;
    }
    progress.failed += 1;
    const message = failureText(failure);
    logBoot(`[gen] ${name} 失败 · ${message}`);
    say(`${name} 生成失败：${message}`, true);
    await visual.fail(failure).catch((reason) => say(failureText(reason), true));
  }
}

async function askFor(camera: ReadyCamera, run: ReadyRun, signal: AbortSignal, delivery: string): Promise<string> {
  const { params, cameras } = run;
  const { sent, reference } = camera;
  const isPlan = run.mode === DESIGN_MODE_PLAN;
  return askPatiently(params.engineId, {
    prompt: camera.prompt,
    imageDataURL: sent,
    styleReferenceDataURL: reference,
    composedReferenceDataURL: isPlan || !reference ? '' : await composeRefs(sent, reference).catch(() => ''),
    planMode: isPlan,
    conceptMode: run.mode === DESIGN_MODE_CONCEPT,
    materialReferenceDataURL: run.materialSheet,
    exteriorReferenceDataURL: run.exterior,
    planReferenceDataURLs: isPlan ? cameras.flatMap((other) => (other === camera ? [] : other.picture)) : [],
    additionalReferenceDataURLs: run.siblings,
    size: params.size,
    aspect: params.aspect,
    model: params.model,
    sourceSize: camera.input.size,
    signal,
    delivery,
  });
}
