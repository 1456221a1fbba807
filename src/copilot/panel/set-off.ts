import { selection } from '../../canvas/stage/selection';
import { contextPictures, lastChoice, tellPlanned } from '../context/image-context';
import { currentSession, type Session } from '../conversation/sessions';
import type { Clause } from '../intents/clause';
import { type Assent, isOnlyAgain, type Reading, type Request, readSentence, spokenOf } from '../intents/read-request';
import type { PlanWork } from '../plans/plan';
import { workflowNodeDescriptor } from '../workflows/workflow-steps';

/**
 * What a sentence sets off of what was said before: a plan, a model's next answer (`talk`), or nothing, and the user is told how
 * to go on (`hint`). Null: it has nothing to do with that.
 *
 * | said | a plan that has not begun | one that was stopped or has failed |
 * |---|---|---|
 * | 谢谢 | never | never |
 * | 好的 | as long as nothing else was said | never |
 * | 继续 | the same, or while it is held | unless a model has answered since |
 * | 再试一次 | never | always |
 * | 继续运行 | always | always |
 * | 渲染吧 | unless one of its pictures is to wait | when it has failed |
 * | 重新渲染 | never | when it has failed |
 */
export function setOffBy({ assent, request, clauses }: Reading, session: Session): PlanWork | 'talk' | 'hint' | null {
  const { last } = session;
  const waiting = waitingPlan(session);
  const isAgain = !!request && isOnlyAgain(request) && (request.isHalf || request.task === waiting?.plan.kind);
  if (waiting?.hasFailed && isAgain && !isChosenSince(waiting)) return waiting;
  const isOfSoft = clauses.some(({ signs }) => signs === '提') && waiting?.plan.kind !== 'soft';
  if (!assent || isOfSoft || (request && isOfOther(request, waiting, session))) return null;
  const isTried = !!waiting && (waiting.isBegun || waiting.hasFailed);
  // What has failed last is the question.
  if (last === 'trouble' && /goesOn|retries/.test(assent)) return 'talk';
  const isMeant: Record<Assent, boolean> = {
    nods: false,
    agrees: last === 'plan' && !isTried,
    goesOn: last === 'plan' || last === 'held' || (isTried && last !== 'answer'),
    retries: isTried,
    begins: !waiting?.isBegun || waiting.hasFailed,
    runs: true,
  };
  if (waiting && isMeant[assent]) return waiting;
  if (request) return null;
  const isAnswer =
    last === 'answer' && assent !== 'nods' && (!waiting || (assent === 'agrees' && isAskedBack(session)));
  if (isAnswer) return 'talk';
  return waiting || /nods|agrees/.test(assent) ? 'hint' : null;
}

/** Whether what is ordered is none of what waits. */
function isOfOther(request: Request, waiting: PlanWork | null, session: Session): boolean {
  if (request.task === 'run') return !request.isAsked && isOtherWorkSelected(waiting);
  // `失败的重试` names no task.
  const isOfIt = request.isHalf || request.task === waiting?.plan.kind;
  if (!waiting || !isOfIt || isChosenSince(waiting) || isOfRest(request.orders, waiting)) return true;
  // After `厨房先别动`, `渲吧` may not be of all. Questions and remarks about the kitchen change nothing.
  const isPutOff = ({ mood, signs }: Clause) =>
    /later|refused/.test(mood) || (mood === 'plain' && /[停外不留]/.test(signs));
  const putOff = saidSincePlan(session).filter((text) => read(text).clauses.some(isPutOff));
  return waiting.plan.pictures.length > 1 && !spokenOf(request.said) && isPartMeant(putOff);
}

/** Whether the user has selected pictures since a plan was shown. */
export function isChosenSince({ plan: { saidOf } }: PlanWork): boolean {
  return !!saidOf && saidOf.by !== lastChoice();
}

/** Whether the user has selected something since that can be run, and that is none of a plan's own nodes. */
function isOtherWorkSelected(work: PlanWork | null): boolean {
  const known = [...(work?.plan.saidOf?.selected ?? []), ...(work?.nodeIds ?? [])];
  return selection().some(
    ({ vdId }) => !known.includes(vdId) && workflowNodeDescriptor(vdId)?.executionMode !== 'data',
  );
}

/** `其他的也渲一下` is of those that a plan leaves out, and `失败的重新渲` of its own. */
export function isOfRest(said: readonly Clause[], { plan }: PlanWork): boolean {
  const isRest = said.some(({ signs, text }) => /余/.test(signs) && !/失败|没|缺|漏/.test(text));
  return isRest && contextPictures().some(({ id }) => !plan.pictures.some((picture) => picture.id === id));
}

/** What the user has said since a plan was shown. */
export function saidSincePlan({ thread }: Session): string[] {
  const since = thread.slice(thread.findLastIndex(({ kind }) => kind === 'plan') + 1);
  return since.flatMap((entry) => (entry.kind === 'message' && entry.role === 'user' ? entry.text : []));
}

/** Whether the user has spoken of some of the pictures last, and not of all. */
export function isPartMeant(said: readonly string[]): boolean {
  return said.map((text) => spokenOf(read(text).clauses)).findLast((which) => which) === 'part';
}

/** What a sentence wants, said of the pictures at hand. */
export function read(sentence: string): Reading {
  return readSentence(
    sentence,
    contextPictures().map(({ room }) => room),
  );
}

function isAskedBack({ conversation }: Session): boolean {
  const answer = conversation.messages.findLast(({ role }) => role === 'assistant');
  return /[?？]\s*$/.test(answer?.text ?? '');
}

export function plansOf({ thread }: Session): PlanWork[] {
  return thread.flatMap((entry) => (entry.kind === 'plan' ? entry.work : []));
}

/** The same without those that were given up. */
export function keptPlansOf(session: Session): PlanWork[] {
  return plansOf(session).filter(({ phase, isBegun }) => isBegun || phase !== 'done');
}

tellPlanned(() => {
  const session = currentSession();
  return session ? keptPlansOf(session).flatMap(({ plan }) => plan.pictures.map(({ id }) => id)) : [];
});

/** The last plan, while it is to be carried out, or gone on with. */
export function waitingPlan(session: Session): PlanWork | null {
  const work = plansOf(session).at(-1);
  return work?.phase === 'ready' ? work : null;
}
