/*
 * Orders one further picture for a generated image and puts it into that image's own card. The
 * recorded context yields the parameters and the engine; `runOrders` is then given `prepare`,
 * which builds the request, and `place`, which stores the picture and swaps it in. These closures
 * share `group`, `anew` and `isInPlace`: `prepare` sets the first two, `place` the third, and
 * `describe` and the closing words read them. Since the canvas can change while the engine works,
 * the result is looked up again by id before it is touched.
 */
import type { AddedImage } from '../../canvas/kinds/image/add-image';
import { type ImageNode, isImageNode } from '../../canvas/kinds/image/image-node';
import { storeImage } from '../../canvas/kinds/image/store-image';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { historyMoment } from '../../canvas/stage/history/history';
import { presentNode } from '../../canvas/stage/merged-nodes';
import { nodeById } from '../../canvas/stage/node-list';
import { refuse, type WorkOutcome } from '../../canvas/stage/node-work/work-outcome';
import { type ProjectScope, projectScope } from '../../canvas/stage/project-scope';
import { saveStatusText } from '../../canvas/stage/save-indicator';
import { fastVisualNodeRect } from '../../canvas/stage/view/boxes';
import { findFreeNodePlacement } from '../../canvas/stage/view/free-place';
import { answered } from '../../contract/outcome';
import { asRecord, clonePlain } from '../../contract/plain';
import type { ErrorNode } from '../../orders/failed/error-node';
import type { FinishedPicture } from '../../orders/order-record';
import { missingPictures } from '../../orders/retrying/asked-again';
import { runOrders } from '../../orders/runs/run-orders';
import { failureWords } from '../../orders/runs/tally';
import { normalizeMode } from '../../providers/registry/model-tuning';
import { modelOfEngine } from '../../providers/settings/engine-model';
import { guarded } from '../../shell/guarded';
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
import { withoutPrompts } from '../runs/result-record';
import { replacePicture } from './replace-picture';
import { type RerollRequest, rerollRequest } from './reroll-request';

/** Between a result and the new one, where that cannot take its place. */
const GAP = 48;

/** The work on a result that is being made anew. */
export const REROLLING = { busy: '这张图片正在重绘' };

/**
 * Makes one result anew, in its place; by the engine that has made it, unless told otherwise. The earlier picture stays in
 * the project. `again` is the card of an earlier try that has failed.
 */
