import type { JobFailure } from '../../contract/image-services';
import { asRecord, failureText } from '../../contract/plain';
import type { ServiceReply } from '../../contract/services';
import { errorDetail, isFine, isWebPage } from '../calls';
import { advised, EngineError, MAY_BE_BILLED, refusalOf, refused } from '../engine-error';

/** So many letters of what a service says are told. */
const LONGEST_DETAIL = 220;

/**
 * What a service says in place of what it was asked for, also with a status that tells of success. `who` begins the
 * sentence, and `nowhere` is the whole of it where there is no such API.
 */
export function refusalIn(reply: ServiceReply, who: string, nowhere?: string): EngineError {
  const { status, text, worked = 0 } = reply;
  const isAnswer = status < 300;
  const detail = errorDetail(reply).slice(0, LONGEST_DETAIL);
  const failure = isAnswer && (isWebPage(text) || !isFine(reply)) ? 'address' : refusalOf(status, detail);
  const said = `返回${isAnswer ? '错误' : ` ${status}`}${detail && `：${detail}`}`;
  const reason = refused(failure, { status, worked, message: who + said });
  if (reason.failure !== 'address') return reason;
  const message = isAnswer ? '地址返回的是网页不是接口，请检查接口地址' : status === 404 && nowhere;
  return message ? new EngineError('address', message) : reason;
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
  const { failure: onTheWay, status = 0, worked }: JobFailure = asRecord(asRecord(failure).about);
  let kind = onTheWay ?? refusalOf(status, message);
  // A job that has been taken on and fails is not ordered again by itself, however busy the service says it is.
  if (kind === 'busy' && !status) kind = 'service';
  // Its keys can be sound and of another kind than its jobs want, which only its own sentence tells.
  if (kind === 'key' && engine === 'runninghub') kind = 'settings';
  // It may have got no further than its pictures.
  if (worked === undefined) return new EngineError(kind, message);
  const reason = refused(kind, { status, worked, message });
  return reason.mayBeBilled ? advised(reason, `${message}。请求很可能已在服务端执行${MAY_BE_BILLED}`) : reason;
}
