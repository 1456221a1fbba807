import { isComparableNode } from '../../canvas/editing/selection/selection';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { canvasNodes, nodeById } from '../../canvas/stage/node-list';
import { selection } from '../../canvas/stage/selection';
import { originOf } from '../../generation/results/origin';
import { placeNumber } from '../../shell/texts';
import {
  contextPictures,
  followNewSelection,
  isContextLocked,
  isDoneSince,
  isLeft,
  lastChoice,
  nodeInfo,
  settlePictures,
  takePictures,
  wayTo,
} from '../context/image-context';
import type { Clause, Task } from '../intents/clause';
import { unheeded } from '../intents/heeded';
import {
  isIn,
  isInAny,
  isUnclear,
  MOST_PICTURES,
  type OrderFor,
  orderFor,
  pickNamed,
  tellRooms,
  type Unclear,
} from '../intents/order-for';
import { names, type Request, readSentence, saysWhich } from '../intents/read-request';
import { madeBy } from './last-made';
import { layoutPlan } from './layout-plan';
import { photographsAmong } from './photographs';
import type { Detail, Plan, PlanKind, PlannedPicture, PlanWork, SaidOf } from './plan';
import { renderPlan, wantsUsual } from './render-plan';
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

const NONE_LEFT: Unclear = { error: '图片不明确', text: '要处理的图片已经不在了。要处理照片，请重新选中后再发送。' };

/**
 * What the user orders by a request, after these plans. Nothing is changed by it, and nothing bought. What a card was said of
 * (`then`) keeps its numbers: where a picture has gone since, no other takes its place.
 */
export async function detectPlan(
  request: Request,
  works: readonly PlanWork[],
  then?: SaidOf,
): Promise<Detected | Unclear> {
  const { task } = request;
  if (!then && (!contextPictures().length || request.said.some(({ signs }) => /选/.test(signs)))) {
    followNewSelection();
    settlePictures();
  }
  const ofCanvas = !then && isPlanned(task) ? takeAll(request, works) : 0;
  const saidOf = saidNow(then);
  if (task === 'render' && !isContextLocked()) saidOf.pictures = withUnattached(request, works, saidOf, then);
  const most = Math.max(ofCanvas, saidOf.pictures.length - contextPictures().length);
  if (most > MOST_PICTURES) {
    const text = `画布上有 ${most} 张图片，一次最多 ${MOST_PICTURES} 张。请先在画布选中需要的图片。`;
    return { error: '图片数量不明确', text };
  }
  const atHand = atHandFor(request, works, saidOf);
  if (!atHand.length && saidOf.pictures.length) return NONE_LEFT;
  const planned = works.flatMap(({ plan }) => (plan.kind === task ? plan.pictures : []));
  const plannedIds = planned.flatMap(({ id }) => wayTo(id));
  const selected = saidOf.selected.flatMap((id) => nodeById(id) ?? []);
  const selectedIds = selected.flatMap((node) => (isComparableNode(node) && isLeft(node.vdId) ? node.vdId : []));
  const asked = orderFor(request, atHand, selectedIds, plannedIds, contextPictures());
  if (isUnclear(asked)) return asked;
  const named = { ...asked, pictures: asked.pictures.filter(({ id }) => isLeft(id)) };
  const ids = new Set(named.pictures.flatMap(({ id }) => workedOn(id, request, works, saidOf)));
  const pictures = [...ids].flatMap((id) => (isLeft(id) ? (nodeInfo(nodeById(id)) ?? []) : []));
  if (asked.pictures.length && !pictures.length) return NONE_LEFT;
  const order = { ...named, request: withoutOwn(request, named.pictures, atHand), pictures };
  const { unheard, wishes } = order.request;
  if (!then) saidOf.before = planBefore(order, works);
  const drawn = await planFor(order, selected, works, saidOf.before);
  if (isUnclear(drawn)) return drawn;
  const beyond = unheard.map((words): Detail => [words, '不会传给引擎']);
  const lacking = beyond.length ? `${unheard.map((words) => `「${words}」`).join('')}不会传给引擎` : '';
  const remark = wishes.find(({ isSure }) => !isSure)?.text;
  const maybe = remark ? `「${remark}」会作为补充要求交给引擎` : '';
  const room = saidOf.before?.isBegun ? '' : roomElsewhere(request, atHand);
  const other = room && `画布上另有「${room}」的图片，计划里的是「${pictures[0]?.label}」`;
  const plan: Plan = {
    ...drawn,
    saidOf,
    names: pictures.map(nameOf).join('、'),
    isAdded: request.isAdded,
    details: () => [...drawn.details(), ...beyond],
    notes: () => [...(other ? [`${other}。`] : []), ...drawn.notes()],
    again: () => detectPlan(request, works, saidOf),
  };
  const next = request.next.filter(isPlanned).filter((each) => plan.kind !== 'soft' || each !== 'layout');
  const unknown = order.unknownRoom && `不清楚哪几张是「${order.unknownRoom}」`;
  const taken = selectedIds.length ? '选中的图片里有做好的效果图，只取了照片' : '没有选中图片，取了画布上的';
  // Who names the rooms has said which are meant.
  const isUntold = ofCanvas > 0 && !named.pictures.every((each) => isInAny(each, roomsMeant(request)));
  const untold = isUntold ? `${taken} ${ofCanvas} 张` : unknown;
  const passedOver = unheeded(named, atHand);
  const unsure = passedOver && `「${passedOver}」和计划里的 ${order.pictures.length} 张图片可能对不上`;
  const maybeLater = request.isAsked ? '不确定是不是现在就要' : '';
  return { plan, doubt: unsure || lacking || maybe || untold || other || drawn.doubt || maybeLater, unsure, next };
}

