import { expect, test } from 'vitest';
import { EngineError, type EngineFailure } from '../../providers/engine-error';
import { explain, formatGenError } from './explanation';

test.each([
  ['第 2/3 张失败：fetch failed', '无法连接生成服务。'],
  ['生成失败：连接失败：ECONNRESET', '无法连接生成服务。'],
  ['HTTP 504 Gateway Timeout', '生成服务暂时不可用。'],
  // Digits within a word are no status, and are looked at last.
  ['code401', 'API Key 无效或没有权限。'],
  ['请先在设置中配置「火山方舟」的 API Key', '请先在设置中配置「火山方舟」的 API Key'],
  ['生成请求超过 180 秒；多半是服务端排队', '上游排队超时：连接正常，服务端没在时限内出图。'],
  ['生成请求超过 180 秒', /^150 秒内所有通道都没有收到响应/],
  ['参考图生成失败：连接中断（可能已计费），请检查网络', /^上游没有在时限内返回结果，请求很可能已在服务端执行并计费。/],
  ['比例 1:1 与参考图 16:9 不符', '生成结果的比例和参考图不一致。'],
  ['', '未知错误'],
  ['字'.repeat(220), '字'.repeat(220)],
  ['字'.repeat(300), `${'字'.repeat(218)}…`],
])('%s', (message, told) => {
  const [first] = formatGenError(message).split('\n');
  if (typeof told === 'string') expect(first).toBe(told);
  else expect(first).toMatch(told);
});

/** As the engines word them for a picture that is made from another one. */
test.each<[failure: EngineFailure, mayBeBilled: boolean, message: string, told: RegExp]>([
  [
    'refused',
    false,
    '返回 400：InputImageSensitiveContentDetected.PrivacyInformation · refused',
    /^参考图里可能有真实人物/,
  ],
  ['refused', false, '返回 400：may be related to copyright restrictions', /^内容可能涉及他人版权/],
  ['credit', false, '参考图生成失败：返回 402：insufficient balance。该引擎可能不支持图生图', /^账户余额或额度不足/],
  ['busy', false, '连接失败：返回 429：slow down——检查 Base URL 与模型名', /^生成服务正忙/],
  [
    'unreachable',
    false,
    '参考图生成失败：网络连接失败：代理不可用，请检查代理设置。所有通道在 180 秒内都没有收到任何响应',
    /^无法连接生成服务：代理不可用。\n请检查代理设置。$/,
  ],
  ['broken', true, '参考图生成失败：连接中断（ERR_CONNECTION_RESET）', /已在服务端执行并计费/],
  ['no-picture', true, '参考图生成失败：该通道只返回了文字', /^服务已回答，但没有返回图片，可能已计费/],
  ['service', false, '返回 502：Bad Gateway', /^生成服务暂时不可用/],
  ['service', false, '参考图生成失败：中转 返回 500：internal。该引擎可能不支持图生图', /^生成服务暂时不可用/],
  ['address', false, '参考图生成失败：地址返回的是网页不是接口。该引擎可能不支持图生图', /^接口地址或模型名不正确/],
])('a failure that is known to be %s (billed: %s)', (failure, mayBeBilled, message, told) => {
  expect(explain(new EngineError(failure, message, mayBeBilled))).toMatch(told);
});

test('what does not fit in the settings is told in its own words', () => {
  const cause = new EngineError('settings', 'portal.example 不是这个引擎的接口地址，密钥没有发送');
  const failure = new EngineError('settings', `参考图生成失败：${cause.message}。该引擎可能不支持图生图`);
  expect(explain(Object.assign(failure, { cause }))).toBe(cause.message);
});
