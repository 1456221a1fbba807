import { failureText } from '../../contract/plain';
import { isNetFailure } from '../calls';

/** How something has ended, in one line, and what the user can do about it. */
export interface OutcomeLine {
  text: string;
  advice?: string;
}

const NO_CONNECTION = /Failed to fetch|NetworkError|ENOTFOUND|ECONN|fetch failed|timed?[\s-]?out/i;

/** What helps after a failure, by the words in which services tell it. */
const ADVICE: ReadonlyArray<[failure: RegExp, advice: string]> = [
  [/(?:返回 |HTTP |^)40[13]/, '请核对 API Key 是否完整、是否属于这个平台'],
  [/返回 402|HTTP 402|余额|欠费|quota|insufficient/i, '请到服务商控制台充值或开通服务'],
  [/返回 429|HTTP 429/, '请求过多或服务繁忙，请稍等片刻再试'],
  [/返回 5\d\d|HTTP 5\d\d/, '服务暂时不可用，请稍后再试'],
];

export function success(text: string): OutcomeLine {
  return { text: `✓ ${text}` };
}

export function problem(failure: unknown, otherwise: string): OutcomeLine {
  const message = failureText(failure, otherwise);
  const isOffline = isNetFailure(failure) || NO_CONNECTION.test(message);
  const advice = isOffline
    ? '这台电脑连不上引擎接口：先到「代理设置」页选「直连」试一次；若需代理（海外模型），在「代理设置」页配置好再测；豆包走火山直连不用代理'
    : ADVICE.find(([failures]) => failures.test(message))?.[1];
  return { text: `× ${message}`, advice };
}
