import { afterMutation } from '../../canvas/engine/after-mutation';
import { MAX_GENERATOR_CAMERAS } from '../../canvas/engine/constants';
import { say } from '../../canvas/engine/say';
import { analyze } from '../../providers/colours/reference-analysis';
import { generate } from '../../providers/requests/generate';
import type { GenerateOptions } from '../../providers/requests/generate-options';
import { graphInputNodeForPort, graphInputNodesForPort } from '../connected';
import type { ErrorNode } from '../errors/error-node';
import type { GeneratorNode } from '../generator/generator-node';
import { DESIGN_MODE_VISUAL, findStylePreset } from '../modes/design-modes';
import { effectiveGeneratorParams } from '../params/effective-params';
import type { GeneratorParams } from '../params/generator-params';
import { visualPrompt } from '../prompts/visual-prompt';
import type { GeneratorRun, RunOutcome } from './active-runs';
import { newTally, type Tally } from './making';
import { expectedGeneratorOutputSize } from './output-size';
import { resultPlaces } from './result-places';
import { fullSizeOf, readPicture, referenceEdge } from './run-inputs';
import { makeSeries } from './series';
import { batchOf, refuse, startRun } from './starting';

/** Has a generator make base images for graphic design, one after the other. `failed` asks for a single one once more. */
export async function runVisualGeneratorNode(node: GeneratorNode, failed?: ErrorNode): Promise<RunOutcome> {
  const params = effectiveGeneratorParams(node);
  const hasSubject = graphInputNodeForPort(node, 'structure') !== undefined;
  if (!hasSubject && !params.visualPrompt?.trim()) return refuse('视觉平面模式至少需要主体参考图或视觉要求');
  const count = failed ? 1 : batchOf(params);
  const tally = newTally();
  return startRun(node, {
    engineId: params.engineId,
    failed,
    left: () => count - tally.made,
    carryOut: (run) => carryOut(run, node, params, { count, tally, failed }),
  });
}

async function carryOut(
  run: GeneratorRun,
  node: GeneratorNode,
  params: GeneratorParams,
  { count, tally, failed }: { count: number; tally: Tally; failed?: ErrorNode },
): Promise<RunOutcome> {
  const end = () => run.end(`视觉底图已生成 ${tally.made}/${count} · 可在版式输出中添加文字`);
  run.signal.addEventListener('abort', () => {
    end();
    say('已取消视觉平面生成');
  });
  const size = expectedGeneratorOutputSize(params, graphInputNodeForPort(node, 'structure'));
  const places = failed ? [failed.position()] : resultPlaces(node, count, size);
  const { asked, summary } = await prepare(node, params);
  if (!run.signal.aborted) {
    await makeSeries(run, node, {
      params,
      name: '视觉底图',
      failure: '视觉平面生成失败',
      size,
      places,
      tally,
      ask: (signal, delivery) => generate(params.engineId, { ...asked, signal, delivery }),
      describe: (index) => ({
        label: `视觉平面 · ${styleOf(params)} · ${index + 1}`,
        room: node.vdRoom,
        toolKind: 'visual-plane',
        generationContext: contextOf(node, params, asked.prompt, summary),
      }),
      tell: () => run.say(`正在生成视觉底图 ${Math.min(count, tally.made + 1)}/${count}…`),
    });
  }
  end();
  const { made } = tally;
  const { aborted: isCancelled } = run.signal;
  const message = `视觉平面已生成 ${made}/${count} 张底图`;
  if (made && run.scope.isOpen()) afterMutation(tally.failed || isCancelled ? undefined : message);
  return { made, failed: tally.failed, message, isCancelled };
}

/** What every request of the run asks for, and what the style reference looks like in words. */
async function prepare(
  node: GeneratorNode,
  params: GeneratorParams,
): Promise<{ asked: GenerateOptions; summary: string }> {
  const { size, aspect, model } = params;
  const edge = referenceEdge(size);
  const subjects = graphInputNodesForPort(node, 'structure').slice(0, MAX_GENERATOR_CAMERAS);
  const sourceSize = subjects[0] && fullSizeOf(subjects[0]);
  const [style = '', ...read] = await Promise.all(
    [graphInputNodeForPort(node, 'style'), ...subjects].map((each) => (each ? readPicture(each, edge) : '')),
  );
  const pictures = read.filter(Boolean);
  const appearance = style ? await analyze(style).catch(() => null) : null;
  const facts = { hasSubject: pictures.length > 0, hasStyleReference: style !== '', appearance };
  const asked = {
    prompt: visualPrompt(params, facts),
    imageDataURL: pictures[0],
    styleReferenceDataURL: style,
    additionalReferenceDataURLs: pictures.slice(1),
    size,
    aspect,
    model,
    sourceSize,
  };
  return { asked, summary: appearance?.summary ?? '' };
}

/** How a base image was made. It is no further view of the same room, to be refined there: no edge leads to it. */
function contextOf(node: GeneratorNode, params: GeneratorParams, prompt: string, summary: string) {
  return {
    designMode: DESIGN_MODE_VISUAL,
    referenceMode: params.referenceMode === 'atmosphere' ? 'atmosphere' : 'material',
    referenceAppearance: summary,
    prompt,
    styleName: styleOf(params),
    composition: params.visualComposition || '主体居中',
    whitespace: params.visualWhitespace || '上方留白',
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
