import { asRecord, isRecord, parseJSON } from '../contract/plain';
import type { ServiceCall, ServiceReply } from '../contract/services';
import { request, type Waiting } from '../desktop/seam';
import { EngineError, refusalOf } from './engine-error';

const ON_THE_WAY = ['unreachable', 'time-out', 'broken'];

/** Whether a call has failed on its way, so that another address may be reached. */
export function isNetFailure(failure: unknown): boolean {
  return failure instanceof EngineError && ON_THE_WAY.includes(failure.failure);
}

/** Sends one request to an engine's service. Whatever status it answers is a reply; without one this fails. */
export async function callService(call: ServiceCall, waiting?: Waiting<never>): Promise<ServiceReply> {
  const begun = performance.now();
  const answer = await request('service:call', call, waiting);
  if (answer.ok) return { ...answer.reply, worked: answer.reply.worked ?? performance.now() - begun };
  const { failure = 'settings', msg } = answer;
  throw new EngineError(failure, msg, failure === 'time-out' || failure === 'broken');
}

/**
 * Whether a service has done what it was asked. A web page comes from a server that knows nothing of it; careless ones
 * also call their answers so.
 */
export function isFine({ status, type, text }: ServiceReply): boolean {
  return status >= 200 && status < 300 && (!type.includes('html') || parseJSON(text) !== null);
}

/** What a body says, also one that comes as a stream which nobody has asked for. Null when that cannot be read. */
export function bodyOf(text: string): unknown {
  return parseJSON(text) ?? streamedBody(text);
}

/** The answer that the parts of a stream would have been as a whole. */
function streamedBody(text: string): unknown {
  const events = [...text.matchAll(/^data: *(\{.*)/gm)].map(([, event = '']) => parseJSON(event)).filter(isRecord);
  const deltas = events
    .flatMap(({ choices }) => choices)
    .map((choice) => asRecord(choice).delta)
    .filter(isRecord);
  if (deltas.length === 0) return events.find(({ error }) => error) ?? null;
  const content = deltas.map((delta) => (typeof delta.content === 'string' ? delta.content : '')).join('');
  return { choices: [{ message: { content, images: deltas.flatMap(({ images }) => images ?? []) } }] };
}

/** What a service says of its failure, wherever in the body it says it. */
export function errorDetail({ status, text }: Pick<ServiceReply, 'status' | 'text'>): string {
  const body = bodyOf(text);
  const said = saidIn(body);
  if (said || !isWebPage(text)) return tellingCodeIn(body) + (said || text);
  const [, title = ''] = /<title>([^<]{1,200})/i.exec(text) ?? [];
  const page = status >= 500 ? '服务暂时不可用，请稍后再试' : '对方返回的是网页，不是接口数据';
  return page + (title.trim() && `（${title.trim()}）`);
}

/** Whether a body tells of a failure, also where its status tells of success. Some services have only words for it. */
export function isRefusal(body: unknown): boolean {
  if (!isRecord(body)) return false;
  const isEmpty = !body.data && !body.choices;
  return !!body.error || (isEmpty && refusalOf(200, saidIn(body)) !== 'service');
}

/** Some services name only in a code that they refuse what a picture shows, and why; or that a limit of the user's own is reached. */
function tellingCodeIn(body: unknown): string {
  const { code } = asRecord(asRecord([body].flat()[0]).error);
  const isTelling = typeof code === 'string' && /sensitive|copyright|privacy|moderation|SetLimit/i.test(code);
  return isTelling ? `${code} · ` : '';
}

/** What a body says beside what was asked for, or in its place; empty when that is nothing. */
export function saidIn(body: unknown): string {
  const { data, choices, error, errors, message, msg, error_msg, detail } = asRecord(firstOf(body));
  const inside = [data, choices].map((part) => asRecord(firstOf(part)).error);
  const said = [error, errors, message, msg, error_msg, detail, ...inside].map(wordsOf).find(Boolean) ?? '';
  return /^(ok|success)$|(?<![不未没])成功[。！]?$/i.test(said) ? '' : said;
}

/** The number of a task that makes what was ordered. */
const TASK = /"(task|job|process|prediction)_?id"\s*:\s*("[^"]|[1-9])/i;

/** Whether an answer names a task: what was ordered is made, and charged for. */
export function namesTask(text: string): boolean {
  return TASK.test(text);
}

/** By what services say that an order is taken on. */
const TAKEN_ON = /已(提交|受理|接收|创建|加入|进入)|提交成功|(排队|生成)中|\b(submitted|queued)\b/i;

/** Codes that tell of no failure. */
const FINE = /^(|0+|1|20\d|ok|success)$/i;

/**
 * Whether an answer without what was ordered comes from a service that makes it all the same: it names a task, or says so, and
 * does not tell of a failure in a field for that or by a code.
 */
export function mayBeTakenOn(text: string): boolean {
  const body = asRecord(firstOf(bodyOf(text)));
  const { message, msg, code, success, ...others } = body;
  if (success === false || !FINE.test(String(code ?? '')) || saidIn(others)) return false;
  const said = saidIn(body);
  return namesTask(text) || TAKEN_ON.test(said) || (success === true && refusalOf(200, said) === 'service');
}

/** Some put what they say into a list. */
function firstOf(value: unknown): unknown {
  return [value].flat()[0];
}

function wordsOf(value: unknown): string {
  const first = firstOf(value);
  const { message, msg } = asRecord(first);
  return [first, message, msg].find((words): words is string => typeof words === 'string' && words !== '') ?? '';
}

/** Also servers that know nothing of the API answer, with a page for people. */
export function isWebPage(text: string): boolean {
  return /^\s*(?:<!doctype html|<html|<head|<\?xml)/i.test(text);
}
