import { failureText } from '../../contract/plain';
import { EngineError, type EngineFailure } from '../../providers/engine-error';
import { StillMade, Undelivered } from '../undelivered';

/** Longer messages are cut off. */
const LONGEST = 220;

/** Each in two lines: what has happened, and what to do. */
const BILLED =
  '上游没有在时限内返回结果，请求很可能已在服务端执行并计费。\n先到后台确认是否已出图或已扣费，确认没有结果再重试；同一张图重复提交会重复扣费。';
const UNREACHABLE = '无法连接生成服务。\n请检查网络、代理和接口地址后重试。';
const UNAVAILABLE = '生成服务暂时不可用。\n上游接口返回了服务错误，请稍后重试或切换模型。';
const KEY = 'API Key 无效或没有权限。\n请在「设置 → 引擎」检查 Key 后重试。';
const ADDRESS = '接口地址或模型名不正确。\n请在「设置 → 引擎」检查 Base URL 与模型名。';
const NO_PICTURE = '服务没有返回图片。\n可能是模型不支持生图或内容被审核，请换模型后重试。';

/** What asks for a key says which one is missing, and where it is entered. */
const ASKS_FOR_KEY = /^请先.*API (?:Key|Token)/;

/** What a message that came as a text alone tells, the first that fits. What may cost money comes before all else. */
const MESSAGES: ReadonlyArray<[RegExp, string]> = [
  [/可能已计费|可能已在服务端执行/, BILLED],
  [/failed to fetch|networkerror|enotfound|econn|fetch failed/i, UNREACHABLE],
  [/\b50[234]\b|bad gateway|service unavailable|gateway timeout/i, UNAVAILABLE],
  [/\b40[13]\b|api\s*key/i, KEY],
  [
    /^(?=.*(生成请求超过|已停止继续尝试)).*(连接是通的|排队)/s,
    '上游排队超时：连接正常，服务端没在时限内出图。\n稍后重试、减少并发，或换更快的模型（如 gemini-3.1-flash-image）。',
  ],
  [
    /生成请求超过|已停止继续尝试/,
    '150 秒内所有通道都没有收到响应，多数是这台电脑连不上引擎接口，不是模型问题。\n请到「设置 → 引擎」点「测试连接」；海外模型（NanoBanana / GPT）需配置代理，豆包走火山直连不用代理。',
  ],
  [/超时|timeout/i, '请求等待超时。\n请检查网络或代理后重试。'],
  [/\b404\b|路径不存在|not found/i, ADDRESS],
  [
    /当前模型不支持生成图片|返回的是文本描述/,
    '当前模型返回的是文字，不是图片。\n请在右侧「模型」中换一个带 ✅ 的生图模型，或先点「测试连接」。',
  ],
  [
    /参考图生成失败|不支持图生图|只返回了文字|没有返回图片/,
    '当前引擎没有接受参考图。\n请换用支持图生图的模型或引擎后重试。',
  ],
  [/比例.*不符|与参考图.*不符/, '生成结果的比例和参考图不一致。\n当前模型可能不支持该比例，请换模型或改选比例后重试。'],
  [/未返回图片|审核拦截|内容被审核/, NO_PICTURE],
  [/不完整|格式不支持|数据损坏|解码失败/, '生成结果没有保存完整。\n请重试这一张；如果反复出现，换一个模型。'],
  [/40[13]/, KEY],
  [/404/, ADDRESS],
  [/网络|连接失败/, UNREACHABLE],
];

/** What has happened, and what to do where nothing has been charged for. */
type Meaning = [reason: string, advice?: string];

/** What an engine's failure means, where that tells more than the service's own words. */
const MEANINGS: Partial<Record<EngineFailure, Meaning>> = {
  key: linesOf(KEY),
  address: linesOf(ADDRESS),
  credit: ['账户余额或额度不足。', '请到服务商后台充值后重试，或换用其他引擎。'],
  busy: ['生成服务正忙，或请求过于频繁。', '请稍后重试，也可以减少并发。'],
  model: ['服务商没有这个模型，或没有为你的账号开通。', '请到服务商控制台开通，或换一个模型后重试。'],
  region: ['服务商不对当前网络所在的地区开放。', '请在「设置 → 代理设置」换用其他地区的代理后重试。'],
  'cut-short': ['服务已回答，但图片没有收完整。'],
};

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

/** What the network says of its failure: the reason, and often what to do. */
const NETWORK = /网络连接失败：([^，。—]+)(?:，([^。—]+))?/;

const CAUTION = '这次请求可能已计费：先到服务商后台确认，没有出图再重试。';

/** Why a picture has not come, and below that what to do: first of all, whether it may have been charged for. */
export function explain(failure: unknown): string {
  if (failure instanceof StillMade) {
    return '服务还在生成这张图片，完成后自动送来。\n右键选「重试生成」会马上去取，不会重复计费。';
  }
  if (failure instanceof Undelivered) {
    return `图片已经生成，但没有送到画布：${failure.message}\n处理后右键选「重试生成」会直接送来，不会重复计费。`;
  }
  if (!(failure instanceof EngineError)) return formatGenError(failureText(failure));
  // What an engine says around its reason is for messages that go by.
  const told = failure.cause instanceof EngineError ? failure.cause : failure;
  if (told.mayBeBilled && told.failure === 'time-out') return BILLED;
  const [reason, advice] = meaningOf(told);
  const step = told.mayBeBilled ? CAUTION : advice;
  return step ? `${reason}\n${step}` : reason;
}

function meaningOf({ failure, message, mayBeBilled }: EngineError): Meaning {
  const [, reason, step = '请检查网络、代理和接口地址后重试'] = NETWORK.exec(message) ?? [];
  if (failure === 'unreachable') return reason ? [`无法连接生成服务：${reason}。`, `${step}。`] : linesOf(UNREACHABLE);
  const content = failure === 'refused' && CONTENTS.find(([words]) => words.test(message))?.[1];
  // Whoever asks for the same again is refused again, and may pay again.
  if (content) return mayBeBilled ? [content.join('')] : content;
  return MEANINGS[failure] ?? [shortened(message)];
}

function linesOf(explanation: string): Meaning {
  const [reason = '', advice] = explanation.split('\n');
  return [reason, advice];
}

/** The same in one line, for a message that goes by. */
export function explainShortly(failure: unknown): string {
  return explain(failure)
    .replace(/(?<![。！？…])\n/, '。')
    .replace('\n', '');
}

/** The same of a message that is known only as a text. */
export function formatGenError(message?: string): string {
  const text = (message || '未知错误')
    .trim()
    .replace(/^第\s*\d+\s*\/\s*\d+\s*张\s*(失败|异常)?[：:]\s*/, '')
    .replace(/^生成失败[：:]\s*/, '')
    .replace(/^连接失败[：:]\s*/, '');
  if (ASKS_FOR_KEY.test(text)) return text;
  const [, answer] = MESSAGES.find(([words]) => words.test(text)) ?? [];
  return answer ?? shortened(text);
}

function shortened(text: string): string {
  return text.length > LONGEST ? `${text.slice(0, LONGEST - 2)}…` : text;
}
