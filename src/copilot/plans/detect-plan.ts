import { isComparableNode } from '../../canvas/editing/selection/selection';
import { selectionMoment } from '../../canvas/editing/selection/untouched';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { canvasNodes, nodeById } from '../../canvas/stage/node-list';
import { selection } from '../../canvas/stage/selection';
import { originOf } from '../../generation/results/origin';
import {
  contextPictures,
  isAnotherSelected,
  isSelectionLeftOut,
  nodeInfo,
  refreshPictures,
  releaseContext,
  selectedIds,
  takePictures,
  takeSelected,
} from '../context/image-context';
import type { Clause, Task } from '../intents/clause';
import { unheeded } from '../intents/heeded';
import { isIn, isUnclear, MOST_PICTURES, type OrderFor, orderFor, pickNamed, type Unclear } from '../intents/order-for';
import { type Request, readSentence, saysWhich } from '../intents/read-request';
import { workflowNodeDescriptor } from '../workflows/workflow-steps';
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
  /** The same where something that the user has said of which pictures, or how many, is not found in it. */
  unsure: string;
  /** What else is ordered. */
  next: readonly PlanKind[];
}

const CHANGED: Unclear = {
  error: '要求有变化',
  text: '已有的计划和节点不会按新的要求改，所以没有运行。请去掉这些要求再说一次，或重新说明要做什么。',
};

const NONE_LEFT: Unclear = { error: '图片不明确', text: '要处理的图片已经不在了。请重新选中图片后再发送。' };

/** In the place of a picture that has been deleted. */
const GONE = { label: '', room: '', resultIndex: 0, src: '' };

/**
 * What the user orders by a request, after these plans. Nothing is changed by it, and nothing bought. `shown` is its own plan,
 * where that is asked for once more: the pictures are those of the conversation then, unless another one has been selected, and
 * keep the numbers that they had (`numbered`).
 */
export async function detectPlan(
  request: Request,
  works: readonly PlanWork[],
  shown?: PlanWork,
  numbered: readonly string[] = [],
): Promise<Detected | Unclear> {
  const last = works.at(-1);
  const isOther = !shown || (shown.made.at !== selectionMoment() && isAnotherSelected());
  // What it goes by may have gone.
  if (shown) releaseContext(shown);
  refreshPictures();
  // A card that nobody has agreed to does not hide what was made before it.
  if (isOther) takeMeant(request, works.findLast(({ made }) => made.ids.length > 0) ?? last);
  // Who has only let go of them, as by a press on the empty canvas, means them still.
  else if (!contextPictures().length && shown.made.at !== selectionMoment()) takePictures(numbered);
  const ofCanvas = isOther && isPlanned(request.task) ? takeAll(request) : 0;
  if (ofCanvas > MOST_PICTURES) return tooMany(ofCanvas);
  const rendered = last && isOfLast(request, last) ? last.plan.pictures.map(({ id }) => id) : [];
  // No others take their place.
  if (rendered.length && !rendered.some(nodeById)) return NONE_LEFT;
  const ofLast = new Set([...rendered, ...addedSince(last)]);
  const same = rendered.length ? contextPictures().filter(({ id }) => ofLast.has(id)) : [];
  const now = same.length ? same : contextPictures();
  const asItWas = (id: string) => now.find((each) => each.id === id) ?? nodeInfo(nodeById(id)) ?? { ...GONE, id };
  const isNow = ({ id }: PlannedPicture) => now.some((picture) => picture.id === id);
  // Who has selected others since counts anew.
  const before = shown?.made.at === selectionMoment() ? numbered : [];
  const atHand = [...before.map(asItWas), ...now.filter(({ id }) => !before.includes(id))];
  const planned = works.filter(
    ({ plan, phase, isBegun }) => plan.kind === request.task && (isBegun || phase !== 'done'),
  );
  const plannedIds = planned.flatMap(({ plan }) => plan.pictures.map(({ id }) => id));
  const selectedThen = shown?.first.selected.filter((id) => atHand.some((picture) => picture.id === id)) ?? [];
  const asked = orderFor(request, atHand, isOther ? selectedIds() : selectedThen, plannedIds);
  if (isUnclear(asked)) return asked;
  const named = { ...asked, pictures: asked.pictures.filter(isNow) };
  if (asked.pictures.length && !named.pictures.length) return NONE_LEFT;
  const meant = named.pictures.map((picture) => renderOf(picture, request, works) ?? picture);
  // The render of a photograph can be at hand, too: nobody orders it twice.
  const pictures = [...new Map(meant.map((picture) => [picture.id, picture])).values()];
  const order = { ...named, request: withoutOwn(request, named.pictures), pictures };
  const { unheard, wishes } = order.request;
  const lastRender = works.findLast(({ plan }) => plan.kind === 'render')?.plan;
  const drawn = await planFor(order, { selected: selectedFor(request.task, shown), rendered: lastRender });
  if (isUnclear(drawn)) return drawn;
  const beyond = unheard.map((words): Detail => [words, '不会传给引擎']);
  const lacking = beyond.length ? `${unheard.map((words) => `「${words}」`).join('')}不会传给引擎` : '';
  const remark = wishes.find(({ isSure }) => !isSure)?.text;
  const maybe = remark ? `「${remark}」会作为补充要求交给引擎` : '';
  const plan: Plan = {
    ...drawn,
    isAdded: request.isAdded,
    details: () => [...drawn.details(), ...beyond],
    async again(work) {
      const ids = atHand.map(({ id }) => id);
      const changed = await detectPlan(request, works, work, ids);
      return isUnclear(changed) ? changed : changed.plan;
    },
  };
  const next = request.next.filter(isPlanned).filter((task) => plan.kind !== 'soft' || task !== 'layout');
  const unknown = order.unknownRoom && `不清楚哪几张是「${order.unknownRoom}」`;
  const untold = ofCanvas ? `没有选中图片，取了画布上的 ${ofCanvas} 张` : unknown;
  const passedOver = unheeded(named, atHand);
  const unsure = passedOver && `「${passedOver}」和计划里的 ${order.pictures.length} 张图片可能对不上`;
  const maybeLater = request.isAsked ? '不确定是不是现在就要' : '';
  return { plan, doubt: unsure || lacking || maybe || untold || maybeLater, unsure, next };
}

