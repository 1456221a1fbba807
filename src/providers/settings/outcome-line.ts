/*
 * Turns results into a line for the user, marked ✓ or ×, with advice where the kind of failure has
 * some. `problem` takes the kind from an `EngineError`, and otherwise lets `kindOf` read it from
 * the message.
 */
import { failureText } from '../../contract/plain';
import { EngineError, type EngineFailure, refusalOf } from '../engine-error';

/** How something has ended, in one line, and what the user can do about it. */
export interface OutcomeLine {
  text: string;
  advice?: string;
}

const NO_CONNECTION =
  '这台电脑连不上引擎接口：先到「代理设置」页选「直连」试一次；若需代理（海外模型），在「代理设置」页配置好再测；豆包走火山直连不用代理';

const ADVICE: Partial<Record<EngineFailure, string>> = {
  unreachable: NO_CONNECTION,
  'time-out': NO_CONNECTION,
  broken: NO_CONNECTION,
  address: '接口地址一般以 /v1 结尾，请对照服务商的接入文档',
  key: '请核对 API Key 是否完整、是否属于这个平台',
  credit: '请到服务商控制台充值或开通服务',
  busy: '请求过多或服务繁忙，请稍等片刻再试',
  model: '请到服务商控制台为账号开通这个模型，或换一个模型',
  region: '服务商不对当前网络所在的地区开放，请在「代理设置」页换用其他地区的代理',
};

/** How failures of the network read that come without a kind. */
const TELLS_OF_NETWORK =
  /网络连接失败|连接中断|超时|NetworkError|ENOTFOUND|ECONN|fetch(?:ed)? failed|failed to fetch|timed?[\s-]?out/i;

export function success(text: string): OutcomeLine {
  return { text: `✓ ${text}` };
}

export function problem(failure: unknown, otherwise: string): OutcomeLine {
  const message = failureText(failure, otherwise);
  const kind = failure instanceof EngineError ? failure.failure : kindOf(message);
  // Kinds without an entry in `ADVICE` leave the advice undefined.
  return { text: `× ${message}`, advice: ADVICE[kind] };
}

function kindOf(message: string): EngineFailure {
  // Comes before the status, so "HTTP 504 timed out" counts as unreachable.
  if (TELLS_OF_NETWORK.test(message)) return 'unreachable';
  // In "302.AI 返回 HTTP 402" it finds 402, as 302 starts with neither 4 nor 5. Without a match,
  // `refusalOf` gets NaN and has the wording alone.
  const [status] = /\b[45]\d\d\b/.exec(message) ?? [];
  return refusalOf(Number(status), message);
}
