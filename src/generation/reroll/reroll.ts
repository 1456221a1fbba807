import type { AddedImage } from '../../canvas/kinds/image/add-image';
import { type ImageNode, isImageNode } from '../../canvas/kinds/image/image-node';
import { storeImage } from '../../canvas/kinds/image/store-image';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { historyMoment } from '../../canvas/stage/history/history';
import { presentNode } from '../../canvas/stage/merged-nodes';
import type { CanvasNode } from '../../canvas/stage/node-kinds';
import { nodeById } from '../../canvas/stage/node-list';
import { beginNodeWork, type OngoingWork } from '../../canvas/stage/node-work/node-work';
import { newCount, outcomeOf, refuse, type WorkOutcome } from '../../canvas/stage/node-work/work-outcome';
import type { ProjectScope } from '../../canvas/stage/project-scope';
import { saveStatusText } from '../../canvas/stage/save-indicator';
import { say } from '../../canvas/stage/say';
import { fastVisualNodeRect } from '../../canvas/stage/view/boxes';
import { findFreeNodePlacement } from '../../canvas/stage/view/free-place';
import { answered } from '../../contract/outcome';
import { clonePlain } from '../../contract/plain';
import { askPatiently } from '../../orders/asking';
import { placeErrorCard } from '../../orders/failed/error-cards';
import { explainShortly } from '../../orders/failed/explanation';
import type { FinishedPicture, Ordered } from '../../orders/order';
import { orderPicture } from '../../orders/orders';
import { Undelivered } from '../../orders/undelivered';
import { normalizeMode } from '../../providers/registry/model-tuning';
import { StillComing } from '../../providers/requests/cancelling';
import { modelOfEngine } from '../../providers/settings/engine-model';
import { guarded } from '../../shell/guarded';
import { lasting } from '../../shell/lasting-work';
import { materialConnectionRoom } from '../connected';
import { hasKey, refuseWithoutKey } from '../controls/ask-for-key';
import { showStatus } from '../generator/changes';
import { isGeneratorNode } from '../generator/generator-node';
import type { GeneratorParams } from '../recipes/generator-params';
import {
  type GenerationContext,
  generationResultContext,
  rerollParamsFromContext,
} from '../results/generation-context';
import { countFailure } from '../runs/making';
import { withoutPrompts } from '../runs/result-record';
import { replacePicture } from './replace-picture';
import { type RerollRequest, rerollRequest } from './reroll-request';

/** Between a result and the new one, where that cannot take its place. */
const GAP = 48;

/** The work on a result that is being made anew. */
export const REROLLING = { busy: '这张图片正在重绘' };

/**
 * Makes one result anew, in its place; by the engine that has made it, unless told otherwise. The earlier picture stays in
 * the project.
 */
export async function rerollGeneratedImage(result: CanvasNode, by?: string): Promise<WorkOutcome> {
  const made = generationResultContext(result);
  const context = made && by ? { ...made, engineId: by, model: modelOfEngine(by) } : made;
  if (!context || !isImageNode(result)) return refuse('这张图片没有可用的生成上下文');
  const source = presentNode(context.sourceNodeId);
  if (!source) return refuse('这张图片的原始结构节点已不存在');
  const { engineId } = rerollParamsFromContext(context);
  const takeOther = (other: string) => void guarded(() => rerollGeneratedImage(result, other));
  if (!hasKey(engineId)) return refuseWithoutKey(engineId, takeOther);
  const work = beginNodeWork(result, REROLLING);
  if ('ending' in work) return work;
  const generator = presentNode(context.generatorId);
  const current = { ...context, materialRoom: generator ? materialConnectionRoom(generator) : '' };
  const count = newCount();
  try {
    return await lasting({ scope: work.scope, running: 1 }, reroll(work, result, source, current));
  } catch (failure) {
    countFailure(count, failure);
    if (work.signal.aborted && count.failed) {
      const message = failure instanceof StillComing ? '已取消重绘 · 已下单的一张仍会送来' : '已取消重绘';
      saveStatusText(message);
      return outcomeOf(newCount(), message, true);
    }
    const reason = explainShortly(failure);
    const message = `单张重绘失败：${reason}`;
    say(message, true);
    saveStatusText('重绘失败', reason);
    return outcomeOf(count, message);
  } finally {
    work.end();
  }
}