export async function rerollGeneratedImage(
  result: CanvasNode,
  by?: string,
  again: readonly ErrorNode[] = [],
): Promise<WorkOutcome> {
  const made = generationResultContext(result);
  // Engine and model are exchanged together, so that the model of the earlier engine is not asked
  // of the new one.
  const context = made && by ? { ...made, engineId: by, model: modelOfEngine(by) } : made;
  if (!context || !isImageNode(result)) return refuse('这张图片没有可用的生成上下文');
  const { sourceNodeId, generatorId, cameraNumber: number } = context;
  const source = presentNode(sourceNodeId);
  if (!source) return refuse('这张图片的原始结构节点已不存在');
  const params = rerollParamsFromContext(context);
  const { engineId, model } = params;
  if (!hasKey(engineId)) {
    // Nothing is ordered yet. The engine that is chosen instead comes back as `by` and starts the
    // whole function over, with the same failed cards in `again`.
    return refuseWithoutKey(engineId, (other) => void guarded(() => rerollGeneratedImage(result, other, again)));
  }
  const generator = presentNode(generatorId);
  // The room for materials is that of the generator as it stands now, not as it was recorded;
  // without a generator it is empty.
  const current = { ...context, materialRoom: generator ? materialConnectionRoom(generator) : '' };
  // Taken before the order and handed on to `replacePicture`: an undo may come while the picture
  // is made, and the new step has to be fitted in by when it was asked for.
  const moment = historyMoment();
  const scope = projectScope();
  const { vdId, vdLabel = '', vdRoom: room } = result;
  // Looks the result up each time it is called, since a merge or an undo may have changed what
  // stands under that id.
  const present = () => {
    const node = scope?.isOpen() ? nodeById(vdId) : undefined;
    // What is locked meanwhile is to be kept.
    return node && isImageNode(node) && !node.vdConfirmed ? node : undefined;
  };
  const { x, y, width, height } = fastVisualNodeRect(result);
  // The search starts to the right of the result: one at x 0 that is 612 wide gives 660, at the
  // same height. The place of a failed card goes before this one.
  const beside = findFreeNodePlacement({ x: x + width + GAP, y }, width, height);
  let group = '';
  let isInPlace = false;
  let anew = current;
  const outcome = await runOrders({
    node: result,
    job: REROLLING,
    step: '单张重绘',
    count: 1,
    tasks: [
      {
        size: { width, height },
        at: again[0]?.position() ?? beside,
        isUnseen: true,
        recipe: { redraws: vdId },
        again: missingPictures(({ vdRecipe }) => asRecord(vdRecipe).redraws === vdId),
        async prepare({ say: tell }) {
          const request = await rerollRequest(result, source, current, params);
          if (!request) throw new Error('原始结构图读取失败');
          group = request.siblings ? ` · 同组参考 ${request.siblings} 张` : '';
          const status = `正在重绘机位 ${number}${group || ' · 暂无同组参考'}`;
          tell(status);
          saveStatusText('单张重绘中…', status);
          // Set before the order goes out, so that both a replaced result and a card of its own
          // record what was really asked, siblings and marks included.
          anew = madeAnew(current, params, request);
          return { engineId, model, request: request.asked };
        },
        // Only where the result cannot be replaced, or its project is not on the canvas: a further result of its generator.
        describe: () => ({
          label: `${vdLabel} · 重绘`,
          room,
          source: generatorId,
          generationContext: anew,
          ...(!isInPlace && { edge: { from: generatorId, port: 'source', role: 'result' } }),
        }),
        async place(picture) {
          // Null when the result cannot take the picture. `isInPlace` then stays false, and
          // `describe` adds the edge from the generator.
          const placed = scope && (await placeAnew(scope, present, picture, anew, moment));
          isInPlace = !!placed;
          return placed;
        },
      },
    ],
    words: {
      ended(tally, isCancelled) {
        // Cancelling does not call back an order that was already sent, so the words depend on
        // whether one was.
        if (isCancelled) return tally.sent ? '已取消重绘 · 已下单的一张仍会送来' : '已取消重绘';
        return tally.made.length ? `已重绘机位 ${number}${group}` : failureWords(tally, '单张重绘失败');
      },
      failed: '单张重绘失败',
    },
  });
  const { ending, message } = outcome;
  if (ending === 'made') {
    // The generator may have been deleted, or another project opened, since the start.
    const now = scope?.isOpen() ? nodeById(generatorId) : undefined;
    if (isGeneratorNode(now)) showStatus(now, message);
  } else saveStatusText(ending === 'cancelled' ? message : '重绘失败', message);
  return outcome;
}

async function placeAnew(
  { project }: ProjectScope,
  present: () => ImageNode | undefined,
  picture: FinishedPicture,
  context: GenerationContext,
  moment: number,
): Promise<AddedImage | null> {
  // Asked before storing, so that nothing is written for a result that is gone or locked, and
  // again after it, because either can happen during the write.
  if (!present()) return null;
  const stored = answered(await storeImage(project, picture));
  const node = present();
  if (!node) return null;
  await replacePicture(node, stored, context, moment);
  return { ...stored, id: node.vdId, node };
}

/** How the new picture was made, for the next time. */
function madeAnew(context: GenerationContext, params: GeneratorParams, request: RerollRequest): GenerationContext {
  // What is not named here, such as the camera and the generator, is carried over. A first reroll
  // has no count yet and gets 1, the next one 2. The parameters are cloned, so that a later change
  // to them does not reach the record.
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