/** The room that is named where the only picture tells none, and another one on the canvas is called so; empty otherwise. */
function roomElsewhere({ parts }: Request, atHand: readonly PlannedPicture[]): string {
  const rooms = atHand.length === 1 ? parts.flatMap(({ meant }) => meant.rooms) : [];
  const all = rooms.length ? canvasNodes().flatMap((node) => nodeInfo(node) ?? []) : [];
  return rooms.find((room) => !atHand.some((each) => isIn(each, room)) && all.some((each) => isIn(each, room))) ?? '';
}

/** What is said now is of this; with `then`, of what it was said of then, and what was added since. */
function saidNow(then?: SaidOf): SaidOf {
  const now = { pictures: contextPictures(), selected: selection().map(({ vdId }) => vdId), by: lastChoice() };
  return then ? { ...then, pictures: [...then.pictures, ...addedSince(then, now)] } : now;
}

/** The pictures that the user has added to those that a plan was said of, unless others have been chosen. */
function addedSince(then: SaidOf, { pictures, by }: SaidOf): PlannedPicture[] {
  // What is attached since because the same was selected once more has not been added.
  const isNew = ({ id, isAdded }: PlannedPicture & { isAdded?: boolean }) =>
    isAdded && !then.pictures.some((each) => each.id === id);
  return then.by === by ? pictures.filter(isNew) : [];
}

/**
 * The pictures that a request can mean. Until the user chooses others by hand, `换成夜景` is of those that were rendered last, `放大`
 * of what was made of them, and `全部放大` or a book of all that was made. `刚才那张` always is.
 */
