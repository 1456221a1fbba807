import { askCanvasText } from '../../canvas/editing/writing/ask-canvas-text';
import type { CanvasNode } from '../../canvas/stage/node-kinds';
import { beginNodeWork, refuseIfBusy } from '../../canvas/stage/node-work/node-work';
import { newCount, outcomeOf, refuse, type WorkOutcome } from '../../canvas/stage/node-work/work-outcome';
import { say } from '../../canvas/stage/say';
import { hasKey, refuseWithoutKey } from '../../generation/controls/ask-for-key';
import { engineOfRecipe } from '../../generation/recipes/current-recipe';
import { explainShortly } from '../../orders/failed/explanation';
import { Undelivered } from '../../orders/undelivered';
import { isOnPicture } from '../drawing/shapes';
import type { EditEngine } from '../masked-edit/engines';
import type { EditRecipe } from '../masked-edit/recipe';
import { type MaskedEditRequest, runMaskedEdit } from '../masked-edit/run';
import { saidOfMerged, sourceOf } from '../tool-node';
import { areaMaskDataURL } from './area-mask';
import { type InpaintNode, inpaintModelNow } from './inpaint-card';

/** Has what is drawn on a card repainted, in the words that the user is asked for unless they are given. */
export async function runInlineInpaint(card: InpaintNode, given = ''): Promise<WorkOutcome> {
  const refusal = refuseIfBusy(card);
  if (refusal) return refusal;
  const areas = card.vdInlineOps.filter(isOnPicture);
  if (!sourceOf(card)) return refuse(saidOfMerged(card) || '找不到来源图片');
  if (!areas.length) return refuse('先在节点上框选或圈选要重绘的区域');
  const option = inpaintModelNow(card);
  if (!option) return refuseWithoutKey(engineOfRecipe());
  const prompt = given || (await askCanvasText('局部重绘', '', '描述框选区域要改成什么，例如：换成深棕色皮革沙发'));
  if (!prompt) return outcomeOf(newCount(), '已取消局部重绘', true);
  const source = sourceOf(card);
  if (!source) return refuse('找不到来源图片');
  const maskDataURL = () => areaMaskDataURL(source, areas);
  return repaint(card, source, { ...option, prompt, feather: card.vdInpaintFeather, maskDataURL });
}

/** Has the same area repainted once more; `begun` is called when that can be done. */
export async function repaintAgain(card: InpaintNode, recipe: EditRecipe, begun: () => void): Promise<WorkOutcome> {
  const source = sourceOf(card);
  if (!source) return refuse('找不到来源图片');
  begun();
  const { area, ...asked } = recipe;
  return repaint(card, source, { ...asked, ...area, maskDataURL: async () => area.maskDataURL });
}

interface Repaint extends Pick<EditEngine, 'engineId' | 'model'>, Pick<MaskedEditRequest, 'picture'> {
  prompt: string;
  feather: number;
  maskDataURL(): Promise<string>;
}

/** Has an area of a card's picture repainted. The result comes beside the card, which tells how it goes; so is a failure told. */
export async function repaint(card: InpaintNode, source: CanvasNode, wanted: Repaint): Promise<WorkOutcome> {
  if (!hasKey(wanted.engineId)) return refuseWithoutKey(wanted.engineId);
  const work = beginNodeWork(card, { busy: '正在局部重绘…' });
  if ('ending' in work) return work;
  const { maskDataURL, ...request } = wanted;
  const count = newCount();
  try {
    const { id } = await runMaskedEdit({
      ...request,
      maskDataURL: await maskDataURL(),
      sourceId: source.vdId,
      pendingFromNodeId: card.vdId,
      signal: work.signal,
    });
    count.made.push(id);
    const message = '重绘结果已放入画布';
    work.end(message);
    return outcomeOf(count, message);
  } catch (failure) {
    if (failure instanceof Undelivered) {
      count.waiting.push(failure.order);
      // The card keeps these words, and they are still true when the picture has come.
      const message = '重绘结果已付费，自动送到画布';
      work.end(message);
      say(`${message}：${explainShortly(failure)}`, true);
      return outcomeOf(count, message);
    }
    if (work.signal.aborted) {
      work.end('已取消局部重绘');
      return outcomeOf(count, '已取消局部重绘', true);
    } else count.failed = 1;
    const reason = explainShortly(failure);
    work.end(`重绘失败：${reason}`);
    say(`局部重绘失败：${reason}`, true);
    return outcomeOf(count, `局部重绘失败：${reason}`);
  }
}
