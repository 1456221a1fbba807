import { selectionMoment } from '../../canvas/editing/selection/untouched';
import { selection } from '../../canvas/stage/selection';
import type { Session } from '../conversation/sessions';
import type { Assent } from '../intents/read-request';
import type { PlanWork } from '../plans/plan';
import { workflowNodeDescriptor } from '../workflows/workflow-steps';

/**
 * What words set off that order nothing new: a plan, a model's next answer (`talk`), or nothing, and the user is told how to
 * go on (`hint`). Null: nothing that was said before is meant.
 *
 * | said | a plan that has not begun | one that was stopped or has failed |
 * |---|---|---|
 * | 谢谢 | never | never |
 * | 好的 | as long as nothing else was said | never |
 * | 继续 | the same, or while it is held | unless a model has answered since |
 * | 再试一次 | never | always |
 * | 继续运行 | always | always |
 */
export function setOffBy(assent: Assent, session: Session): PlanWork | 'talk' | 'hint' | null {
  const { last } = session;
  const waiting = waitingPlan(session);
  const isTried = !!waiting && (waiting.isBegun || waiting.hasFailed);
  // What has failed last is the question.
  if (last === 'trouble' && /goesOn|retries/.test(assent)) return 'talk';
  const isMeant: Record<Assent, boolean> = {
    nods: false,
    agrees: last === 'plan' && !isTried,
    goesOn: last === 'plan' || last === 'held' || (isTried && last !== 'answer'),
    retries: isTried,
    runs: true,
  };
  if (waiting && isMeant[assent]) return waiting;
  const isAnswer =
    last === 'answer' && assent !== 'nods' && (!waiting || (assent === 'agrees' && isAskedBack(session)));
  if (isAnswer) return 'talk';
  return waiting || /nods|agrees/.test(assent) ? 'hint' : null;
}

function isAskedBack({ conversation }: Session): boolean {
  const answer = conversation.messages.findLast(({ role }) => role === 'assistant');
  return /[?？]\s*$/.test(answer?.text ?? '');
}

export function plansOf({ thread }: Session): PlanWork[] {
  return thread.flatMap((entry) => (entry.kind === 'plan' ? entry.work : []));
}

export function lastPlan(session: Session): PlanWork | undefined {
  return plansOf(session).at(-1);
}

/** The last plan, while it is to be carried out, or gone on with. */
export function waitingPlan(session: Session): PlanWork | null {
  const work = lastPlan(session);
  return work?.phase === 'ready' ? work : null;
}

/** Whether the user has selected something since that can be run, and that is none of a plan's own nodes. */
export function isOtherWorkSelected(work: PlanWork | null): boolean {
  const isOther = (id: string) => workflowNodeDescriptor(id)?.executionMode !== 'data' && !work?.nodeIds?.includes(id);
  return selectionMoment() !== work?.made.at && selection().some(({ vdId }) => isOther(vdId));
}
