import type { JobFailure } from '../../contract/image-services';
import { asRecord, failureText } from '../../contract/plain';
import type { ServiceReply } from '../../contract/services';
import { errorDetail, isFine, isWebPage, mayBeTakenOn, namesTask } from '../calls';
import { advised, EngineError, MAY_BE_BILLED, refusalOf, refused } from '../engine-error';

/** So many letters of what a service says are told, and so many are read: the reason can stand behind long advice. */
const LONGEST_DETAIL = 220;
const MOST_READ = 1000;

/** Who says that there is no such way of asking has done nothing, though a relay may need so many milliseconds to find it out. */
const LATEST_TO_SAY_SO = 10_000;
/** What is said of a missing address, if anything. What else is not found may be what was made. */
const NO_ADDRESS = /^(page|not found|method not allowed|[\s\d:.!-])*$|\bpost \/|\broute\b|路由|请求.{0,4}(路径|地址)/i;

/**
 * What a service says in place of what it was asked for, also with a status that tells of success. `who` begins the
 * sentence, and `nowhere` is the whole of it where there is no such API.
 */
export function refusalIn(reply: ServiceReply, who: string, nowhere?: string): EngineError {
  const { status, text, inProxy } = reply;
  const isAnswer = status < 300;
  const whole = errorDetail(reply).slice(0, MOST_READ);
  const detail = whole.slice(0, LONGEST_DETAIL);
  const isPage = isAnswer && (isWebPage(text) || !isFine(reply));
  const failure = isPage ? 'address' : refusalOf(status, whole);
  // An answer without a word can be that of a server that has broken down over the picture.
  const isMute = isAnswer && !whole.trim();
  const isOfAddress = isWebPage(text) || (!isMute && NO_ADDRESS.test(whole));
  const saysSo = failure === 'unable' || (failure === 'address' && isOfAddress);
  let { worked = 0 } = reply;
  if (saysSo && worked <= LATEST_TO_SAY_SO) worked = 0;
  if (namesTask(text)) worked = Number.POSITIVE_INFINITY;
  const said = `返回${isAnswer ? '错误' : ` ${status}`}${detail && `：${detail}`}`;
  const reason = refused(failure, { status, worked, inProxy, message: who + said });
  // What else is not found can be what was sent: another form of that may do below the same path.
  if (failure === 'address' && !isPage && !isOfAddress) return Object.assign(reason, { said: 'unfit' });
  if (reason.failure !== 'address') return reason;
  const message = isPage ? '地址返回的是网页不是接口，请检查接口地址' : status === 404 && nowhere;
  return message ? new EngineError('address', message) : reason;
}

/** What a service says in an answer that should have a picture: a refusal, or that the picture is still to be made. */
export function wordsAlone(reply: ServiceReply, who: string): EngineError {
  if (!mayBeTakenOn(reply.text)) return refusalIn(reply, who);
  const message = `${who}没有返回图片，只回答：${errorDetail(reply).slice(0, LONGEST_DETAIL)}`;
  // Who makes tasks of orders does so every time, whatever is sent to that path.
  return new EngineError('no-picture', message, true, true, namesTask(reply.text) ? 'address' : 'no-picture');
}

/** What an engine's job answers that the main process follows. Fails with an `EngineError`, or as it is cancelled. */
export async function answerOfJob<Answer>(
  engine: string,
  asking: Promise<Answer>,
): Promise<Exclude<Answer, { ok: false }>> {
  const answer = await asking.catch((failure) => {
    throw asRecord(failure).name === 'AbortError' ? failure : jobFailure(engine, failure);
  });
  if (asRecord(answer).ok === false) throw jobFailure(engine, answer);
  return answer as Exclude<Answer, { ok: false }>;
}

function jobFailure(engine: string, failure: unknown): EngineError {
  const message = failureText(failure);
  const { failure: onTheWay, status = 0, worked, inProxy }: JobFailure = asRecord(asRecord(failure).about);
  let kind = onTheWay ?? refusalOf(status, message);
  // A job that has been taken on and fails is not ordered again by itself, however busy the service says it is.
  if (kind === 'busy' && !status) kind = 'service';
  // Its keys can be sound and of another kind than its jobs want, which only its own sentence tells.
  if (kind === 'key' && engine === 'runninghub') kind = 'settings';
  // It may have got no further than its pictures.
  if (worked === undefined) return new EngineError(kind, message);
  const reason = refused(kind, { status, worked, inProxy, message });
  return reason.mayBeBilled ? advised(reason, `${message}。请求很可能已在服务端执行${MAY_BE_BILLED}`) : reason;
}
