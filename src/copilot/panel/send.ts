import { nodeById } from '../../canvas/stage/node-list';
import { workOnCanvas } from '../../canvas/stage/node-work/node-work';
import { failureText } from '../../contract/plain';
import { loadVisionConfig } from '../../providers/vision';
import { reply } from '../chat/chat-reply';
import { contextPictures, isLeft, settlePictures } from '../context/image-context';
import { appendMessage, isShown, record, type Session, showEntry, showProgress } from '../conversation/sessions';
import { madeElsewhere } from '../intents/elsewhere';
import { isInAny, isUnclear } from '../intents/order-for';
import {
  isAgreed,
  isChoice,
  isOtherMeant,
  isTaskAlone,
  type Request,
  spokenOf,
  wantsUndo,
} from '../intents/read-request';
import { detectPlan, isOfLast } from '../plans/detect-plan';
import type { Detail, Plan, PlanKind, PlanWork } from '../plans/plan';
import {
  carryOutPlan,
  dropPlan,
  dropPlans,
  isAsShown,
  isChangedByHand,
  isSameWork,
  replacePlan,
  showPlan,
  stopPlan,
} from '../plans/plan-work';
import { workflowPlan } from '../plans/workflow-plan';
import { copilotMode } from './modes';
import {
  isChosenSince,
  isOfRest,
  isPartMeant,
  keptPlansOf,
  plansOf,
  read,
  saidSincePlan,
  setOffBy,
  waitingPlan,
} from './set-off';

const TASKS: Record<PlanKind, string> = {
  render: '多机位渲染',
  soft: '软装提取',
  upscale: '高清放大',
  layout: '方案排版',
  workflow: '运行已选节点群组',
};

const HOW_TO_RUN = '要执行上面的计划，请按卡片上的按钮，或说「继续运行」。';

const CHANGED = '图片或设置在这之后有变化';
const TWICE = '其中可能有刚才已经下单的图片';
const MORE = '刚才只说到其中几张，这里是全部';

type Answer = (words: string) => void;

/** Says something to the assistant, and has done what is ordered by it, as far as the mode allows. */
export async function send(session: Session, said: string): Promise<void> {
  const typed = said.trim();
  if (!typed || session.isBusy) return;
  const { conversation } = session;
  settlePictures();
  appendMessage(session, 'user', typed);
  const answer: Answer = (words) => appendMessage(session, 'assistant', words, conversation);
  if (wantsUndo(typed)) {
    answer('我不会替你撤销。点一下画布，再按 Ctrl+Z 撤销上一步；Ctrl+Y 可以恢复。');
    return;
  }
  const { unanswered } = session;
  const text = withUnanswered(session, typed);
  const reading = read(text);
  const { assent, isStop, request, isBeyond, isUnclear: isHalfHeard } = reading;
  // What was wished before it was ordered is no remark.
  for (const each of request?.wishes ?? []) each.isSure ||= unanswered.includes(each.text);
  const wish = wishIn(text);
  const isUnderstood = !!assent || isStop || request?.unheard.length === 0;
  const elsewhere = isUnderstood ? '' : madeElsewhere(typed);
  if (elsewhere) {
    answer(elsewhere);
    return;
  }
  const waiting = waitingPlan(session);
  const next = setOffBy(reading, session);
  /** `算了，只要第一张` takes back what waits, also where no other card comes of it. */
  const takeBack = () => {
    const isTried = waiting?.isBegun || waiting?.hasFailed || session.isBusy;
    const isLeft = !isTried && waiting === waitingPlan(session);
    // `不是很急` and `不对称` are none.
    if (!waiting || !isLeft || !/^(?:算了(?!一下)|不是(?!很|吧)|不对(?!称)|错(?!落))/.test(typed)) return;
    dropPlan(session, waiting);
    session.unanswered ||= waiting.request;
  };
  const isOfOthers = reading.clauses.every(({ signs }) => /^好?$|余/.test(signs));
  if (isStop && isOfOthers && waiting && !waiting.isBegun && isOfRest(reading.clauses, waiting)) {
    answer(`好的，只做计划里的 ${waiting.plan.pictures.length} 张。${HOW_TO_RUN}`);
    session.last = 'plan';
  } else if (isStop) {
    // Who only wants a moment goes on with it.
    if (!/等|慢/.test(text)) dropPlans(session);
    answer(refusalNoted());
    session.last = 'held';
  } else if (next === 'talk') {
    await talk(session);
  } else if (next === 'hint') {
    answer(waiting ? HOW_TO_RUN : '好的。需要时请告诉我要做什么。');
    session.last = 'held';
  } else if (next) {
    await setOff(session, next, answer, !assent || assent === 'begins');
  } else if (request) {
    await plan(session, text, request, answer);
  } else if (assent) {
    goOnWithSelected(session, text, answer);
  } else if ((wish || isBeyond) && !/answer|trouble/.test(session.last) && contextPictures().length) {
    if (wish && waiting && saysMore(wish, waiting)) {
      await plan(session, text, wish, answer);
    } else if (/风格|时段|天气/.test(text)) {
      answer('要换成什么？可以说「换成新中式」「换成夜景」或「换成雨天」。');
    } else {
      session.unanswered = wish ? text : '';
      answer(
        wish
          ? `要按这条要求重新出图，可以说「渲染，${text}」。`
          : `「${text}」：引擎收不到这条要求。可以换风格、时段或天气重新渲染。`,
      );
    }
  } else if (isHalfHeard) {
    answer('这句话我没有全看懂，所以什么也没做。可以说「渲染第 1 张」「放大到 4K」「提取软装」或「做成方案册」。');
  } else {
    takeBack();
    await talk(session);
  }
  takeBack();
}

