import { addToCapture, beginCreationCapture } from '../../canvas/editing/history/creation';
import { activeMediaNode } from '../../canvas/editing/selection/selected-media';
import { select } from '../../canvas/editing/selection/selection';
import { isUntouchedSince, selectionMoment } from '../../canvas/editing/selection/untouched';
import type { ImageFields } from '../../canvas/kinds/image/add-image';
import { besideNode } from '../../canvas/kinds/image/beside-node';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { NODE_CARD_H } from '../../canvas/stage/constants';
import { mediaNodeSizeForOutput, type ShownPicture, shownPicture } from '../../canvas/stage/media/outputs';
import { mediaNodeSource } from '../../canvas/stage/media/sources';
import { presentNode } from '../../canvas/stage/merged-nodes';
import type { CanvasNode } from '../../canvas/stage/node-kinds';
import { nodeById } from '../../canvas/stage/node-list';
import { type ProjectScope, projectScope } from '../../canvas/stage/project-scope';
import { saveStatusText } from '../../canvas/stage/save-indicator';
import { say } from '../../canvas/stage/say';
import { placeErrorCard } from '../../orders/failed/error-cards';
import { explainShortly } from '../../orders/failed/explanation';
import type { Placed } from '../../orders/order';
import { orderPicture } from '../../orders/orders';
import { startPendingVisual } from '../../orders/pending/pending-visuals';
import { Undelivered } from '../../orders/undelivered';
import { commitRunStep } from '../../orders/undone/run-step';
import { cancelIfDeleted } from '../../orders/unwanted';
import { generate } from '../../providers/requests/generate';
import { lasting } from '../../shell/lasting-work';
import { type EditEngine, type EditRoute, editEngine } from './engines';
import { type MaskedArea, prepareMaskedEdit } from './prepare';
import type { EditRecipe } from './recipe';

/** What is to become of an area of a picture on the canvas. */
export interface MaskedEditRequest extends Partial<Pick<EditEngine, 'engineId' | 'model'>> {
  prompt?: string;
  /** Opaque where the picture stays, transparent where it is repainted, in the shape in which the picture is seen. */
  maskDataURL: string;
  /** How soft the outline of the area is, in pixels of the picture. */
  feather?: number;
  /** The node of the picture; the selected one when it is not given. */
  sourceId?: string;
  /** Its picture as the user saw it with this mask; the one that is seen now when it is not given. */
  picture?: ShownPicture;
  /** The node beside which the result comes; its source otherwise. */
  nearNode?: CanvasNode;
  /** The node from which the result is seen to come, and with which it is connected. */
  pendingFromNodeId?: string;
  size?: string;
  aspect?: string;
  signal?: AbortSignal;
}

/** A result that lies in its project, with the name of its file there. */
interface StoredEdit extends Placed {
  name: string;
}

const USUAL_FEATHER = 5;
const LABEL_LENGTH = 16;

const USUAL_PROMPT = '只重绘遮罩区域，未遮罩区域保持原图不变；保持原有透视、光影与材质连续。';
const BY_MARKED_PICTURE =
  '请只修改第一张图片中由第二张图片红色半透明区域标出的部分。未标红区域必须完全保持原图的构图、相机角度、空间结构、家具位置、光影和材质。修改要求：';

/** The request in the words that go with the pictures of a way. */
function maskedEditPrompt(request: string, route: EditRoute): string {
  const instruction = request.trim() || USUAL_PROMPT;
  return route === 'reference' ? BY_MARKED_PICTURE + instruction : instruction;
}

/**
 * Has an area of a picture repainted, and puts the whole picture with it onto the canvas as a new one. Fails with the reason.
 */
