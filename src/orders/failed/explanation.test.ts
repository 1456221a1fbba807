import { expect, test } from 'vitest';
import { advised, EngineError, type EngineFailure } from '../../providers/engine-error';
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

const CAUTION = '这次请求可能已计费：先到服务商后台确认，没有出图再重试。';
const PERSON = '返回 400：InputImageSensitiveContentDetected.PrivacyInformation · refused';
const ABOUT_PERSONS = '请换一张看不清人脸的图片，或用「局部重绘」先移除人物。';

test.each<[failure: EngineFailure, mayBeBilled: boolean, message: string, reason: string, next?: string]>([
  ['refused', false, PERSON, '参考图里可能有真实人物，服务商不处理。', ABOUT_PERSONS],
  ['refused', true, PERSON, `参考图里可能有真实人物，服务商不处理。${ABOUT_PERSONS}`, CAUTION],
  [
    'refused',
    false,
    '返回 400：may be related to copyright restrictions',
    '内容可能涉及他人版权，服务商不处理。',
    '请换掉参考图或补充要求里的品牌、作品与角色。',
  ],
  ['refused', false, '返回 400：safety system', '内容没有通过服务商的审核。', '请调整参考图或补充要求后重试。'],
  ['credit', false, '返回 402：pay', '账户余额或额度不足。', '请到服务商后台充值后重试，或换用其他引擎。'],
  ['busy', false, '返回 429：slow down', '生成服务正忙，或请求过于频繁。', '请稍后重试，也可以减少并发。'],
  ['busy', true, '返回 503：slow down', '生成服务正忙，或请求过于频繁。', CAUTION],
  [
    'unreachable',
    false,
    '网络连接失败：代理不可用，请检查代理设置',
    '无法连接生成服务：代理不可用。',
    '请检查代理设置。',
  ],
  [
    'address',
    false,
    '404 路径不存在：/edits',
    '接口地址或模型名不正确。',
    '请在「设置 → 引擎」检查 Base URL 与模型名。',
  ],
  // The reason itself, whatever numbers and words it has.
  [
    'service',
    false,
    '返回 400：prompt is too long (request 20260429401)',
    '返回 400：prompt is too long (request 20260429401)',
  ],
  ['service', true, '返回 500：style not found', '返回 500：style not found', CAUTION],
  ['settings', false, '密钥没有发送。请检查接口地址', '密钥没有发送。请检查接口地址'],
  ['broken', true, '连接中断（ERR_CONNECTION_RESET）', '连接中断（ERR_CONNECTION_RESET）', CAUTION],
  [
    'time-out',
    true,
    '请求超时：180 秒内没有收到数据',
    '上游没有在时限内返回结果，请求很可能已在服务端执行并计费。',
    '先到后台确认是否已出图或已扣费，确认没有结果再重试；同一张图重复提交会重复扣费。',
  ],
])('%s (billed: %s), "%s"', (failure, mayBeBilled, message, ...lines) => {
  const advice = `参考图生成失败：${message}。该引擎可能不支持图生图，可能已计费`;
  expect(explain(advised(new EngineError(failure, message, mayBeBilled), advice))).toBe(lines.join('\n'));
});