/**
 * Does by words what the button of a card does, with the card as it stands. Where one of its pictures has gone, or its order is said
 * once more (`isOrder`) and would lead to something else now, that is shown, and nothing bought.
 */
async function setOff(session: Session, work: PlanWork, answer: Answer, isOrder = false): Promise<void> {
  if (copilotMode() === 'chat') {
    answer('当前是“只聊不改”模式，没有运行。要运行，请按卡片上的「确认运行」。');
    return;
  }
  const isWhole = work.plan.pictures.every(({ id }) => isLeft(id) || (work.isBegun && !nodeById(id)));
  // What has been begun only goes on: it leaves out what was deleted, and cannot know of what was taken out.
  if (isChangedByHand(work) || (work.isBegun && !isWhole)) {
    answer('图片或画布上的节点在这之后改过，没有运行。要照它们现在的样子运行，请按卡片上的按钮。');
    return;
  }
  const now = isWhole && !isOrder ? work : ((await work.plan.again?.()) ?? work);
  if (isUnclear(now)) {
    dropPlan(session, work);
    answer(`${CHANGED}，没有运行。${now.text}`);
  } else if (isAsShown(now.plan, work)) {
    void carryOutPlan(session, work);
  } else {
    replacePlan(session, work);
    // Of what has failed altogether, nothing is bought twice.
    offer(session, { plan: now.plan, doubt: work.isBegun && !work.made.ids.length ? '' : CHANGED }, work.request);
  }
}

/** What a sentence that orders nothing wants to have otherwise, or kept, for the engine to read: `沙发换成墨绿色`, `保留地板`. */
function wishIn(text: string): Request | null {
  const { request, isBeyond, clauses } = read(text);
  const isKept = clauses.every(({ mood }) => mood === 'plain') && clauses.some(({ signs }) => signs.includes('留'));
  const wish = !request && (isBeyond || isKept) ? read(`渲染，${text}`).request : null;
  return wish && wish.wishes.length + wish.keep.length && !wish.unheard.length ? { ...wish, isHalf: true } : null;
}

/**
 * Who was asked for what an order lacks only has to say that: `出图`, then `全部`, or `第二张`, then `放大`. What was only wished goes
 * along with the next rendering.
 */
function withUnanswered(session: Session, text: string): string {
  const { unanswered } = session;
  const reading = read(text);
  if (!unanswered || (reading.assent && !reading.request)) return text;
  session.unanswered = '';
  const joined = `${unanswered}，${text}`;
  if (wishIn(unanswered)) return reading.request?.task === 'render' || wishIn(text) ? joined : text;
  // `不对，换个风格`, then `新中式`
  const last = plansOf(session).at(-1);
  const isTakenBack = last?.phase === 'done' && !last.isBegun && `${unanswered}，`.startsWith(`${last.request}，`);
  const isOfIt = reading.request?.task === 'render' && !!last && isOfLast(reading.request, last);
  if ((isTakenBack && isOfIt && !isChosenSince(last)) || isChoice(reading)) return `${unanswered}，不对，${text}`;
  return isTaskAlone(reading) && !waitingPlan(session) && read(unanswered).request?.isHalf ? joined : text;
}

