import { failureText, isRecord } from '../../contract/plain';
import { EngineError, type EngineFailure, refusalOf } from '../engine-error';

/** How the main process begins to tell of a connection that has failed. */
const ON_THE_WAY: Array<[RegExp, EngineFailure]> = [
  [/^网络连接失败/, 'unreachable'],
  [/^连接中断/, 'broken'],
];

/** A job that has taken too long goes on at the service, and one that nobody could follow may. */
export function failedJob(failure: unknown): never {
  // It knows already what it is.
  if (failure instanceof EngineError || (isRecord(failure) && failure.name === 'AbortError')) throw failure;
  const message = failureText(failure);
  const [, status = 0] = /HTTP (\d{3})/.exec(message) ?? [];
  const [, onTheWay] = ON_THE_WAY.find(([words]) => words.test(message)) ?? [];
  const kind = onTheWay ?? (/queue|并发/i.test(message) ? 'busy' : refusalOf(Number(status), message));
  throw new EngineError(kind, message, /等待超过|可能已计费/.test(message));
}
