import { askCanvasText } from '../../canvas/editing/writing/ask-canvas-text';
import type { GivenCamera } from '../../canvas/graph/given-pictures';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { type ShownPicture, shownPicture } from '../../canvas/stage/media/outputs';
import { mediaNodeSource } from '../../canvas/stage/media/sources';
import { refuseIfBusy } from '../../canvas/stage/node-work/node-work';
import { newCount, outcomeOf, refuse, type WorkOutcome } from '../../canvas/stage/node-work/work-outcome';
import { hasKey, refuseWithoutKey } from '../../generation/controls/ask-for-key';
import { engineOfRecipe } from '../../generation/recipes/current-recipe';
import type { ErrorNode } from '../../orders/failed/error-node';
import { missingPictures } from '../../orders/retrying/asked-again';
import { runOrders } from '../../orders/runs/run-orders';
import { isOnPicture } from '../drawing/shapes';
import type { EditEngine } from '../masked-edit/edit-engines';
import { type EditRecipe, isSameEdit } from '../masked-edit/edit-recipe';
import { maskedEditTask, REPAINTING } from '../masked-edit/run';
import { saidOfSource, sourceOf } from '../tool-source';
import { takeAreas } from './area-mask';
import { areasOf, camerasOf, type InpaintNode, inpaintModelNow } from './inpaint-card';

/**
 * Has what is drawn on a card repainted, in the words that the user is asked for unless they are given. `again` is the card of
 * an earlier try, in whose place the result comes.
 */
export async function runInlineInpaint(card: InpaintNode, given = '', again?: ErrorNode): Promise<WorkOutcome> {
  const refusal = refuseIfBusy(card);
  if (refusal) return refusal;
  const areas = areasOf(card).filter(isOnPicture);
  const source = sourceOf(card);
  if (!source) return refuse(saidOfSource(card) || '找不到来源图片');
  if (!areas.length) return refuse('先在节点上框选或圈选要重绘的区域');
  const option = inpaintModelNow(card);
  if (!option) return refuseWithoutKey(engineOfRecipe());
  // The card can show another picture before the request is written.
  const seen = { picture: shownPicture(source), maskDataURL: takeAreas(source, areas), feather: card.vdInpaintFeather };
  const prompt = given || (await askForRequest(card));
  if (!prompt) return outcomeOf(newCount(), '已取消局部重绘', true);
  return repaint(card, source, { ...option, ...seen, prompt }, again);
}

/** What was written for a card, by its id, until something has come of it. */
const unsent = new Map<string, string>();

async function askForRequest({ vdId }: InpaintNode): Promise<string> {
  const hint = '描述框选区域要改成什么，例如：换成深棕色皮革沙发';
  const request = await askCanvasText('局部重绘', unsent.get(vdId), hint);
  if (request) unsent.set(vdId, request);
  return request;
}

/** Has the area of an earlier try repainted once more, in the same words, by the model that the card names now. */
export async function repaintAgain(card: InpaintNode, recipe: EditRecipe, again: ErrorNode): Promise<WorkOutcome> {
  const { area, prompt } = recipe;
  const isAsked = ({ picture }: GivenCamera) => mediaNodeSource(picture) === area.picture.source;
  const source = camerasOf(card).find(isAsked)?.picture ?? sourceOf(card);
  if (!source) return refuse(saidOfSource(card) || '找不到来源图片');
  const option = inpaintModelNow(card);
  if (!option) return refuseWithoutKey(engineOfRecipe());
  return repaint(card, source, { ...option, prompt, ...area, maskDataURL: async () => area.maskDataURL }, again);
}

interface Repaint extends EditEngine {
  /** As the user saw it when he selected the area. */
  picture: ShownPicture | null;
  prompt: string;
  feather: number;
  maskDataURL(): Promise<string>;
}

/** Has an area of a card's picture repainted. The result comes beside the card, which tells how it goes. */
export async function repaint(
  card: InpaintNode,
  source: CanvasNode,
  { maskDataURL, ...wanted }: Repaint,
  again?: ErrorNode,
): Promise<WorkOutcome> {
  if (!hasKey(wanted.engineId)) return refuseWithoutKey(wanted.engineId);
  const missing = missingPictures((failed) => failed.vdSourceId === card.vdId);
  const outcome = await runOrders({
    ...REPAINTING,
    node: card,
    again: again && [again],
    tasks: async () => {
      const request = { ...wanted, maskDataURL: await maskDataURL(), pendingFromNodeId: card.vdId };
      const task = maskedEditTask(source, wanted, request);
      return [
        { ...task, again: missing.filter((failed) => failed === again || isSameEdit(failed.vdRecipe, task.recipe)) },
      ];
    },
  });
  if (outcome.ending === 'made' || outcome.ending === 'waiting') unsent.delete(card.vdId);
  return outcome;
}
