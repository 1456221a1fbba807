import { failureText } from '../../contract/plain';
import { LONG_ANSWER, type ServiceCall, type ServiceReply, type ServiceRequests } from '../../contract/services';
import { deliver } from './deliveries';
import type { Answer } from './exchange';
import { exchangeWithKey, keyFor } from './keyed-exchange';
import { layOut } from './long-answers';
import { NoAnswer } from './no-answer';
import { formContent, jsonContent } from './request-content';

/** Calls an engine's service with the engine's key. Fails only when the window no longer wants the answer. */
export async function callService(
  { body, form, ...call }: ServiceCall,
  signal?: AbortSignal,
): Promise<ServiceRequests['service:call']['answer']> {
  if (!keyFor(call)) return { ok: false, msg: '请先在「设置 → 引擎」填写 API Key' };
  try {
    const content = form ? await formContent(form) : body && jsonContent(body);
    const request = { ...call, headers: { accept: 'application/json' }, content, signal };
    const answer = await deliver(call.delivery, () => exchangeWithKey(request));
    return { ok: true, reply: replyOf(answer) };
  } catch (failure) {
    if (signal?.aborted) throw failure;
    const msg = failureText(failure);
    return failure instanceof NoAnswer ? { ok: false, msg, failure: failure.failure } : { ok: false, msg };
  }
}

/** The answer as the window gets it. */
export function replyOf(answer: Answer): ServiceReply {
  const { status, type, body } = answer;
  if (body.length <= LONG_ANSWER) return { status, type, text: body.toString() };
  return { status, type, text: '', address: layOut(answer) };
}
