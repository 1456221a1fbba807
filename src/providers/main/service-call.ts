import { failureText } from '../../contract/plain';
import { LONG_ANSWER, type ServiceCall, type ServiceReply, type ServiceRequests } from '../../contract/services';
import { engineConfig } from '../../shell/main/engine-settings';
import { admitKey, admitServer } from './addresses';
import type { Answer } from './exchange';
import { exchangeWithKey } from './keyed-exchange';
import { layOut } from './long-answers';
import { NoAnswer } from './no-answer';
import { formContent, jsonContent } from './request-content';

/** Calls an engine's service with the engine's key. Fails only when the window no longer wants the answer. */
export async function callService(
  { engine, url, body, form, limit, apiKey: typed }: ServiceCall,
  signal?: AbortSignal,
): Promise<ServiceRequests['service:call']['answer']> {
  const apiKey = typed ?? engineConfig(engine).apiKey;
  if (!apiKey) return { ok: false, msg: '请先在「设置 → 引擎」填写 API Key' };
  try {
    const answer = await exchangeWithKey(apiKey, {
      url,
      headers: { accept: 'application/json' },
      content: form ? await formContent(form) : body && jsonContent(body),
      limit,
      signal,
      // Who types a key has also typed where it goes.
      admit: (address) => (typed ? admitServer([new URL(url)], address) : admitKey(engine, address)),
    });
    return { ok: true, reply: replyOf(answer) };
  } catch (failure) {
    if (signal?.aborted) throw failure;
    const msg = failureText(failure);
    return failure instanceof NoAnswer ? { ok: false, msg, failure: failure.failure } : { ok: false, msg };
  }
}

function replyOf(answer: Answer): ServiceReply {
  const { status, type, body } = answer;
  if (body.length <= LONG_ANSWER) return { status, type, text: body.toString() };
  return { status, type, text: '', address: layOut(answer) };
}