/** An engine reads the same words for each picture: `主卧亮一点` reaches none as long as there are others. */
function withoutOwn(request: Request, pictures: readonly PlannedPicture[]): Request {
  const atHand = contextPictures();
  const rooms = atHand.map(({ room }) => room);
  const isOfSome = ({ text }: { text: string }) => {
    const own = readSentence(text, rooms).clauses.flatMap(({ meant }) => pickNamed(meant, atHand, [text]));
    return own.length > 0 && !pictures.every(({ id }) => own.some((each) => each.id === id));
  };
  const others = request.wishes.filter(isOfSome);
  return {
    ...request,
    wishes: request.wishes.filter((wish) => !others.includes(wish)),
    unheard: [...request.unheard, ...others.map(({ text }) => text)],
  };
}

/**
 * `把客厅那张放大` is of the newest picture that has been made of the room, and not of its photograph, unless that is asked for.
 */
function renderOf({ id }: PlannedPicture, { task, said }: Request, works: readonly PlanWork[]): PlannedPicture | null {
  const isOfRoom = said.some(({ meant }) => meant.rooms.length > 0 && !meant.numbers.length);
  const isAsked = said.some(({ text }) => /照片|原图/.test(text));
  const photograph = nodeById(id);
  if (task === 'render' || !isOfRoom || isAsked || !photograph || originOf(photograph).made) return null;
  const made = works.filter(({ plan }) => plan.kind === 'render').flatMap(({ made: { ids } }) => ids);
  const renders = [...contextPictures().map((picture) => picture.id), ...made];
  const isRender = ({ made, way }: ReturnType<typeof originOf>) => !!made && way.includes(photograph);
  return nodeInfo(renders.map(nodeById).findLast((node) => node && isRender(originOf(node))));
}

/** The pictures that have come into the conversation since a plan was shown. */
function addedSince(last: PlanWork | undefined): string[] {
  const known = last && [...last.first.atHand, ...last.made.ids];
  return contextPictures().flatMap(({ id }) => (!known || known.includes(id) ? [] : id));
}

/** The nodes that a book or a run is of: those that are selected, or were when its plan was shown. */
function selectedFor(task: Task, shown?: PlanWork): CanvasNode[] {
  const isMeant = ({ vdId, vdType }: CanvasNode) =>
    task === 'layout' ? /^(?:soft|layout)$/.test(vdType) : workflowNodeDescriptor(vdId)?.executionMode !== 'data';
  const isOther = !shown || selection().some((node) => isMeant(node) && !shown.nodeIds?.includes(node.vdId));
  return isOther ? selection() : shown.first.selected.flatMap((id) => nodeById(id) ?? []);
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
  else if (says(/果/) || (isOfMade && isNew && !says(/选/))) takePictures([...ids, ...addedSince(last)]);
}

function isPlanned(task: Task): task is Task & PlanKind {
  return task !== 'mark' && task !== 'run';
}

async function planFor(
  { request, pictures, each }: OrderFor<PlannedPicture>,
  { selected, rendered }: { selected: readonly CanvasNode[]; rendered: Plan | undefined },
): Promise<Plan | Unclear> {
  const { looks, keep, said } = request;
  switch (request.task) {
    case 'soft':
      return softPlan(pictures, request.next.includes('layout'));
    case 'layout':
      return layoutPlan(pictures, selected);
    case 'upscale':
      return upscalePlan(request.parts.map(({ text }) => text).join('，'), pictures);
    case 'render':
      return renderPlan(request, pictures, { each, before: rendered });
    default:
      return Object.keys(looks).length + keep.length || said.some(({ signs }) => /[不号]/.test(signs))
        ? CHANGED
        : workflowPlan(selected);
  }
}
