import { workOnCanvas } from '../../canvas/stage/node-work/node-work';
import { failureText } from '../../contract/plain';
import { loadVisionConfig } from '../../providers/vision';
import { chatReply } from '../chat/chat-reply';
import { appendMessage, isShown, record, type Session, showEntry, showProgress } from '../conversation/sessions';
import { isUnclear } from '../intents/choose-pictures';
import { isCorrection, onlyRefuses, wantsUndo } from '../intents/read-request';
import { detectPlan } from '../plans/detect-plan';
import type { Plan, PlanKind, PlanWork } from '../plans/plan';
import { carryOutPlan, replacePlan, showPlan } from '../plans/plan-work';
import { workflowPlan } from '../plans/workflow-plan';
import { copilotMode } from './modes';

const TASKS: Record<PlanKind, string> = {
  render: '多机位渲染',
  soft: '软装提取',
  upscale: '高清放大',
  layout: '方案排版',
  workflow: '运行已选节点群组',
};

/** After a model's answer, it means the answer. */
const GO_ON = /^(?:请|你|那|就|好[的了]?|行|可以|嗯|[，,\s])*(?:继续|接着|开始|确认|确定)[吧啊]?[。.!！~～]*$/;

/** Says something to the assistant, and has done what is ordered by it, as far as the mode allows. */
export async function send(session: Session, request: string): Promise<void> {
  const text = request.trim();
  if (!text || session.isBusy) return;
  const { conversation } = session;
  const before = [...conversation.messages];
  appendMessage(session, 'user', text);
  const answer = (words: string) => appendMessage(session, 'assistant', words, conversation);
  if (session.isTalk && GO_ON.test(text)) {
    if (lastPlan(session)?.phase === 'ready') answer('要执行上面的计划，请按卡片上的按钮，或说「继续运行」。');
    else await talk(session, text, before);
    return;
  }
  if (wantsUndo(text)) {
    answer('我不会替你撤销。点一下画布，再按 Ctrl+Z 撤销上一步；Ctrl+Y 可以恢复。');
    return;
  }
  const corrected = isCorrection(text) ? waitingRender(session) : null;
  const wanted = corrected ? `${corrected.request}，${text}` : text;
  const detected = await detectPlan(wanted);
  if (detected === 'continue') {
    goOn(session, answer);
  } else if (!detected) {
    if (onlyRefuses(text)) answer(refusalNoted());
    else await talk(session, text, before);
  } else if (isUnclear(detected)) {
    answer(detected.text);
  } else {
    if (corrected) replacePlan(session, corrected);
    offer(session, detected, wanted);
    const later = detected.next.map((task) => `「${TASKS[task]}」`).join('、');
    if (later) answer(`这个计划只包含${TASKS[detected.plan.kind]}，完成后再告诉我${later}。`);
  }
}

/** The last plan, while it is one of renders that nothing has been done of. */
function waitingRender(session: Session): PlanWork | null {
  const work = lastPlan(session);
  return work?.plan.kind === 'render' && work.phase === 'ready' && !work.nodeIds ? work : null;
}

function lastPlan({ thread }: Session): PlanWork | undefined {
  return thread.findLast((entry) => entry.kind === 'plan')?.work;
}

/** A plan that is shown or half done goes on; without one, what is selected does. */
function goOn(session: Session, answer: (words: string) => void): void {
  const work = lastPlan(session);
  if (work?.phase === 'ready' && copilotMode() !== 'chat') {
    void carryOutPlan(session, work);
    return;
  }
  const plan = workflowPlan();
  if (!isUnclear(plan)) offer(session, { plan, isAsked: false }, '');
  else answer(work?.phase === 'done' ? '上一个任务已经全部完成，没有需要继续的步骤。' : plan.text);
}

function offer(session: Session, { plan, isAsked }: { plan: Plan; isAsked: boolean }, request: string): void {
  const mode = copilotMode();
  if (mode === 'chat') {
    const text = `当前是“只聊不改”模式。我已识别到${TASKS[plan.kind]}任务，但没有修改画布。`;
    record(session.conversation, 'assistant', text);
    showEntry(session, { kind: 'offer', text, plan, request, isTaken: false });
    return;
  }
  const work = showPlan(session, plan, request);
  // Who only asks whether it can be done has not ordered it yet.
  if (mode !== 'auto' || isAsked) return;
  const better = plan.missing() ? null : plan.better?.();
  if (better) {
    // Pictures of another size than was ordered would be paid for, too.
    const words = `没有自动运行：当前模型不一定能按要求出图。可在卡片上选择「${better.label}」，再确认运行。`;
    appendMessage(session, 'assistant', words);
  } else void carryOutPlan(session, work);
}

/** The answer comes into the conversation in which it was asked for. */
async function talk(session: Session, text: string, before: Session['conversation']['messages']): Promise<void> {
  const { conversation } = session;
  const progress = showProgress(session, '正在理解当前上下文…');
  const words = await chatReply(text, before, progress.say).catch(
    (failure) => `对话模型调用失败：${failureText(failure)}`,
  );
  progress.end();
  appendMessage(session, 'assistant', words, conversation);
  session.isTalk = isShown(session, conversation) && loadVisionConfig() !== null;
}

function refusalNoted(): string {
  const running = workOnCanvas().length;
  return running
    ? `好的，我没有开始新的任务。画布上还有 ${running} 个节点在运行，可在它们的面板上取消。`
    : '好的，我没有开始任何任务，画布也没有改动。';
}
