import { pictureName } from '../../canvas/kinds/image/image-node';
import { readMediaNodeSize } from '../../canvas/stage/media/outputs';
import type { OngoingWork } from '../../canvas/stage/node-work/node-work';
import { outcomeOf, refuse, type WorkOutcome } from '../../canvas/stage/node-work/work-outcome';
import { say } from '../../canvas/stage/say';
import { askPatiently } from '../../orders/asking';
import type { ErrorNode } from '../../orders/failed/error-node';
import { analyze } from '../../providers/colours/reference-analysis';
import { normalizeMode } from '../../providers/registry/model-tuning';
import type { GenerateOptions } from '../../providers/requests/generate-options';
import { joined } from '../../shell/texts';
import { camerasAt, styleInput } from '../cameras';
import { effectiveGeneratorParams } from '../generator/effective-params';
import type { GeneratorNode } from '../generator/generator-node';
import { visualPrompt } from '../prompts/visual-prompt';
import { DESIGN_MODE_VISUAL, findStylePreset } from '../recipes/design-modes';
import type { GeneratorParams } from '../recipes/generator-params';
import { batchOf } from '../recipes/recipe';
import { VISUAL_COMPOSITIONS, VISUAL_WHITESPACES } from '../recipes/style-presets';
import { readPicture, referenceEdge } from '../sent-pictures';
import { nothingMissing, type Present, runIdFor, takeOver } from './made-so-far';
import { droppedWords, newTally, sentWords, stillToCome, type Tally, waitingWords } from './making';
import { missingInput } from './missing-input';
import { expectedGeneratorOutputSize, widestOutput } from './output-size';
import { resultPlaces } from './result-places';
import { NO_STYLE } from './run-inputs';
import { makeSeries } from './series';
import { startRun, tellOfResults } from './starting';

/** Has a generator make base images for graphic design, one after the other. `failed` asks for single ones once more, `present` are those that count as made. */
export async function runVisualGeneratorNode(
  node: GeneratorNode,
  failed: readonly ErrorNode[] = [],
  present: readonly Present[] = [],
): Promise<WorkOutcome> {
  const params = effectiveGeneratorParams(node);
  const count = failed.length || batchOf(params);
  const tally = newTally();
  takeOver(tally, present);
  if (stillToCome(count, tally) <= 0) return nothingMissing(tally);
  return startRun(node, {
    engineId: params.engineId,
    missing: missingInput(node),
    failed,
    left: () => stillToCome(count, tally),
    carryOut: (run) => carryOut(run, node, params, { count, tally, failed }),
  });
}

async function carryOut(
  run: OngoingWork,
  node: GeneratorNode,
  params: GeneratorParams,
  { count, tally, failed }: { count: number; tally: Tally; failed: readonly ErrorNode[] },
): Promise<WorkOutcome> {
  const status = () => {
    const so = `视觉底图已生成 ${tally.made.length}/${count}`;
    return run.signal.aborted
      ? joined('已取消', so, sentWords(tally))
      : joined(so, waitingWords(tally), droppedWords(tally), '可在版式输出中添加文字');
  };
  run.signal.addEventListener('abort', () => {
    run.end(status());
    say('已取消视觉平面生成');
  });
  const subjects = camerasAt(node).nodes;
  const generationRunId = runIdFor(node, failed.length + tally.made.length + tally.waiting.length > 0);
  const [subject] = subjects;
  const [size, widest] = [expectedGeneratorOutputSize(params, subject), widestOutput(params, subject)];
  const again = failed.map((card) => card.position());
  const { asked, summary, missing } = await prepare(node, params);
  if (!run.signal.aborted && !asked.imageDataURL && !params.visualPrompt?.trim()) {
    const message = '主体参考图全部读取失败，请检查图片文件是否还在项目里';
    run.end(message);
    return refuse(message);
  }
  if (!run.signal.aborted) {
    for (const message of missing) say(message, true);
    const first = tally.made.length + tally.waiting.length;
    await makeSeries(run, node, {
      params,
      name: '视觉底图',
      failure: '视觉平面生成失败',
      size,
      places: again.length
        ? again
        : resultPlaces(node, count - first, { ...size, width: Math.max(size.width, widest) }),
      again: failed,
      tally,
      madeFrom: subjects.map(({ vdId }) => vdId),
      ask: (signal, delivery) => askPatiently(params.engineId, { ...asked, signal, delivery }),
      describe: (index) => ({
        label: `视觉平面 · ${styleOf(params)} · ${(failed[index]?.vdBatchIndex ?? first + index) + 1}`,
        room: node.vdRoom,
        toolKind: 'visual-plane',
        generationContext: { ...contextOf(node, params, asked.prompt, summary), generationRunId },
      }),
      tell: () => run.say(`正在生成视觉底图 ${Math.min(count, tally.made.length + 1)}/${count}…`),
    });
  }
  run.end(status());
  const made = tally.made.length;
  const { aborted: isCancelled } = run.signal;
  const message = `视觉平面已生成 ${made}/${count} 张底图`;
  if (made) tellOfResults(run, tally.failed || isCancelled ? undefined : message);
  return outcomeOf(tally, isCancelled ? status() : message, isCancelled);
}

