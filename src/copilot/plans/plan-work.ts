import { selectNodeById } from '../../canvas/editing/selection/selection';
import { isUntouchedSince, selectionMoment } from '../../canvas/editing/selection/untouched';
import { nodeKind } from '../../canvas/stage/node-kinds';
import { nodeById } from '../../canvas/stage/node-list';
import { bringIntoView, fitToNodes } from '../../canvas/stage/view/fitting';
import { isSameView, shownView } from '../../canvas/stage/view/view';
import type { StageView } from '../../contract/canvas-state';
import { failureText } from '../../contract/plain';
import { guarded } from '../../shell/guarded';
import { followSelectedBeside, nodeInfo, wayTo } from '../context/image-context';
import { appendMessage, record, type Session, showEntry, tellOfConversation } from '../conversation/sessions';
import type { Detail, Plan, PlanEnding, PlanStep, PlanWork } from './plan';
import { picturesToCome } from './run-nodes';

/** Shows a plan in the conversation. Nothing of it is done yet. What it would buy anew is not offered by earlier ones any more. */
export function showPlan(session: Session, plan: Plan, request: string): PlanWork {
  for (const entry of session.thread) {
    const earlier = entry.kind === 'plan' && !plan.isAdded ? entry.work : null;
    if (earlier?.phase === 'ready' && !earlier.isBegun && isSameWork(plan, earlier.plan)) replacePlan(session, earlier);
  }
  const work: PlanWork = {
    plan,
    request,
    first: cardOf(plan),
    phase: 'ready',
    agreed: null,
    nodeIds: null,
    placed: '',
    words: '',
    hasFailed: false,
    made: { ids: [] },
    isBegun: false,
    steps: [],
    stop: new AbortController(),
  };
  const details = shownDetails(work).map(([name, value]) => `${name}：${value}`);
  record(session.conversation, 'assistant', `[执行计划] ${[plan.title, ...details].join(' · ')}`);
  showEntry(session, { kind: 'plan', work });
  return work;
}

/** What stands on its card. */
export function shownDetails({ plan, agreed }: PlanWork): readonly Detail[] {
  const details = agreed ?? plan.details();
  return plan.names ? [['图片', plan.names], ...details] : details;
}

/** All that decides what a plan buys. */
function cardOf({ kind, pictures, details, params, nodeIds }: Plan): string {
  // By which model is one of its details.
  const settings = { ...params, engineId: undefined, model: undefined };
  return JSON.stringify([kind, pictures, details(), settings, nodeIds]);
}

/** What nodes would order now, and how they are set. */
function orderedBy(ids: readonly string[]): string {
  const settings = ids.map((id) => (nodeById(id) as { vdParams?: unknown } | undefined)?.vdParams);
  return JSON.stringify([picturesToCome(ids), settings]);
}

/** Whether the user has changed what a plan has put on the canvas, before it was carried out. */
export function isChangedByHand({ nodeIds, placed, isBegun }: PlanWork): boolean {
  return !isBegun && !!nodeIds?.some(nodeById) && orderedBy(nodeIds) !== placed;
}

/** Whether a plan is the one that is shown, with what the user has chosen on its card. */
export function isAsShown(plan: Plan, { plan: shown, first }: PlanWork): boolean {
  return [first, cardOf(shown)].includes(cardOf(plan));
}

/** Whether two plans do the same to some of the same pictures. */
export function isSameWork({ kind, pictures }: Plan, other: Plan): boolean {
  return kind === other.kind && pictures.some(({ id }) => other.pictures.some((each) => each.id === id));
}

/** Another plan takes the place of one that has not been begun. */
export function replacePlan(session: Session, work: PlanWork): void {
  change(session, work, { phase: 'done', words: '已按新的要求重新规划。', hasFailed: false });
}

/** Nothing waits to be carried out any more. */
export function dropPlans(session: Session): void {
  for (const entry of session.thread) {
    if (entry.kind === 'plan' && entry.work.phase === 'ready') dropPlan(session, entry.work);
  }
}

export function dropPlan(session: Session, work: PlanWork): void {
  change(session, work, { phase: 'done', words: '已取消。', hasFailed: false });
}

/** Puts a plan's nodes on the canvas, once. Fails with the reason. */
export async function placePlan(session: Session, work: PlanWork): Promise<void> {
  if (session.isBusy) throw new Error('当前已有任务正在运行');
  change(session, work, { hasFailed: false }, true);
  try {
    await place(session, work);
  } finally {
    change(session, work, { phase: 'ready' }, false);
  }
}

/**
 * Carries a plan out, or what is missing of it: what has been bought is not bought again. While anything else is carried out
 * for the project, nothing happens. Never fails: the card and the conversation say how it went.
 */
