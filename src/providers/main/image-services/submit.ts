import { NoAnswer } from '../no-answer';

/** The step that orders the work, and with it the bill. Where nobody knows whether it has arrived, the user learns that. */
export async function submit<Result>(step: Promise<Result>): Promise<Result> {
  try {
    return await step;
  } catch (failure) {
    if (!(failure instanceof NoAnswer) || failure.failure === 'unreachable') throw failure;
    const warning = '任务可能已经提交（可能已计费），请先到服务的后台确认，不要立刻重复提交';
    throw new NoAnswer(failure.failure, `${failure.message}。${warning}`);
  }
}