/** What the requests of a run have in common. */
interface Ready {
  asked: GenerateOptions;
  /** What the style reference looks like, in words. */
  summary: string;
  /** What the user is told of pictures that could not be read. */
  missing: string[];
}

async function prepare(node: GeneratorNode, params: GeneratorParams): Promise<Ready> {
  const { size, aspect, model } = params;
  const edge = referenceEdge(size);
  // As they are without the marks on them: those would be drawn into the design.
  const { nodes: subjects } = camerasAt(node);
  const styleNode = styleInput(node);
  const reading = subjects.map(async (subject) => {
    const label = pictureName(subject) || '图片';
    const [size, picture] = await Promise.all([readMediaNodeSize(subject), readPicture(subject, edge)]);
    return { label, size, picture };
  });
  const style = (styleNode && (await readPicture(styleNode, edge))) ?? '';
  const all = await Promise.all(reading);
  const [first, ...others] = all.filter(({ picture }) => picture);
  const appearance = style ? await analyze(style).catch(() => null) : null;
  const facts = { subjects: all.filter(({ picture }) => picture).length, hasStyleReference: style !== '', appearance };
  const asked = {
    prompt: visualPrompt(params, facts),
    visualMode: true,
    isMoodReference: normalizeMode(params.referenceMode) === 'atmosphere',
    imageDataURL: first?.picture,
    styleReferenceDataURL: style,
    additionalReferenceDataURLs: others.map(({ picture }) => picture),
    size,
    aspect,
    model,
    sourceSize: first?.size,
  };
  const unread = all.filter(({ picture }) => !picture).map(({ label }) => `「${label}」`);
  const missing = [
    ...(unread.length ? [`已跳过 ${unread.join('、')}：图片读取失败，其余继续生成`] : []),
    ...(styleNode && !style ? [NO_STYLE] : []),
  ];
  return { asked, summary: appearance?.summary ?? '', missing };
}

/** How a base image was made. It is no further view of the same room, to be refined there: no edge leads to it. */
function contextOf(node: GeneratorNode, params: GeneratorParams, prompt: string, summary: string) {
  return {
    designMode: DESIGN_MODE_VISUAL,
    referenceMode: normalizeMode(params.referenceMode),
    referenceAppearance: summary,
    prompt,
    styleName: styleOf(params),
    composition: params.visualComposition || VISUAL_COMPOSITIONS[0],
    whitespace: params.visualWhitespace || VISUAL_WHITESPACES[0],
    palette: params.visualPalette || '',
    generatorId: node.vdId,
    engineId: params.engineId,
    model: params.model ?? '',
    size: params.size,
    aspect: params.aspect,
    runId: `visual-${Date.now().toString(36)}`,
  };
}

function styleOf({ styleId }: GeneratorParams): string {
  return findStylePreset(styleId, DESIGN_MODE_VISUAL).name;
}