export async function carryOutPlan(session: Session, work: PlanWork): Promise<void> {
  if (session.isBusy || work.phase === 'done') return;
  const { conversation } = session;
  const stop = new AbortController();
  change(session, work, { stop, hasFailed: false }, true);
  try {
    const ending = await carryOut(session, work);
    appendMessage(session, 'assistant', ending.message, conversation);
  } catch (failure) {
    const reason = failureText(failure);
    const wasRunning = work.phase === 'running';
    change(session, work, { phase: 'ready', words: wasRunning ? `群组运行失败：${reason}` : reason, hasFailed: true });
    if (wasRunning) appendMessage(session, 'assistant', `群组运行未能完成：${reason}`, conversation);
  } finally {
    if (session.scope.isOpen()) followSelectedBeside(work.made.ids);
    change(session, work, {}, false);
  }
}

async function carryOut(session: Session, work: PlanWork): Promise<PlanEnding> {
  const { plan, stop } = work;
  if (plan.missing()) throw new Error('请先在设置中完成该任务所需的 API 配置');
  const agreed = work.agreed ?? plan.details();
  const nodeIds = await place(session, work);
  const begun = { at: selectionMoment(), view: shownView() };
  change(session, work, { phase: 'running', isBegun: true, agreed, steps: [] });
  const ending = await plan.carryOut({
    nodeIds,
    signal: stop.signal,
    say: (words) => !stop.signal.aborted && change(session, work, { words }),
    sayStep: (step) => change(session, work, { steps: withStep(work.steps, step) }),
  });
  const { words, hasFailed, isUnfinished, madeIds } = ending;
  const made = { ids: inOrderOf(plan, [...new Set([...work.made.ids, ...madeIds])]) };
  change(session, work, { phase: isUnfinished ? 'ready' : 'done', words, hasFailed, made });
  if (session.scope.isOpen()) lookAt(ending, begun);
  return ending;
}

/** As the pictures were chosen from which they were made, and not as they have come: a book shows them in this order. */
function inOrderOf({ pictures }: Plan, ids: readonly string[]): string[] {
  const placed = ids.map((id) => {
    const way = wayTo(id);
    return { id, place: pictures.findIndex((picture) => way.includes(picture.id)) };
  });
  return placed.sort((one, other) => one.place - other.place).map(({ id }) => id);
}

/** Its nodes are on the canvas, if it has any. */
async function place(session: Session, work: PlanWork): Promise<readonly string[]> {
  const { plan, nodeIds: placed } = work;
  if (placed) return placed;
  if (!session.scope.isOpen()) throw new Error('请先打开项目');
  refuseChanged(plan);
  if (!plan.place) return [];
  change(session, work, { phase: 'placing', words: plan.place.words });
  const { nodeIds, words } = await plan.place.run();
  fitToNodes([...plan.pictures.map(({ id }) => id), ...nodeIds].flatMap((id) => nodeById(id) ?? []));
  change(session, work, { nodeIds, words, placed: orderedBy(nodeIds) });
  return nodeIds;
}

/** What is under way ends; what has come stays, and what is missing can be made later. */
export function stopPlan(session: Session, work: PlanWork): void {
  work.stop.abort();
  change(session, work, { words: '正在取消当前群组任务…' });
}

/** A card may show another result by now, or be gone. */
function refuseChanged({ pictures }: Plan): void {
  const isSame = pictures.every(({ id, resultIndex, src }) => {
    const now = nodeInfo(nodeById(id));
    return now && now.resultIndex === resultIndex && (!src || !now.src || now.src === src);
  });
  if (!isSame) throw new Error('上下文中的图片版本已变化，请解锁后重新选择图片并生成计划');
}

/** Leads to what has come, or to where the user has something to do, unless they look at something else. */
function lookAt({ madeIds, waitingIds }: PlanEnding, begun: { at: number; view: StageView }): void {
  const waiting = nodeById(waitingIds[0]);
  const isStillThere = selectionMoment() === begun.at && isSameView(shownView(), begun.view);
  if (isStillThere) bringIntoView(waiting ? [waiting] : madeIds.flatMap((id) => nodeById(id) ?? []));
  if (!isUntouchedSince(begun.at)) return;
  selectNodeById(waiting?.vdId ?? madeIds[0] ?? '');
  if (waiting) void guarded(() => nodeKind(waiting.vdType)?.open?.(waiting));
}

function withStep(steps: readonly PlanStep[], step: PlanStep): PlanStep[] {
  const known = steps.findIndex(({ id }) => id === step.id);
  return known < 0 ? [...steps, step] : steps.with(known, step);
}

function change(session: Session, work: PlanWork, what: Partial<PlanWork>, isBusy = session.isBusy): void {
  Object.assign(work, what);
  session.isBusy = isBusy;
  tellOfConversation();
}
