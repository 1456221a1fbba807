import { selection } from '../../canvas/stage/selection';
import { contextPictures } from '../context/image-context';
import { choosePictures, isUnclear, resultsOfEach, type Unclear } from '../intents/choose-pictures';
import { picturesNamed } from '../intents/pictures-named';
import { readRequest } from '../intents/read-request';
import { asksForSeveralStyles } from '../intents/wishes';
import { layoutPlan } from './layout-plan';
import type { Plan } from './plan';
import { renderPlan } from './render-plan';
import { softPlan } from './soft-plan';
import { upscalePlan } from './upscale-plan';
import { workflowPlan } from './workflow-plan';

/** What a request leads to; nothing at all when it orders nothing. */
export type Detected =
  | Unclear
  /** `isAsked`: it was put as a question, and is not carried out at once. */
  | { plan: Plan; isAsked: boolean }
  /** The last plan is to go on. */
  | 'continue'
  | null;

const BY_HAND: Unclear = {
  error: '需要人工操作',
  text: '标记和局部重绘需要先指定区域，不能在未提供标记的情况下自动完成。请使用标记节点完成区域后再让我继续运行。',
};

/** What the designer orders by a sentence. Nothing is changed by it, and nothing bought. */
export async function detectPlan(text: string): Promise<Detected> {
  const request = readRequest(text);
  if (!request) return null;
  const { task, meant, refused, isAsked, next, clause } = request;
  if (task === 'mark') return BY_HAND;
  if (task === 'continue') return 'continue';
  const planned = (plan: Plan | Unclear): Detected => (isUnclear(plan) ? plan : { plan, isAsked });
  if (task === 'run') return planned(workflowPlan());

  const atHand = contextPictures();
  const named = picturesNamed(
    meant,
    refused,
    atHand.map(({ room }) => room),
  );
  const chosen = choosePictures(
    named,
    atHand,
    selection().map(({ vdId }) => vdId),
  );
  // A book can be made of furnishing lists alone.
  if (task === 'layout')
    return isUnclear(chosen) && atHand.length ? chosen : planned(layoutPlan(isUnclear(chosen) ? [] : chosen.pictures));
  if (isUnclear(chosen)) return chosen;
  const { pictures } = chosen;
  if (task === 'soft') return planned(softPlan(pictures, next.includes('layout')));
  if (task === 'upscale') return planned(await upscalePlan(clause, pictures));
  if (asksForSeveralStyles(meant)) {
    return { error: '风格不明确', text: '一次计划只做一种风格。请先说其中一种，完成后再出另一种。' };
  }
  const each = resultsOfEach(named, pictures.length);
  return typeof each === 'number' ? planned(renderPlan(request, pictures, each)) : each;
}