/** Offers what is ordered, or says why that is not possible. */
async function plan(session: Session, text: string, request: Request, answer: Answer): Promise<void> {
  const waiting = waitingPlan(session);
  if (waiting && request.said.every(({ signs }) => signs === '不这')) {
    dropPlan(session, waiting);
    session.unanswered = waiting.request;
    answer('那是哪一张？请说明是第几张，或在画布选中需要的图片后再发送。');
    return;
  }
  // `这张先不要了`
  const isOfCard = waiting && !waiting.isBegun && !isChosenSince(waiting);
  if (isOfCard && request.said.every(({ signs }) => /^(?:这图?不了?|不这图?了)$/.test(signs))) {
    dropPlan(session, waiting);
    answer(refusalNoted());
    return;
  }
  const corrected = waiting && saysMore(request, waiting) ? waiting : null;
  const wanted = corrected ? `${corrected.request}，不对，${text}` : text;
  const whole = corrected ? (read(wanted).request ?? request) : request;
  // What is to be otherwise is what was planned, and not what was made before.
  const isAgain = corrected ? !!read(corrected.request).request?.isAgain : request.isAgain;
  const isAsked = whole.isAsked || (request.isAsked && !request.isHalf);
  const works = keptPlansOf(session);
  const detected = await detectPlan({ ...whole, isAgain, isAsked }, works, corrected?.plan.saidOf);
  if (isUnclear(detected)) {
    session.unanswered = wanted;
    // The picture that it was for is the wrong one.
    if (waiting && isOtherMeant(request)) dropPlan(session, waiting);
    answer(detected.text);
    return;
  }
  const isMore = !corrected && isUntold(session, whole, detected.plan);
  // Who says once more what the card shows agrees to it: `对，就渲这两张`. What only says more of it, such as `不是这张`, does not.
  const isSame = !!waiting && !waiting.isBegun && !isMore && isAsShown(detected.plan, waiting);
  if (isSame && (isAgreed(read(text)) ? !detected.unsure : !corrected && !detected.doubt)) {
    await setOff(session, waiting, answer);
    return;
  }
  if (corrected) replacePlan(session, corrected);
  const later = detected.next.map((task) => `「${TASKS[task]}」`).join('、');
  if (later) answer(`这个计划只包含${TASKS[detected.plan.kind]}，完成后再告诉我${later}。`);
  // `先放大` does not say once more how large.
  const isBare = whole.task === 'upscale' && isTaskAlone(read(text));
  const isTwice = !whole.isAgain && works.some((work) => isRepeated(detected.plan, work, isBare));
  const doubt = isTwice ? TWICE : isMore ? MORE : '';
  const notes = () => [`${doubt}。`, ...detected.plan.notes()];
  // `全部` or `厨房` is all that there is to say then.
  if (doubt) session.unanswered = wanted;
  offer(session, doubt ? { plan: { ...detected.plan, notes }, doubt: detected.doubt || doubt } : detected, wanted);
}

/** Where nothing has been planned yet, what is selected can be a workflow that was left in the middle. */
function goOnWithSelected(session: Session, text: string, answer: Answer): void {
  const selected = plansOf(session).length || !/继续|接着/.test(text) ? null : workflowPlan();
  if (!selected) answer('现在没有等待确认的计划。需要时请告诉我要做什么。');
  else if (isUnclear(selected)) answer(`现在没有等待确认的计划。${selected.text}`);
  else offer(session, { plan: selected, doubt: '请先看一下要运行什么' }, '');
}

/** Ends what is under way for whoever says so; answers whether they did. */
export function stopByWords(session: Session, text: string): boolean {
  const work = plansOf(session).findLast(({ phase }) => phase === 'running');
  const { isStop, clauses } = read(text);
  // `停，要法式的`, but not `等一下，侘寂是什么？`
  const isEnded = isStop || (clauses[0]?.signs === '停' && clauses.every(({ mood }) => mood !== 'question'));
  if (!work || !isEnded) return false;
  appendMessage(session, 'user', text.trim());
  stopPlan(session, work);
  return true;
}

