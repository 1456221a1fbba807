import { isComparableNode } from '../../canvas/editing/selection/selection';
import { selectionMoment } from '../../canvas/editing/selection/untouched';
import { canvasNodes } from '../../canvas/stage/node-list';
import {
  contextPictures,
  isAnotherSelected,
  isSelectionLeftOut,
  refreshPictures,
  selectedIds,
  takePictures,
  takeSelected,
} from '../context/image-context';
import type { Clause, Task } from '../intents/clause';
import { isIn, isUnclear, MOST_PICTURES, type OrderFor, orderFor, type Unclear } from '../intents/order-for';
import { type Request, saysWhich } from '../intents/read-request';
import { layoutPlan } from './layout-plan';
import { photographsAmong } from './photographs';
import type { Detail, Made, Plan, PlanKind, PlannedPicture, PlanWork } from './plan';
import { renderPlan } from './render-plan';
import { softPlan } from './soft-plan';
import { upscalePlan } from './upscale-plan';
import { workflowPlan } from './workflow-plan';

/** What a request leads to. */
interface Detected {
  plan: Plan;
  /** Why it is not carried out at once, in words for the user; empty when it was ordered plainly. */
  doubt: string;
  /** What else is ordered. */
  next: readonly PlanKind[];
}

const CHANGED: Unclear = {
  error: '要求有变化',
  text: '已有的计划和节点不会按新的要求改，所以没有运行。请去掉这些要求再说一次，或重新说明要做什么。',
};

/** What the user orders by a request, after these plans. Nothing is changed by it, and nothing bought. */
export async function detectPlan(request: Request, works: readonly PlanWork[]): Promise<Detected | Unclear> {
  const last = works.at(-1);
  refreshPictures();
  takeMeant(request, last);
  const ofCanvas = takeAll(request);
  if (ofCanvas > MOST_PICTURES) return tooMany(ofCanvas);
  const before = last && isOfLast(request, last) ? last.plan.pictures.map(({ id }) => id) : [];
  const same = contextPictures().filter(({ id }) => before.includes(id));
  const planned = works.filter(
    ({ plan, phase, isBegun }) => plan.kind === request.task && (isBegun || phase !== 'done'),
  );
  const plannedIds = planned.flatMap(({ plan }) => plan.pictures.map(({ id }) => id));
  const order = orderFor(request, same.length ? same : contextPictures(), selectedIds(), plannedIds);
  if (isUnclear(order)) return order;
  const drawn = await planFor(order);
  if (isUnclear(drawn)) return drawn;
  const beyond = request.unheard.map((words): Detail => [words, '不会传给引擎']);
  // It can be a wish or a remark.
  const lacking = beyond.length ? `${request.unheard.map((words) => `「${words}」`).join('')}不会传给引擎` : '';
  const plan = { ...drawn, isAdded: request.isAdded, details: () => [...drawn.details(), ...beyond] };
  const next = request.next.filter(isPlanned).filter((task) => plan.kind !== 'soft' || task !== 'layout');
  const unknown = order.unknownRoom && `不清楚哪几张是「${order.unknownRoom}」`;
  const untold = ofCanvas ? `没有选中图片，取了画布上的 ${ofCanvas} 张` : unknown;
  return { plan, doubt: lacking || untold || (request.isAsked ? '不确定是不是现在就要' : ''), next };
}

/**
 * `渲染成夜景`, `再来一张` and `就渲这两张` are of the pictures that were rendered last, as long as nobody has selected anything
 * since.
 */
export function isOfLast({ task, isHalf, isAgain, looks, said }: Request, { plan, made, isBegun }: PlanWork): boolean {
  const isOther = (part: Clause) => saysWhich(part) || (part.count > 0 && part.count !== plan.pictures.length);
  const isUntouched = made.at === selectionMoment();
  const saysMore = Object.keys(looks).length > 0 || said.some(({ count }) => count > 0);
  const goesOn = isHalf || isAgain ? isUntouched || !isBegun : isUntouched && saysMore;
  return plan.kind === 'render' && task === 'render' && goesOn && !said.some(isOther);
}

/**
 * Who wants `全部` while none is selected means those of the canvas, and renders no render. Answers how many these are; 0 where
 * others are meant.
 */
function takeAll({ task, said }: Request): number {
  if (contextPictures().length || !said.some(({ signs }) => /全/.test(signs))) return 0;
  const pictures = canvasNodes().filter(isComparableNode);
  const meant = task === 'render' ? photographsAmong(pictures) : pictures;
  if (meant.length <= MOST_PICTURES) takePictures(meant.map(({ vdId }) => vdId));
  return meant.length;
}

function tooMany(count: number): Unclear {
  const text = `画布上有 ${count} 张图片，一次最多 ${MOST_PICTURES} 张。请先在画布选中需要的图片。`;
  return { error: '图片数量不明确', text };
}

/** New pictures become those of the conversation as soon as a request can mean them. */
function takeMeant({ task, said }: Request, last: PlanWork | undefined): void {
  const { ids, at }: Made = last?.made ?? { ids: [], at: 0 };
  const says = (signs: RegExp) => said.some((part) => signs.test(part.signs));
  const isAtHand = (room: string) => contextPictures().some((picture) => isIn(picture, room));
  const isOfChips = says(/[号余]/) || said.some(({ meant }) => meant.rooms.some(isAtHand));
  // A render is of the picture from which the selected one was made; all else is done to what was made, once.
  const isOfMade = isPlanned(task) && task !== 'render' && task !== last?.plan.kind && !isOfChips;
  const isUntouched = selectionMoment() === at;
  const isNew = isUntouched || !contextPictures().length;
  const isOfSelected =
    says(/选/) ||
    !contextPictures().length ||
    (!isOfChips && !isUntouched && isAnotherSelected()) ||
    (isOfMade && said.some(({ count }) => count === 1));
  if (isSelectionLeftOut() && isOfSelected && !says(/果/)) takeSelected();
  else if (says(/果/) || (isOfMade && isNew && !says(/选/))) takePictures(ids);
}

function isPlanned(task: Task): task is Task & PlanKind {
  return task !== 'mark' && task !== 'run';
}

async function planFor({ request, pictures, each }: OrderFor<PlannedPicture>): Promise<Plan | Unclear> {
  const { looks, keep, said } = request;
  switch (request.task) {
    case 'soft':
      return softPlan(pictures, request.next.includes('layout'));
    case 'layout':
      return layoutPlan(pictures);
    case 'upscale':
      return upscalePlan(request.parts.map(({ text }) => text).join('，'), pictures);
    case 'render':
      return renderPlan(request, pictures, each);
    default:
      return Object.keys(looks).length + keep.length || said.some(({ signs }) => /[不号]/.test(signs))
        ? CHANGED
        : workflowPlan();
  }
}
