import { type ServiceFailure, SOONEST_WORK, TOO_MANY } from '../contract/services';

/**
 * Why an engine has not done what it was asked:
 * - `settings`: nothing was asked, because something is missing or does not fit
 * - `unreachable`, `time-out`, `broken`: no connection, no answer in time, no whole answer
 * - `key`, `credit`, `busy`, `refused`: the service refuses the key, the account, so many requests, or the content
 * - `model`, `region`: it does not have the model, or not for this account; it is closed to the user's country
 * - `address`: there is no such API, or only a web page
 * - `unable`: it has no such kind of request, or not for the model
 * - `unfit`: it does not know a field of the request
 * - `no-picture`, `cut-short`: the answer has no picture, or one that cannot be shown
 * - `service`: anything else that a service says
 */
export type EngineFailure =
  | ServiceFailure
  | 'settings'
  | 'key'
  | 'credit'
  | 'busy'
  | 'refused'
  | 'model'
  | 'region'
  | 'address'
  | 'unable'
  | 'unfit'
  | 'no-picture'
  | 'cut-short'
  | 'service';

/** The message tells the user what has happened. */
export class EngineError extends Error {
  constructor(
    readonly failure: EngineFailure,
    message: string,
    /** The service may have done the work and charged for it. */
    readonly mayBeBilled = false,
    /** Nobody knows for sure that no work was done: the service is asked again only when the user wants that. */
    readonly endsOrder = mayBeBilled,
    /** What the service has said. Where that ends the order, `failure` does not believe it all. */
    readonly said = failure,
  ) {
    super(message);
  }
}

/** A failure whose sentence also says what the user can do. The reason alone is its cause. */
export function advised(reason: EngineError, message: string): EngineError {
  const { failure, mayBeBilled, endsOrder, said } = reason;
  return Object.assign(new EngineError(failure, message, mayBeBilled, endsOrder, said), { cause: reason });
}

/** How a cancelled call fails. */
export function cancelled(): DOMException {
  return new DOMException('全景修复已取消', 'AbortError');
}

/** So many of something an account may have that it has not paid for. */
const NOTHING_LEFT = /\blimit:? 0(?!\.?\d| (remaining|left))/i;

/** What services say of a refusal, whatever its status, and what it is about. The first that fits counts. */
const WORDS: Array<[RegExp, EngineFailure]> = [
  [NOTHING_LEFT, 'credit'],
  [/insufficient(?!.(permission|scope|privilege))|balance\b|billing|credits?\b|overdue|arrear|SetLimit/i, 'credit'],
  [/quota is not enough|余额|额度|欠费|充值/i, 'credit'],
  [/moderation|safety|sensitive|content.?(policy|filter)|prohibited|nsfw|审核|敏感|违规|内容安全/i, 'refused'],
  [/\b(region|territory|location)\b.{0,20}\bnot (supported|available)|in your (country|region)/i, 'region'],
  [/\bmodels?\b.{0,80}\bnot (exist|found)|no available channel/i, 'model'],
  [/\b(no such|unknown|unsupported) model\b/i, 'model'],
  [/(_\w{1,20}|\bsize|\b(parameter|field|argument) \S{1,30})\W{1,3}(is|are) not implemented/i, 'unfit'],
  [/\bnot (a chat model|implemented)\b/i, 'unable'],
  [/(not activated|no access to|not have access to|verified to use) .*model/i, 'model'],
  [/无可用渠道|模型.{0,80}(不存在|未开通)|无权访问.*模型/, 'model'],
  [/overloaded|too many requests|rate.?limit|负载.{0,6}饱和|繁忙|过于频繁|请求过快|限流/i, 'busy'],
  [/\bqueue\b.{0,20}\bfull\b|_maxed\b|(队列|排队|并发).{0,12}(已?满|上限|过多)/i, 'busy'],
  [/api.?key not valid|invalid.{0,10}api.?key|无效的令牌|令牌.{0,10}(无效|过期)/i, 'key'],
  [
    /\b(unknown|unrecogni[sz]ed|unexpected|unsupported|extra) .{0,20}\b(parameter|field|argument|input|endpoint)/i,
    'unfit',
  ],
  [/\b(parameter|field|argument|input|endpoint)s?\b.{0,60}\bnot (supported|allowed|permitted|recogni[sz]ed)/i, 'unfit'],
  [/not supported (in|by|with|for) (the|this) .{0,40}(endpoint|model)/i, 'unfit'],
  [/\b(image|prompt|messages|field)\b.{0,20}\bis required|missing required/i, 'unfit'],
  [/(未知|不支持|不识别).{0,8}(参数|字段|接口)|(参数|字段|接口).{0,20}(不支持|不存在|未知)/, 'unfit'],
];

