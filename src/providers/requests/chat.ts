import { asRecord, isRecord } from '../../contract/plain';
import type { ServiceReply } from '../../contract/services';
import { candidatesWithMirror, isMirrorUrl } from '../addresses';
import { bodyOf, callService, isNetFailure, isRefusal, isWebPage, saidIn } from '../calls';
import { EngineError } from '../engine-error';
import { untilCancelled } from './cancelling';
import { firstChoice, messageOf } from './find-picture';
import type { PaidWaiting } from './picture-in-reply';
import { refusalIn } from './refusal';
import { setUpEngine } from './set-up';

const LIMIT = 120_000;

/** These models count what they think, too, and have another name for the limit. */
const THINKING_MODEL = /^(?:gpt-[5-9]|o\d|gpt-4\.1)/i;

export type ChatPart = { type: 'text'; text: string } | { type: 'image_url'; image_url: { url: string } };

interface ChatMessage {
  role: 'system' | 'user' | 'assistant';
  content: string | ChatPart[];
}

interface ChatQuestion extends PaidWaiting {
  messages: ChatMessage[];
  /** The engine's own model unless told otherwise. */
  model?: string;
  maxTokens?: number;
}

/** The model has answered, but its thoughts have used up the limit. */
export class NoWordsLeft extends EngineError {}

/**
 * Asks an engine's service something in words, or with pictures; answers its words. Fails with an `EngineError`, and at
 * once with an `AbortError` when it is cancelled.
 */
export function chat(engine: string, question: ChatQuestion): Promise<string> {
  return untilCancelled(question, () => ask(engine, question));
}

async function ask(
  id: string,
  { messages, model: wanted, maxTokens, signal, delivery }: ChatQuestion,
): Promise<string> {
  const { baseURL, label, model } = setUpEngine(id, wanted, '请先填写接口地址（Base URL）');
  const body = { model, messages, stream: false, ...(maxTokens && limitFor(id, model, maxTokens)) };

  let problem = new EngineError('settings', '对话请求失败');
  for (const candidate of candidatesWithMirror(id, baseURL)) {
    if (isMirrorUrl(candidate) && !isNetFailure(problem)) continue;
    try {
      const url = `${candidate}/chat/completions`;
      return wordsIn(await callService({ engine: id, url, body, limit: LIMIT, delivery }, { signal }), label);
    } catch (failure) {
      if (!(failure instanceof EngineError) || failure.endsOrder) throw failure;
      // That another address has no such interface says less than why the first one refused.
      if (problem.failure === 'settings' || failure.failure !== 'address') problem = failure;
    }
  }
  throw problem;
}

function limitFor(engine: string, model: string, most: number): Record<string, unknown> {
  if (THINKING_MODEL.test(model)) return { max_completion_tokens: most };
  // It would spend the limit on its thoughts.
  return { max_tokens: most, ...(engine === 'deepseek' && { thinking: { type: 'disabled' } }) };
}

/** The words in a service's answer, also in one that was delivered earlier. Fails with an `EngineError` when there are none. */
export function wordsIn(reply: ServiceReply, label: string): string {
  const { status, text } = reply;
  const body = bodyOf(text);
  const isAnswered = status >= 200 && status < 300;
  const words = isAnswered && wordsOf(body);
  if (words) return words;
  if (!isAnswered || isWebPage(text) || isRefusal(body) || saidIn(body)) {
    throw refusalIn(reply, `${label} `, '对话接口不存在（404）');
  }
  const reason = firstChoice(body).finish_reason;
  if (reason === 'length') throw new NoWordsLeft('service', '模型输出被截断，请减少图片数量或缩短提示词后重试', true);
  throw new EngineError('service', `模型没有返回文字内容${reason ? `（finish_reason=${reason}）` : ''}`, true);
}

/** Services put their words in many places. */
function wordsOf(body: unknown): string {
  const { content, text, reasoning_content: thoughts } = messageOf(body);
  const { output_text: output, text: whole } = asRecord(body);
  const places = [joinedParts(content ?? text ?? thoughts), output, whole];
  return places.find((words): words is string => typeof words === 'string' && words.trim() !== '') ?? '';
}

function joinedParts(content: unknown): unknown {
  if (!Array.isArray(content)) return content;
  const parts = content.map((part) => (isRecord(part) ? part.text || part.content : ''));
  return parts.filter((part) => typeof part === 'string' && part).join('\n');
}