async function reroll(
  { scope, signal, say: tell }: OngoingWork,
  { vdId, vdLabel = '' }: ImageNode,
  source: CanvasNode,
  context: GenerationContext,
): Promise<WorkOutcome> {
  const params = rerollParamsFromContext(context);
  const moment = historyMoment();
  const present = () => {
    const node = liveResult(scope, vdId);
    // What is locked meanwhile is to be kept.
    return node?.vdConfirmed ? undefined : node;
  };
  const before = present();
  const request = before && (await rerollRequest(before, source, context, params));
  signal.throwIfAborted();
  if (!request) throw new Error('原始结构图读取失败');
  const group = request.siblings ? ` · 同组参考 ${request.siblings} 张` : '';
  const number = context.cameraNumber;
  const status = `正在重绘机位 ${number}${group || ' · 暂无同组参考'}`;
  tell(status);
  saveStatusText('单张重绘中…', status);
  const anew = madeAnew(context, params, request);
  const { x, y, width, height } = fastVisualNodeRect(before);
  const card = { width, height };
  const beside = findFreeNodePlacement({ x: x + width + GAP, y }, width, height);
  let isInPlace = false;
  const ordered: Ordered = {
    card,
    cost: { engineId: params.engineId, model: params.model },
    // Only where the result cannot be replaced, or its project is not on the canvas: a further result of the same generator.
    describe: () => ({
      label: `${vdLabel} · 重绘`,
      ...beside,
      room: before.vdRoom,
      source: context.generatorId,
      generationContext: anew,
      ...(!isInPlace && { edge: { from: context.generatorId, port: 'source', role: 'result' } }),
    }),
    async place(picture) {
      const placed = await placeAnew(scope, present, picture, anew, moment);
      isInPlace = placed !== null;
      return placed;
    },
  };
  const made: string[] = [];
  try {
    const ask = (delivery: string) => askPatiently(params.engineId, { ...request.asked, delivery, signal });
    made.push((await orderPicture(scope, ordered, ask)).id);
  } catch (failure) {
    // By a card of its own, it can be had without being made again.
    if (failure instanceof Undelivered) {
      const shot = { camera: context.sourceNodeId, variant: context.variantIndex };
      await placeErrorCard(scope, {
        box: () => ({ ...beside, ...card }),
        failure,
        sourceId: context.generatorId,
        shot,
      });
    }
    throw failure;
  }
  const message = `已重绘机位 ${number}${group}`;
  const generator = scope.isOpen() ? nodeById(context.generatorId) : undefined;
  if (isGeneratorNode(generator)) showStatus(generator, message);
  if (scope.isOpen()) afterMutation(message);
  return outcomeOf({ ...newCount(), made }, message);
}

async function placeAnew(
  { project }: ProjectScope,
  present: () => ImageNode | undefined,
  picture: FinishedPicture,
  context: GenerationContext,
  moment: number,
): Promise<AddedImage | null> {
  if (!present()) return null;
  const stored = answered(await storeImage(project, picture));
  const node = present();
  if (!node) return null;
  await replacePicture(node, stored, context, moment);
  return { ...stored, id: node.vdId, node };
}

function liveResult(scope: ProjectScope, id: string): ImageNode | undefined {
  const node = scope.isOpen() ? nodeById(id) : undefined;
  return node && isImageNode(node) ? node : undefined;
}

/** How the new picture was made, for the next time. */
function madeAnew(context: GenerationContext, params: GeneratorParams, request: RerollRequest): GenerationContext {
  return {
    ...context,
    prompt: request.asked.prompt,
    materialText: request.materialText,
    markInstruction: request.markInstruction,
    size: params.size,
    aspect: params.aspect,
    model: params.model ?? '',
    engineId: params.engineId,
    referenceMode: normalizeMode(params.referenceMode),
    referenceStrength: request.strength,
    referenceAppearance: withoutPrompts(request.appearance),
    styleConditionedCamera: request.isConditioned,
    paramsSnapshot: clonePlain(params),
    rerollCount: (context.rerollCount ?? 0) + 1,
    lastRerollAt: new Date().toISOString(),
  };
}