function atHandFor(request: Request, works: readonly PlanWork[], saidOf: SaidOf): readonly PlannedPicture[] {
  const { task, said } = request;
  const { pictures, by } = saidOf;
  const says = (signs: RegExp) => said.some((part) => signs.test(part.signs));
  if (says(/号|余(?![全的]*留)/)) return pictures;
  const ofSources = isOfPhotographs(request);
  const isMadeOf = (one: string, other: string) => one !== other && wayTo(one).includes(other);
  const isOther = (id: string) => pictures.some((each) => (ofSources ? isMadeOf(id, each.id) : isMadeOf(each.id, id)));
  const isOfRoom = said.some(({ meant }) => meant.rooms.some((room) => pictures.some((each) => isIn(each, room))));
  // Who names a room with a picture and what was made of it at hand means one of them.
  if (isOfRoom) return pictures.filter(({ id }) => !isOther(id));
  const renders = works.filter((work) => {
    const isMeant = work.plan.saidOf?.by === by || says(/果/);
    return work.plan.kind === 'render' && isMeant && (task === 'render' || madeBy(work).length > 0);
  });
  const last = renders.at(-1);
  if (!last?.plan.saidOf || !isPlanned(task)) return pictures;
  const added = addedSince(last.plan.saidOf, saidOf);
  const isLast = task !== 'layout' && isOfLast(request, last);
  if (ofSources) return isLast ? [...last.plan.pictures, ...added] : pictures;
  const made = newestOf(isLast ? [last] : renders);
  return [...made.flatMap((id) => nodeInfo(nodeById(id)) ?? []), ...added];
}

/** What these plans have made, without that of which a later one has made another version. */
function newestOf(works: readonly PlanWork[]): string[] {
  const made = works.map(madeBy);
  return made.flatMap((ids, place) => {
    const since = made.slice(place + 1).flatMap((later) => later.map((id) => wayTo(id)[1]));
    return ids.filter((id) => !wayTo(id).some((each) => since.includes(each)));
  });
}

/**
 * What is worked on for a picture: until the user chooses others by hand, the last that was made of it. Who speaks of its `效果图`
 * means that in any case.
 */
function workedOn(id: string, request: Request, works: readonly PlanWork[], saidOf: SaidOf): string[] {
  if (isOfPhotographs(request)) return [id];
  const kinds = ['render', 'upscale'].filter((kind) => kind !== request.task);
  const isRendering = wayTo(id).length === 1 && request.said.some(({ text }) => /效果图|渲染图/.test(text));
  const done = works.filter((work) => {
    const isMeant = work.plan.saidOf?.by === saidOf.by || isRendering;
    return isMeant && kinds.includes(work.plan.kind) && madeBy(work).length > 0;
  });
  const ofIt = done.filter(({ plan }) => plan.pictures.some((each) => each.id === id));
  const newest = ofIt.length ? newestOf(done).filter((each) => each !== id && wayTo(each).includes(id)) : [];
  // It does not stand for a rendering that has gone, but for its own enlargement.
  return newest.length || ofIt.some(({ plan }) => plan.kind === 'render') ? newest : [id];
}

/** `01 客厅`, `03 厨房的结果`: with the number of its chip, or that of what it was made from. */
function nameOf({ id, label, room }: PlannedPicture): string {
  const pictures = contextPictures();
  const way = wayTo(id);
  const chip = way.find((each) => pictures.some((picture) => picture.id === each));
  const place = pictures.findIndex((each) => each.id === chip);
  const name = `${room || pictures[place]?.label || label}${way.length > 1 ? '的结果' : ''}`;
  return place < 0 ? name : `${placeNumber(place)} ${name}`;
}

const isOfPhotographs = ({ task, said }: Request) =>
  task === 'render' || said.some(({ text }) => /照片|原图/.test(text));

/** An engine reads the same words for each picture: `主卧亮一点` and `这张亮一点` reach none as long as there are others. */
function withoutOwn(request: Request, pictures: readonly PlannedPicture[], atHand: readonly PlannedPicture[]): Request {
  const rooms = atHand.map(({ room }) => room);
  const isOfSome = ({ text }: { text: string }) => {
    const { clauses } = readSentence(text, rooms);
    const own = clauses.flatMap(({ meant }) => pickNamed(meant, atHand, [text]));
    const isFewer = clauses.some(({ count }) => count > 0 && count < pictures.length);
    return isFewer || (own.length > 0 && !pictures.every(({ id }) => own.some((each) => each.id === id)));
  };
  const others = request.wishes.filter(isOfSome);
  return {
    ...request,
    wishes: request.wishes.filter((wish) => !others.includes(wish)),
    unheard: [...request.unheard, ...others.map(({ text }) => text)],
  };
}

