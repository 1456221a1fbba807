/*
 * Makes base images for graphic design from the connected subjects, an optional style reference
 * and the generator's words. `prepare` reads the pictures once and builds a single request, which
 * the tasks of a run share; `contextOf` then notes on each result how it was made. The pictures
 * are read only inside `tasks`, so a retry reads them anew and tells the user again of what could
 * not be read. Places and counts follow `failed` and `present`: cards asked for again keep their
 * own place, and new pictures are numbered after those that are there.
 */
import { pictureName } from '../../canvas/kinds/image/image-node';
import { readMediaNodeSize } from '../../canvas/stage/media/outputs';
import type { WorkOutcome } from '../../canvas/stage/node-work/work-outcome';
import { say } from '../../canvas/stage/say';
import type { ErrorNode } from '../../orders/failed/error-node';
import { missingWords, type Tally } from '../../orders/runs/tally';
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
import { counted, missingOf, nothingMissing, type Present, runIdFor } from './made-so-far';
import { missingInput } from './missing-input';
import { orderForGenerator } from './order-for-generator';
import { expectedGeneratorOutputSize, widestOutput } from './output-size';
import { resultPlaces } from './result-places';
import { NO_STYLE } from './run-inputs';

/**
 * Has a generator make base images for graphic design, one after the other. `failed` asks for single ones once more,
 * `present` are those that count as made.
 */
export async function runVisualGeneratorNode(
  node: GeneratorNode,
  failed: readonly ErrorNode[] = [],
  present: readonly Present[] = [],
): Promise<WorkOutcome> {
  const params = effectiveGeneratorParams(node);
  const { engineId, model } = params;
  const count = failed.length || batchOf(params);
  const first = present.length;
  if (first >= count) return nothingMissing(present);
  const generationRunId = runIdFor(node, failed, present);
  const missed = missingOf(node, present);
  const { nodes: subjects } = camerasAt(node);
  const [subject] = subjects;
  const size = expectedGeneratorOutputSize(params, subject);
  // The places are laid out for the widest picture that may come, while each card keeps the
  // expected `size`. Spacing by `size` alone would let a wider answer cover its neighbour.
  const room = { ...size, width: Math.max(size.width, widestOutput(params, subject)) };
  const so = ({ made, total }: Tally) => `视觉底图已生成 ${made.length}/${total}`;
  return orderForGenerator(node, {
    engineId,
    missing: missingInput(node),
    step: '视觉底图',
    count,
    present: counted(present),
    again: failed.length ? failed : missed,
    endsWith: 'failure',
    async tasks({ signal }) {
      const { asked, summary, missing } = await prepare(node, params);
      // Words alone are enough to go on, but with neither a readable subject nor a prompt there is
      // nothing to ask for. A string returned from here refuses the run with that message before
      // any request goes out.
      if (!asked.imageDataURL && !params.visualPrompt?.trim()) {
        return '主体参考图全部读取失败，请检查图片文件是否还在项目里';
      }
      // Reading takes time, and the run may have been cancelled meanwhile; then its warnings are
      // no longer shown.
      if (!signal.aborted) for (const message of missing) say(message, true);
      const places = failed.length ? failed : resultPlaces(node, count - first, room);
      return places.map((place, index) => ({
        size,
        ...('vdId' in place ? { again: [place] } : { at: place, again: index ? [] : missed }),
        madeFrom: subjects.map(({ vdId }) => vdId),
        recipe: { engineId, model },
        shot: { runId: generationRunId },
        prepare: async () => ({ engineId, model, request: asked }),
        // The number in the label starts at 1. With one picture present, the first new one is 1 +
        // 0 + 1 = 2; a card asked for again with `vdBatchIndex` 2 remains number 3.
        describe: () => ({
          label: `视觉平面 · ${styleOf(params)} · ${(failed[index]?.vdBatchIndex ?? first + index) + 1}`,
          room: node.vdRoom,
          toolKind: 'visual-plane',
          generationContext: { ...contextOf(node, params, asked.prompt, summary), generationRunId },
        }),
      }));
    },
    words: {
      // This names the picture in work, not those finished: with one of two made it reads 2/2.
      // `Math.min` keeps it from reading 3/2 once both are there.
      going: ({ made, total }) => `正在生成视觉底图 ${Math.min(total, made.length + 1)}/${total}…`,
      ended: (tally, isCancelled) =>
        joined(isCancelled && '已取消', so(tally), ...missingWords(tally), !isCancelled && '可在版式输出中添加文字'),
      made: ({ made, total }) => `视觉平面已生成 ${made.length}/${total} 张底图`,
      failed: '视觉平面生成失败',
    },
  });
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
  const { nodes: subjects, markBySource } = camerasAt(node);
  // A drawn mark alone asks for nothing; only a camera with an instruction leads to the notice
  // that its wishes were not sent.
  const isAsked = [...markBySource.values()].some(({ camera }) => camera.instruction);
  const styleNode = styleInput(node);
  // These reads are started here and awaited only after the style, so that all the pictures load
  // side by side.
  const reading = subjects.map(async (subject) => {
    const label = pictureName(subject) || '图片';
    const [size, picture] = await Promise.all([readMediaNodeSize(subject), readPicture(subject, edge)]);
    return { label, size, picture };
  });
  // No style node and a style that cannot be read both end as an empty string. The notice further
  // down tells them apart by `styleNode`.
  const style = (styleNode && (await readPicture(styleNode, edge))) ?? '';
  const all = await Promise.all(reading);
  // The first readable subject leads the request, whichever was connected first. If the first of
  // three is lost, the second becomes `imageDataURL` and the third an additional reference; size
  // and label travel with their picture, so `sourceSize` still fits.
  const [first, ...others] = all.filter(({ picture }) => picture);
  // The analysis only adds words to the prompt. If it fails, the run goes on with the style
  // picture itself and an empty summary.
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
    ...(isAsked ? ['视觉平面不按标记修改图片，标记里的要求没有发送'] : []),
  ];
  return { asked, summary: appearance?.summary ?? '', missing };
}

/** How a base image was made. It is no further view of the same room, to be refined there: no edge leads to it. */
function contextOf(node: GeneratorNode, params: GeneratorParams, prompt: string, summary: string) {
  // `runId` is taken from the clock whenever a context is made, so it may differ between pictures
  // of one run. What they have in common is `generationRunId`, which the caller adds.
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
