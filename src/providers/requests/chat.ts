import { isRecord } from '../../contract/plain';
import type { ServiceCall, ServiceReply } from '../../contract/services';
import { candidatesWithMirror, isMirrorUrl } from '../addresses';
import { callService, errorDetail, isNetFailure, isWebPage, NoReply, parseReply, replyText } from '../calls';
import { loadConfigs } from '../engine-configs';
import { engineOf } from '../registry/engines';
import { realIdOf } from '../registry/model-names';

const LIMIT = 120_000;

/** These models count what they think, too, and have another name for the limit. */
const THINKING_MODEL = /^(?:gpt-5|o1|o3|o4|gpt-4\.1)/i;

export type ChatPart = { type: 'text'; text: string } | { type: 'image_url'; image_url: { url: string } };

export interface ChatMessage {
  role: 'system' | 'user' | 'assistant';
  content: string | ChatPart[];
}

export interface ChatQuestion {
  messages: ChatMessage[];
  /** The engine's own model unless told otherwise. */
  model?: string;
  maxTokens?: number;
}

const NOT_HERE = '对话接口不存在（404）';

/** Asks an engine's service something in words, or with pictures; answers its words. Fails with a message for the user. */
export async function chat(engine: string, { messages, model, maxTokens }: ChatQuestion): Promise<string> {
  const known = engineOf(engine);
  if (!known) throw new Error(`未知引擎：${engine}`);
  const config = loadConfigs()[engine];
  if (!config?.apiKey) throw new Error(`请先在 设置 → 引擎 里填写「${known.label}」的 API Key`);
  const base = config.baseURL || known.baseURL;
  if (!base) throw new Error('请先填写接口地址（Base URL）');
  const id = realIdOf(model || config.model || known.model, engine);
  const limit = maxTokens ? { [THINKING_MODEL.test(id) ? 'max_completion_tokens' : 'max_tokens']: maxTokens } : {};
  const body = { model: id, messages, stream: false, ...limit };

  let problem: Error | undefined;
  for (const candidate of candidatesWithMirror(engine, base)) {
    if (isMirrorUrl(candidate) && !isNetFailure(problem)) continue;
    const answer = await ask(known.label, { engine, url: `${candidate}/chat/completions`, body, limit: LIMIT });
    if (typeof answer === 'string') return answer;
    // That another address has no such interface says less than why the first one refused.
    if (!problem || answer.message !== NOT_HERE) problem = answer;
  }
  throw problem ?? new Error('对话请求失败');
}

/**
 * The words of one reply. Answers why there are none when the question may be asked at another address, and fails when
 * that might be paid for twice.
 */
async function ask(label: string, call: ServiceCall): Promise<string | Error> {
  let reply: ServiceReply;
  try {
    reply = await callService(call);
  } catch (failure) {
    if (failure instanceof NoReply && failure.failure === 'unreachable') return failure;
    throw failure;
  }
  const { status } = reply;
  if (status === 404) return new Error(NOT_HERE);
  const text = await replyText(reply);
  if (status < 200 || status > 299 || isWebPage(text)) {
    return new Error(`${label} 返回 ${status}：${errorDetail(text).slice(0, 220)}`);
  }
  const body = parseReply(text);
  const words = wordsOf(body);
  if (words) return words;
  const reason = choiceOf(body).finish_reason;
  if (reason === 'length') throw new Error('模型输出被截断，请减少图片数量或缩短提示词后重试');
  throw new Error(`模型没有返回文字内容${reason ? `（finish_reason=${reason}）` : ''}`);
}

function choiceOf(body: unknown): Record<string, unknown> {
  const choices = isRecord(body) && Array.isArray(body.choices) ? body.choices : [];
  return isRecord(choices[0]) ? choices[0] : {};
}

/** Services put their words in many places. */
function wordsOf(body: unknown): string {
  const { message } = choiceOf(body);
  const { content, text, reasoning_content: thoughts } = isRecord(message) ? message : {};
  const { output_text: output, text: whole } = isRecord(body) ? body : {};
  const places = [joined(content ?? text ?? thoughts), output, whole];
  return places.find((words): words is string => typeof words === 'string' && words.trim() !== '') ?? '';
}

function joined(content: unknown): unknown {
  if (!Array.isArray(content)) return content;
  const parts = content.map((part) => (isRecord(part) ? part.text || part.content : ''));
  return parts.filter((part) => typeof part === 'string' && part).join('\n');
}