/** `渲染成夜景`, `再来一张` and `就渲这两张` are of the pictures that were rendered last. */
export function isOfLast({ task, isHalf, isAgain, looks, said }: Request, { plan }: PlanWork): boolean {
  const isOne = plan.pictures.length === 1;
  // After one picture, `都换成夜景` is of more.
  const isOther = (part: Clause) =>
    (saysWhich(part) && !/果/.test(part.signs)) ||
    (isOne && (/全/.test(part.signs) || part.these.includes(0))) ||
    (part.count > 0 && part.count !== plan.pictures.length);
  const saysMore =
    task !== 'render' || isHalf || isAgain || Object.keys(looks).length > 0 || said.some(({ count }) => count > 0);
  return plan.kind === 'render' && saysMore && !said.some(isOther);
}

/** Whether an order is of all pictures, or of all others, and not of those of some room: `全部渲染，客厅要温馨一点`. */
function isOfAll({ parts }: Request): boolean {
  return parts.some((part) => saysWhich(part) && !names(part.meant));
}

/** The rooms of which an order is. `墙换成主卧的颜色` and `这是主卧` only speak of one. */
function roomsMeant(request: Request): string[] {
  const isOfIt = ({ signs, text }: Clause) =>
    !/[换成好]房|生.*房/.test(signs) &&
    (/照/.test(signs) || !/的(?:风格|感觉)|[和跟与][^，]*(?:统一|一致)(?:一下)?$/.test(text));
  return isOfAll(request) ? [] : request.parts.filter(isOfIt).flatMap(({ meant }) => meant.rooms);
}

/**
 * The pictures at hand, with those of the canvas that are named beside them: of a room that none of them shows, unless others have
 * been selected since anything was made. After an order for the only one, `另外两张` are the others of its room, where that has just
 * as many.
 */
function withUnattached(request: Request, works: readonly PlanWork[], { pictures: atHand }: SaidOf, then?: SaidOf) {
  const { orders, parts, said } = request;
  const [picture, second] = atHand;
  const all = photographsAmong(canvasNodes().filter(isComparableNode)).flatMap((node) => nodeInfo(node) ?? []);
  const order = orders.find(({ signs, count }) => /余/.test(signs) && count > 0);
  const isAttached = ({ id }: PlannedPicture) => contextPictures().some((each) => each.id === id);
  const last = works.at(-1)?.plan.pictures.map(({ id }) => id) ?? [];
  const isOne = picture?.room && !second && wayTo(picture.id).some((id) => last.includes(id));
  const isOfRoom = ({ id, room }: PlannedPicture) => room === picture?.room && !wayTo(picture.id).includes(id);
  const others = then && !atHand.some(isAttached) ? atHand : isOne ? all.filter(isOfRoom) : [];
  if (order && others.length === order.count) {
    // As if they had been named.
    order.signs = order.signs.replace('余', '号');
    return others;
  }
  const isOpen = (isDoneSince() || !lastChoice().length) && tellRooms(atHand);
  if (!isOpen || parts.some(({ meant }) => meant.numbers.length)) return atHand;
  // After an order for 客厅, `厨房门换成玻璃的，重新渲染` is of that.
  const isKnown = (room: string) =>
    !said.some(({ signs }) => /再/.test(signs)) ||
    orders.some(({ meant }) => meant.rooms.includes(room)) ||
    works.some(({ plan }) => plan.pictures.some((each) => isIn(each, room)));
  const rooms = roomsMeant(request).filter((room) => !atHand.some((each) => isIn(each, room)) && isKnown(room));
  return [...atHand, ...all.filter((each) => isInAny(each, rooms) && isLeft(each.id))];
}

/**
 * Who wants `全部` while none is selected means those of the canvas, and renders no render. So does who has selected everything, and
 * who names a room while nothing is attached. Answers how many these are; 0 where others are meant.
 */
