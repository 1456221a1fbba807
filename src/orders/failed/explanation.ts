import { failureText } from '../../contract/plain';
import { EngineError, type EngineFailure } from '../../providers/engine-error';
import { StillMade, Undelivered } from '../undelivered';

/** Longer messages are cut off. */
const LONGEST = 220;

/** What has happened, and what to do about it. */
type Meaning = [reason: string, advice?: string];

/** What an engine's failure means, before the service's own words. */
const MEANINGS: Partial<Record<EngineFailure, Meaning>> = {
  key: ['API Key 无效或没有权限。', '请在「设置 → 引擎」检查 Key 后重试。'],
  address: ['接口地址或模型名不正确。', '请在「设置 → 引擎」检查 Base URL 与模型名。'],
  credit: ['账户余额或额度不足。', '请到服务商后台充值后重试，或换用其他引擎。'],
  busy: ['生成服务正忙，或请求过于频繁。', '请稍后重试，也可以减少并发。'],
  model: ['服务商没有这个模型，或没有为你的账号开通。', '请到服务商控制台开通，或换一个模型后重试。'],
  region: ['服务商不对当前网络所在的地区开放。', '请在「设置 → 代理设置」换用其他地区的代理后重试。'],
  'cut-short': ['服务已回答，但图片没有收完整。'],
};

/** What to do where the service's own words tell the reason. */
const STEPS: Partial<Record<EngineFailure, string>> = {
  unable: '请换一个模型或引擎后重试。',
  unfit: '请换一个模型或引擎后重试。',
  'time-out': '请检查网络或代理后重试。',
};

/** Who asks again is led another way, if there is one. */
const AFTER_ANOTHER_TRY = '重试后仍不行，请检查接口地址或换一个模型。';

/** What a service has found that it refuses, the first that fits. */
const CONTENTS: ReadonlyArray<[RegExp, Required<Meaning>]> = [
  [
    /privacy|real.?person|真实?人/i,
    ['参考图里可能有真实人物，服务商不处理。', '请换一张看不清人脸的图片，或用「局部重绘」先移除人物。'],
  ],
  [
    /copyright|PolicyViolation|版权/i,
    ['内容可能涉及他人版权，服务商不处理。', '请换掉参考图或补充要求里的品牌、作品与角色。'],
  ],
  [/^/, ['内容没有通过服务商的审核。', '请调整参考图或补充要求后重试。']],
];

/** What a service says of its refusal, behind its status. */
const SAID = /返回(?: HTTP)?(?: \d+|错误)：(.+)/s;

/** What the network says of its failure: the reason, and often what to do. */
const NETWORK = /网络连接失败：([^，。—]+)(?:，([^。—]+))?/;

/** What comes too late is paid for all the same. */
const LATE =
  '上游没有在时限内返回结果，请求很可能已在服务端执行并计费。\n先到后台确认是否已出图或已扣费，确认没有结果再重试；同一张图重复提交会重复扣费。';
const CAUTION = '这次请求可能已计费：先到服务商后台确认，没有出图再重试。';

/** Why a picture has not come, and below that what to do: first of all, whether it may have been charged for. */
export function explain(failure: unknown): string {
  if (failure instanceof StillMade) {
    return '服务还在生成这张图片，完成后自动送来。\n右键选「重试生成」会马上去取，不会重复计费。';
  }
  if (failure instanceof Undelivered) {
    return `图片已经生成，但没有送到画布：${failure.message}\n处理后右键选「重试生成」会直接送来，不会重复计费。`;
  }
  if (!(failure instanceof EngineError)) return shortened(failureText(failure));
  // What an engine says around its reason is for messages that go by.
  const told = failure.cause instanceof EngineError ? failure.cause : failure;
  if (told.mayBeBilled && told.failure === 'time-out') return LATE;
  const [reason, advice = ''] = meaningOf(told);
  const step = (told.mayBeBilled ? CAUTION : '') + advice;
  return step ? `${reason}\n${step}` : reason;
}

function meaningOf(told: EngineError): Meaning {
  const { failure, message } = told;
  if (told.said !== failure) return [shortened(message), AFTER_ANOTHER_TRY];
  if (failure === 'unreachable') {
    const [, reason, step = '请检查网络、代理和接口地址后重试'] = NETWORK.exec(message) ?? [];
    return [`无法连接生成服务${reason ? `：${reason}` : ''}。`, `${step}。`];
  }
  const content = failure === 'refused' && CONTENTS.find(([words]) => words.test(message))?.[1];
  if (content) return content;
  const [, said] = SAID.exec(message) ?? [];
  // It can be the account as well, or the address from which it is asked.
  if (failure === 'key' && said) return [shortened(`服务商拒绝了请求：${said}`), '请检查 API Key 和服务商账号后重试。'];
  const [reason, advice = STEPS[failure]] = MEANINGS[failure] ?? [message];
  return [shortened(reason + (said && reason !== message ? `服务商说：${said}` : '')), advice];
}

/** Why a picture has not come and what to do, in one line, for a message that goes by. */
export function explainShortly(failure: unknown): string {
  return explain(failure)
    .replace(/(?<![。！？…])\n/, '。')
    .replace('\n', '');
}

function shortened(text: string): string {
  return text.length > LONGEST ? `${text.slice(0, LONGEST - 2)}…` : text;
}