/** A limit that is soon over. */
const PASSES = /rate.?limit|per.?(minute|second)|\b[rt]pm\b|(retry|try again) (in|after)/i;

const STATUSES = new Map<number, EngineFailure>([
  [401, 'key'],
  [402, 'credit'],
  [403, 'key'],
  [404, 'address'],
  [405, 'address'],
  [408, 'time-out'],
  [429, 'busy'],
  [503, 'busy'],
  [504, 'time-out'],
]);

/** Who asks too often is sent to pages whose names speak of limits and of bills alike. */
const LINKS = /https?:\/\/[\w.~:/?#@!$&*+,;=%-]+/gi;

/** What a refusal is about, by its status and what the service says of it. */
export function refusalOf(status: number, detail: string): EngineFailure {
  const said = status === TOO_MANY ? detail.replace(LINKS, '') : detail;
  const [, told] = WORDS.find(([words]) => words.test(said)) ?? [];
  // Services word it in many ways, and name the model, the field or the price that has its limit. An empty account is none of them.
  const passes = told !== 'credit' || (PASSES.test(said) && !NOTHING_LEFT.test(said));
  if (status === TOO_MANY && passes) return 'busy';
  return told ?? STATUSES.get(status) ?? 'service';
}

/** There is no such way of asking. */
export const NO_SUCH_WAY: EngineFailure[] = ['address', 'unable'];

/** The service does not know the way, the model or a field: another way may do. */
export const OF_THE_WAY: EngineFailure[] = [...NO_SUCH_WAY, 'model', 'unfit'];

/** Another model would be refused as well. */
export const OF_THE_ACCOUNT: EngineFailure[] = ['key', 'credit', 'region'];

/** What a service answers to an order in place of what was ordered. */
interface Refused {
  /** Its status; 0 for a job that has failed at its end. */
  status: number;
  message: string;
  /** So many milliseconds it may have worked on the order. */
  worked: number;
  /** So many of them a proxy may have needed to pass the order on. */
  inProxy?: number | undefined;
}

/**
 * Ends an order. After some seconds, work may have been done and charged for, whatever the answer says: relays call a picture
 * that they could not read an unknown address, or a wrong field. Too many requests are told before any work, however late.
 */
export function refused(failure: EngineFailure, { status, message, worked, inProxy = 0 }: Refused): EngineError {
  const isTold = isReadable(failure, status);
  if (status === TOO_MANY || (isTold && worked <= SOONEST_WORK)) return new EngineError(failure, message);
  // Behind a proxy, nobody sees when the service had the order. That it was refused at once is likely, and not enough to order
  // again; content is often refused in the finished picture.
  const mayBeBilled = !isTold || worked - (failure === 'refused' ? 0 : inProxy) > SOONEST_WORK;
  return new EngineError(OF_THE_WAY.includes(failure) ? 'service' : failure, message, mayBeBilled, true, failure);
}

/** Whether a service has said that it does not do it. A broken server or connection says nothing of the order. */
function isReadable(failure: EngineFailure, status: number): boolean {
  const told = [...OF_THE_WAY, ...OF_THE_ACCOUNT, 'settings', 'unreachable', 'busy', 'refused'];
  return told.includes(failure) || (failure === 'service' && status < 500);
}

/** What the user is told of a call that may have been charged for. */
export const MAY_BE_BILLED = '（可能已计费），请先到后台确认是否已出图，不要立刻重复提交。';