function takeAll(request: Request, works: readonly PlanWork[]): number {
  const { task, said } = request;
  const atHand = contextPictures();
  // Whoever has let go of the only one does not mean that, but can mean what was made of it.
  const isNone = task === 'render' || !works.some((work) => madeBy(work).length);
  const most = isNone && !selection().length && !isContextLocked() ? 1 : 0;
  const isFree = task === 'render' && !isContextLocked();
  const unchosen = isFree ? chosenWithAll(said) : [];
  const last = works.findLast(({ plan }) => plan.kind === 'render');
  // `都换成夜景` is of those that were ordered last.
  if (isFree && !unchosen.length && last?.plan.saidOf?.by === lastChoice() && isOfLast(request, last)) return 0;
  const pictures = unchosen.length ? unchosen : canvasNodes().filter(isComparableNode);
  const all = task === 'render' ? photographsAmong(pictures) : pictures;
  const ofRooms = isFree ? all.filter((node) => isInAny(nodeInfo(node), roomsMeant(request))) : [];
  // What was taken from the canvas for a room is not all that there is.
  const isTaken =
    isFree && isOfAll(request) && atHand.some(({ id, isAdded }) => !isAdded && !lastChoice().includes(id));
  const isMore = isTaken && all.filter(({ vdId }) => isLeft(vdId)).length > atHand.length;
  const isAll = said.some(({ signs }) => /全/.test(signs)) && (atHand.length <= most || isMore);
  if (!isAll && !unchosen.length && (atHand.length || !ofRooms.length)) return 0;
  const meant = ofRooms.length ? ofRooms : all;
  if (meant.length <= MOST_PICTURES) takePictures(meant);
  return meant.length;
}

/**
 * Photographs with all that was made of them, where these are at hand: whoever has selected everything has chosen nothing, unless
 * they count it, or name its numbers. A single one with its results can be meant as it is.
 */
function chosenWithAll(said: readonly Clause[]): CanvasNode[] {
  const atHand = contextPictures().map(({ id }) => id);
  const chosen = (atHand.length < MOST_PICTURES ? atHand : lastChoice()).flatMap((id) => nodeById(id) ?? []);
  const isCounted = said.some(({ signs, count }) => signs.includes('号') || count === chosen.length);
  const isSingle = photographsAmong(chosen).length === 1;
  const isTold = said.some(({ signs, these, count }) => /选/.test(signs) || these.length > 0 || count > 0);
  if (isCounted || (isSingle && (isTold || !said.some(({ signs }) => /全/.test(signs))))) return [];
  // What a photograph was made of can be merged into a card.
  const isOfChosen = (node: CanvasNode) => {
    const { photograph } = originOf(node);
    return chosen.includes(photograph) || !nodeById(photograph.vdId);
  };
  const all = canvasNodes().filter((node) => isComparableNode(node) && isOfChosen(node));
  const isWhole = all.length === chosen.length && chosen.every(isOfChosen);
  return isWhole && chosen.some((node) => originOf(node).made) ? chosen : [];
}

function isPlanned(task: Task): task is Task & PlanKind {
  return task !== 'mark' && task !== 'run';
}

/** The last plan of the same pictures. `刚才那张` is none that was never made, and nobody has agreed to what is in doubt. */
function planBefore({ request, pictures }: OrderFor<PlannedPicture>, works: readonly PlanWork[]): PlanWork | undefined {
  const isOfMade = request.said.some(({ signs }) => /果/.test(signs));
  if (wantsUsual(request)) return undefined;
  return works.findLast(({ plan, isBegun }) => {
    const isSaid = plan.kind === 'render' && (isBegun || !(isOfMade || plan.doubt));
    return isSaid && pictures.every(({ id }) => plan.pictures.some((each) => each.id === id));
  });
}

async function planFor(
  { request, pictures, each }: OrderFor<PlannedPicture>,
  selected: readonly CanvasNode[],
  works: readonly PlanWork[],
  before?: PlanWork,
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
      return renderPlan(request, pictures, {
        each,
        before,
        latest: works.findLast(({ plan }) => plan.kind === 'render'),
      });
    default:
      return Object.keys(looks).length + keep.length || said.some(({ signs }) => /[不号]/.test(signs))
        ? CHANGED
        : workflowPlan(selected);
  }
}