export async function runMaskedEdit(request: MaskedEditRequest): Promise<StoredEdit> {
  const scope = projectScope();
  if (!scope) throw new Error('请先打开项目');
  const source = request.sourceId ? presentNode(request.sourceId) : activeMediaNode();
  if (!source) throw new Error('请先选中一张图片');
  const engine = editEngine(request);
  saveStatusText('局部重绘中…', '正在生成局部重绘结果');
  try {
    const placed = await lasting({ scope, running: 1 }, carryOut(scope, source, engine, request));
    saveStatusText('局部重绘完成', '局部重绘结果已放入画布');
    return placed;
  } catch (failure) {
    saveStatusText(request.signal?.aborted ? '已取消局部重绘' : '局部重绘失败', explainShortly(failure));
    throw failure;
  }
}

async function carryOut(
  scope: ProjectScope,
  source: CanvasNode,
  engine: EditEngine,
  request: MaskedEditRequest,
): Promise<StoredEdit> {
  const { prompt = '', maskDataURL, pendingFromNodeId, signal, size, aspect } = request;
  const { engineId, model, route } = engine;
  const picture = request.picture ?? shownPicture(source);
  if (!picture) throw new Error('这张图没有可用于重绘的图像数据');
  const area: MaskedArea = { picture, maskDataURL, feather: wholeFeather(request.feather) };
  const origin = nodeById(pendingFromNodeId);
  const recipe: EditRecipe = { engineId, model, prompt, area };
  const card = cardFor(source);
  const place = origin && startPendingVisual(origin, 0, 1, true, { scope, verb: '局部重绘中', ...card, recipe });
  const [capture, pressed] = [beginCreationCapture(), selectionMoment()];
  const label = `局部重绘 · ${[...prompt.trim()].slice(0, LABEL_LENGTH).join('')}`;
  const describe = (): ImageFields => ({
    label,
    toolKind: 'inpaint',
    ...besideNode(scope, request.nearNode ?? source),
    ...(origin && {
      ...place?.position(),
      source: origin.vdId,
      edge: { from: origin.vdId, port: 'source', role: 'flow' },
    }),
  });
  try {
    const { asked, finish } = await prepareMaskedEdit(scope, area, engine, { size, aspect });
    if (pendingFromNodeId) cancelIfDeleted({ scope, nodeId: pendingFromNodeId });
    signal?.throwIfAborted();
    const cost = { engineId, model };
    const placed = await orderPicture(scope, { describe, card, recipe, cost, finish }, async (delivery) => {
      const made = await generate(engineId, { ...asked, prompt: maskedEditPrompt(prompt, route), delivery, signal });
      place?.store();
      return made;
    });
    place?.stop();
    const message = origin ? '局部重绘结果已生成' : `已保存「${label}」到画布`;
    if (placed.node) {
      addToCapture(capture, placed.node);
      commitRunStep(capture, '局部重绘');
      afterMutation(message);
      if (isUntouchedSince(pressed)) select(placed.node);
    } else say(`「${scope.project.name}」${message}`);
    return { ...placed, name: 'name' in placed ? String(placed.name) : mediaNodeSource(placed.node) };
  } catch (failure) {
    if (signal?.aborted && !(failure instanceof Undelivered)) place?.cancel();
    else if (place) await place.fail(failure);
    // By a card, a picture that has been paid for can still be had.
    else if (failure instanceof Undelivered) {
      const { x = 0, y = 0 } = describe();
      await placeErrorCard(scope, { box: () => ({ x, y, ...card }), failure, sourceId: source.vdId, recipe });
    }
    throw failure;
  }
}

/** The card that the result will have. */
function cardFor(source: CanvasNode): { width: number; height: number } {
  const { w, h } = mediaNodeSizeForOutput(source);
  const { width, height } = w && h ? { width: w, height: h } : source.size();
  return { width: Math.round((NODE_CARD_H * width) / Math.max(1, height)), height: NODE_CARD_H };
}

function wholeFeather(feather: unknown = USUAL_FEATHER): number {
  return Math.max(0, Math.round(Number(feather)) || 0);
}
