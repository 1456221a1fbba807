import { tryConnect } from '../../canvas/editing/connecting/pairs';
import { isComparableNode, select } from '../../canvas/editing/selection/selection';
import { edgesInto } from '../../canvas/graph/connected';
import { connectMerged } from '../../canvas/graph/edge-changes';
import { afterMutation } from '../../canvas/stage/after-mutation';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { presentNode } from '../../canvas/stage/merged-nodes';
import { nodeById } from '../../canvas/stage/node-list';
import { projectScope } from '../../canvas/stage/project-scope';
import { say } from '../../canvas/stage/say';
import { redrawAround } from '../../canvas/stage/scene/redrawing-nodes';
import { fastVisualNodeRect } from '../../canvas/stage/view/boxes';
import { freePlaceAt } from '../../canvas/stage/view/free-place';
import { clonePlain, failureText } from '../../contract/plain';
import type { ContinuationContext } from '../generator/continuation';
import { createGeneratorNode } from '../generator/create-generator';
import type { GeneratorNode } from '../generator/generator-node';
import type { GeneratorParams } from '../recipes/generator-params';
import { type GenerationContext, generationResultContext, rerollParamsFromContext } from './generation-context';
import { rerollSiblingNodes } from './siblings';

/** What a mark tool is told that refines a result. */
interface Refining {
  label: string;
  subtitle: string;
  refinementParentResultId: string;
  refinementStableRound: number;
}

/** Puts a mark tool on a picture, beside it and selected, as an undo step of its own. */
type CreateMark = (result: CanvasNode, refining: Refining) => Promise<CanvasNode | null>;

interface Branch {
  mark: CanvasNode;
  generator: GeneratorNode;
}

/** What the refining generator shares with the one that made the result. Its picture is the marked result. */
const SHARED = ['style', 'material', 'light', 'params', 'prompt'];

/** From the mark tool to the generator, in world units. */
const LEAST_STEP = 406;
const GAP = 80;

let createMark: CreateMark | undefined;

/** Whoever has the mark tool says how one is put on a picture. Until then, no result can be refined. */
export function registerMarkTool(create: CreateMark): void {
  createMark = create;
}

/** Whether a result can be refined: it is known how it was made. */
export function canContinueMark(node: CanvasNode | null | undefined): boolean {
  return !!createMark && generationResultContext(node) !== null;
}

/**
 * Begins to refine a result: a mark tool on it, for what is to change, and after that a generator that works as the one did
 * which has made the result. Nothing else moves or changes. Null when the result cannot be refined.
 */
export async function continueMarkFromResult(result: CanvasNode): Promise<Branch | null> {
  if (!isComparableNode(result)) return refuse('先选中一张生成结果图');
  const context = generationResultContext(result);
  if (!createMark || !context) return refuse('这张图没有可继续精修的生成上下文');
  const showing = projectScope()?.showing;
  const round = Math.max(2, (context.refinementRound || 1) + 1);
  try {
    const mark = await createMark(result, {
      label: `继续标记 · 精修 ${round}`,
      subtitle: '以当前生成结果为底图，继续标记并保留同组参考',
      refinementParentResultId: result.vdId,
      refinementStableRound: round,
    });
    if (!mark || showing !== projectScope()?.showing) return null;
    const generator = createRefining(result, mark, context, round);
    select(mark);
    afterMutation(`已创建第 ${round} 轮精修分支 · 请继续标记后再生成`);
    return { mark, generator };
  } catch (failure) {
    return refuse(`创建精修分支失败：${failureText(failure)}`);
  }
}

function refuse(message: string): null {
  say(message, true);
  return null;
}

function createRefining(
  result: CanvasNode,
  mark: CanvasNode,
  context: GenerationContext,
  round: number,
): GeneratorNode {
  const params = rerollParamsFromContext(context);
  const { x, y, width } = fastVisualNodeRect(mark);
  const at = { x: x + Math.max(LEAST_STEP, width + GAP), y };
  // Whatever else is selected is no picture for it.
  select(mark);
  const generator = createGeneratorNode(mark, at, params, { silentAfter: true });
  redrawAround([generator], () => generator.position(freePlaceAt({ ...at, ...generator.size() }, generator)));
  generator.vdContinuationContext = continuation(result, context, round, params);
  generator.vdRoom = result.vdRoom ?? '';
  generator.vdStatusText = `第 ${round} 轮精修 · 等待标记`;
  shareInputs(context.generatorId, generator);
  return generator;
}

function continuation(
  result: CanvasNode,
  context: GenerationContext,
  refinementRound: number,
  params: GeneratorParams,
): ContinuationContext {
  return {
    version: 1,
    baseResultId: result.vdId,
    sourceGeneratorId: context.generatorId,
    sourceGenerationRunId: context.generationRunId,
    cameraIndex: context.cameraIndex,
    cameraNumber: context.cameraNumber,
    refinementRound,
    consistencyReferenceIds: rerollSiblingNodes(result, context).map(({ vdId }) => vdId),
    paramsSnapshot: clonePlain(params),
  };
}

function shareInputs(fromId: string, generator: GeneratorNode): void {
  const maker = presentNode(fromId);
  for (const { from, port, role } of maker ? edgesInto(maker) : []) {
    const source = nodeById(from);
    if (!SHARED.includes(port)) continue;
    if (source) tryConnect(source, generator, role, port);
    else connectMerged({ from, to: generator.vdId, port, role });
  }
}
