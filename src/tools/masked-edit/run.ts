import { activeMediaNode } from '../../canvas/editing/selection/selected-media';
import { standInFor } from '../../canvas/graph/absent-ends';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { NODE_CARD_H } from '../../canvas/stage/constants';
import { mediaNodeSizeForOutput, type ShownPicture, shownPicture } from '../../canvas/stage/media/outputs';
import { mediaNodeSource } from '../../canvas/stage/media/sources';
import { presentNode } from '../../canvas/stage/merged-nodes';
import { nodeById } from '../../canvas/stage/node-list';
import { projectScope } from '../../canvas/stage/project-scope';
import { saveStatusText } from '../../canvas/stage/save-indicator';
import { fastVisualNodeRect } from '../../canvas/stage/view/boxes';
import type { Point } from '../../canvas/stage/view/view';
import type { Placed } from '../../orders/order-record';
import type { PictureTask } from '../../orders/runs/make-picture';
import { type PaidRun, runOrders } from '../../orders/runs/run-orders';
import { failureWords, missingWords } from '../../orders/runs/tally';
import { joined } from '../../shell/texts';
import { type EditEngine, type EditRoute, editEngine } from './edit-engines';
import type { EditRecipe } from './edit-recipe';
import { type MaskedArea, prepareMaskedEdit } from './prepare-masked-edit';

/** What is to become of an area of a picture on the canvas. */
interface MaskedEditRequest extends Partial<Pick<EditEngine, 'engineId' | 'model'>> {
  prompt?: string;
  /** Opaque where the picture stays, transparent where it is repainted, in the shape in which the picture is seen. */
  maskDataURL: string;
  /** How soft the outline of the area is, in pixels of the picture. */
  feather?: number;
  /** The node of the picture; the selected one when it is not given. */
  sourceId?: string;
  /** Its picture as the user saw it with this mask; the one that is seen now when it is not given. */
  picture?: ShownPicture | null;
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
/** Between a picture and the one with the repainted area, where nothing else says where that comes. */
const GAP = 48;

const USUAL_PROMPT = '只重绘遮罩区域，未遮罩区域保持原图不变；保持原有透视、光影与材质连续。';
const BY_MARKED_PICTURE =
  '请只修改第一张图片中由第二张图片红色半透明区域标出的部分。未标红区域必须完全保持原图的构图、相机角度、空间结构、家具位置、光影和材质。红色只是标记，不得留在画面中。修改要求：';

/** The request in the words that go with the pictures of a way. */
function maskedEditPrompt(request: string, route: EditRoute): string {
  const instruction = request.trim() || USUAL_PROMPT;
  return route === 'reference' ? BY_MARKED_PICTURE + instruction : instruction;
}

/**
 * Has an area of a picture repainted, and puts the whole picture with it onto the canvas as a new one. Fails with the reason.
 */
export async function runMaskedEdit(request: MaskedEditRequest): Promise<StoredEdit> {
  if (!projectScope()) throw new Error('请先打开项目');
  const source = request.sourceId ? presentNode(request.sourceId) : activeMediaNode();
  if (!source) throw new Error('请先选中一张图片');
  const task = maskedEditTask(source, editEngine(request), request);
  saveStatusText('局部重绘中…', '正在生成局部重绘结果');
  let placed: Placed | undefined;
  let reason: unknown;
  const { message } = await runOrders({
    ...REPAINTING,
    signal: request.signal,
    tasks: [{ ...task, arrived: (made) => (placed = made), failed: (failure) => (reason = failure) }],
    words: {
      ...REPAINTING.words,
      made: () => `已保存「${task.describe().label}」到画布`,
    },
  });
  saveStatusText(placed ? '局部重绘完成' : request.signal?.aborted ? '已取消局部重绘' : '局部重绘失败', message);
  if (!placed) {
    request.signal?.throwIfAborted();
    throw reason ?? new Error(message);
  }
  return { ...placed, name: 'name' in placed ? String(placed.name) : mediaNodeSource(placed.node) };
}

/** What all runs have in common that repaint a part of a picture. */
export const REPAINTING = {
  job: { busy: '正在局部重绘…' },
  step: '局部重绘',
  count: 1,
  selects: 'first',
  words: {
    ended(tally, isCancelled) {
      if (isCancelled) return joined('已取消局部重绘', ...missingWords(tally));
      // The card keeps these words, and they are still true when the picture has come.
      if (tally.waiting.length) return '重绘结果已付费，自动送到画布';
      return tally.made.length ? '重绘结果已放入画布' : failureWords(tally, '重绘失败');
    },
    made: () => '局部重绘结果已生成',
    failed: '局部重绘失败',
  },
} satisfies Partial<PaidRun>;

/** One area that is to be repainted. */
export function maskedEditTask(source: CanvasNode, engine: EditEngine, request: MaskedEditRequest): PictureTask {
  const { prompt = '', maskDataURL, nearNode, pendingFromNodeId, size, aspect } = request;
  const { engineId, model, route } = engine;
  const picture = request.picture ?? shownPicture(source);
  if (!picture) throw new Error('这张图没有可用于重绘的图像数据');
  const area: MaskedArea = { picture, maskDataURL, feather: wholeFeather(request.feather) };
  const recipe: EditRecipe = { engineId, model, prompt, area };
  const origin = nodeById(pendingFromNodeId);
  return {
    size: cardFor(source),
    verb: '局部重绘中',
    madeFrom: [source.vdId],
    recipe,
    async prepare({ scope }) {
      const { asked, finish } = await prepareMaskedEdit(scope, area, engine, { size, aspect });
      return { engineId, model, finish, request: { ...asked, prompt: maskedEditPrompt(prompt, route) } };
    },
    ...(origin
      ? { from: origin }
      : { from: source, isUnseen: true, at: placeBeside(nearNode ?? standInFor(source.vdId) ?? source) }),
    describe: () => ({
      label: `局部重绘 · ${[...prompt.trim()].slice(0, LABEL_LENGTH).join('')}`,
      toolKind: 'inpaint',
      workedOn: source.vdId,
      room: (nodeById(source.vdId) ?? source).vdRoom ?? '',
      ...(origin && { source: origin.vdId, edge: { from: origin.vdId, port: 'source', role: 'flow' } }),
    }),
  };
}

/** The card that the result will have. */
function cardFor(source: CanvasNode): { width: number; height: number } {
  const { w, h } = mediaNodeSizeForOutput(source);
  const { width, height } = w && h ? { width: w, height: h } : source.size();
  return { width: Math.round((NODE_CARD_H * width) / Math.max(1, height)), height: NODE_CARD_H };
}

function placeBeside(node: CanvasNode): Point {
  const { x, y, width } = fastVisualNodeRect(node);
  return { x: Math.round(x + width + GAP), y: Math.round(y) };
}

function wholeFeather(feather: unknown = USUAL_FEATHER): number {
  return Math.max(0, Math.round(Number(feather)) || 0);
}
