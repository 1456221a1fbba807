import { failureText } from '../../contract/plain';
import type { ServiceCall, ServiceRequests } from '../../contract/services';
import { NoAnswer } from '../../shell/main/network/no-answer';
import { forgetAnswer, keepAnswer, noteSent } from './answer-store';
import { exchangeWithKey, keyFor } from './keyed-exchange';
import { replyOf } from './reply';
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
    const answer = await keepAnswer(call.delivery, async () => {
      if (call.delivery) {
        // Whoever asks once more has found nothing in it.
        await forgetAnswer(call.delivery);
        await noteSent(call.delivery);
      }
      return exchangeWithKey(request);
    });
    return { ok: true, reply: await replyOf(answer) };
  } catch (failure) {
    if (signal?.aborted) throw failure;
    const msg = failureText(failure);
    return failure instanceof NoAnswer ? { ok: false, msg, failure: failure.failure } : { ok: false, msg };
  }
}