/** Whether a request only says how a plan is to be otherwise that nothing has been done of. */
function saysMore(request: Request, work: PlanWork): boolean {
  const { isHalf, isAdded, orders, looks, wishes, task, said } = request;
  const { plan, nodeIds, isBegun } = work;
  // `刚才那张` is what was made before.
  const isOfMade = !!plan.saidOf?.before?.isBegun && said.some(({ signs }) => /果/.test(signs));
  // `客厅换成夜景` is none of the kitchen's, unless it begins with `不对`.
  const rooms = said.flatMap((part) => (Object.keys(part.looks).length ? part.meant.rooms : []));
  const isTurned = said.some(({ signs }) => /[不误]/.test(signs));
  const isOfOther = !isTurned && rooms.length > 0 && !plan.pictures.some((each) => isInAny(each, rooms));
  if (nodeIds || isBegun || isAdded || isOfMade || isOfOther || isChosenSince(work)) return false;
  const isOfSize = !wishes.length && Object.keys(looks).every((look) => look === 'size');
  const isMore =
    isHalf ||
    (task === 'run' && said.length > 1) ||
    (task === 'render' && (orders.every(({ signs }) => !/渲/.test(signs)) || isOfLast(request, work)));
  return isMore && (plan.kind === 'render' || (plan.kind === 'upscale' && isOfSize));
}

/** Whether a request is of all pictures at hand only as it names none, though the user has spoken of some of them last. */
function isUntold(session: Session, { said }: Request, { kind, pictures }: Plan): boolean {
  // A book is of all, unless told otherwise.
  const isOfAll = kind !== 'layout' && pictures.length > 1 && pictures.length === contextPictures().length;
  const last = plansOf(session).at(-1);
  const isOfSome = !!last && last.plan.pictures.length < pictures.length && !isChosenSince(last);
  // `都渲染` after a remark on one of them is of all.
  const since = said.some(({ signs }) => /全/.test(signs)) ? [] : saidSincePlan(session);
  return isOfAll && !spokenOf(said) && isPartMeant([...(isOfSome ? [last.request] : []), ...since]);
}

/** Whether a plan would buy once more what an earlier one has. Who has stopped that, and says `渲吧`, may only want the rest. */
function isRepeated(plan: Plan, { plan: earlier, agreed, isBegun, hasFailed }: PlanWork, isBare: boolean): boolean {
  const manner = (all: readonly Detail[]) => JSON.stringify(all.filter(([, value]) => !/^\d+ [张组]/.test(value)));
  const isBought = isBegun && !hasFailed && isSameWork(plan, earlier) && plan.toBuy() > 0;
  return isBought && (isBare || manner(plan.details()) === manner(agreed ?? []));
}

function offer(session: Session, { plan, doubt }: { plan: Plan; doubt: string }, request: string): void {
  const mode = copilotMode();
  if (mode === 'chat') {
    const text = `当前是“只聊不改”模式。我已识别到${TASKS[plan.kind]}任务，但没有修改画布。`;
    record(session.conversation, 'assistant', text);
    showEntry(session, { kind: 'offer', text, plan, request, isTaken: false });
    return;
  }
  const better = mode !== 'auto' || plan.missing() ? null : plan.better?.();
  // Pictures of another size than was ordered would be paid for, too.
  const why = better ? `当前模型不一定能按要求出图，可在卡片上选择「${better.label}」` : doubt;
  const isHeld = mode === 'auto' && !!why;
  // The card comes last: whoever agrees now agrees to it.
  if (isHeld) appendMessage(session, 'assistant', `没有自动运行：${why}。要照卡片上的运行，请按「确认运行」。`);
  else if (doubt === CHANGED) appendMessage(session, 'assistant', `${CHANGED}，这是现在的计划，还没有运行。`);
  const work = showPlan(session, plan, request);
  if (mode === 'auto' && !isHeld) void carryOutPlan(session, work);
}

/** The answer comes into the conversation in which it was asked for. */
async function talk(session: Session): Promise<void> {
  const { conversation } = session;
  const progress = showProgress(session, '正在理解当前上下文…');
  let last: Session['last'] = loadVisionConfig() ? 'answer' : 'words';
  await reply(session, progress.say).catch((failure) => {
    last = 'trouble';
    appendMessage(session, 'assistant', `对话模型调用失败：${failureText(failure)}`, conversation);
  });
  progress.end();
  if (isShown(session, conversation)) session.last = last;
}

function refusalNoted(): string {
  const running = workOnCanvas().length;
  return running
    ? `好的，我没有开始新的任务。画布上还有 ${running} 个节点在运行，可在它们的面板上取消。`
    : '好的，我没有开始任何任务，画布也没有改动。';
}
