/*
 * Checks the exact words that explain finds for failures on this computer and for those of
 * engines. The table gives a kind of failure, whether it may be billed, and the message, followed
 * by the expected lines: the reason and, where there is one, the advice.
 */
import { expect, test } from 'vitest';
import { advised, EngineError, type EngineFailure } from '../../providers/engine-error';
import { explain } from './explanation';

// A plain Error skips all matching of service messages. An empty message gets a general text, and
// 300 characters are cut to 218 and an ellipsis.
test('what fails on this computer is told in its own words, whatever numbers a name has', () => {
  const unread = '「3-502 客厅」的原文件读取失败，没有下单';
  expect([unread, '', '字'.repeat(300)].map((message) => explain(new Error(message)))).toEqual([
    unread,
    '未知错误',
    `${'字'.repeat(218)}…`,
  ]);
});

const CAUTION = '这次请求可能已计费：先到服务商后台确认，没有出图再重试。';
/**
 * Has "Privacy" in it, which the first pattern for refused contents finds regardless of case.
 */
const PERSON = '返回 400：InputImageSensitiveContentDetected.PrivacyInformation · refused';
const ABOUT_PERSONS = '请换一张看不清人脸的图片，或用「局部重绘」先移除人物。';

// Rows without a last text expect a single line. The caution stands before the advice on the same
// line, or alone where there is no advice. A time-out that may be billed has fixed words, whatever
// its message says. Where nothing follows the colon behind the status, as in the 429 row, no words
// of the service are quoted.
test.each<[failure: EngineFailure, mayBeBilled: boolean, message: string, reason: string, next?: string]>([
  ['refused', false, PERSON, '参考图里可能有真实人物，服务商不处理。', ABOUT_PERSONS],
  ['refused', true, PERSON, '参考图里可能有真实人物，服务商不处理。', CAUTION + ABOUT_PERSONS],
  [
    'refused',
    false,
    '返回 400：may be related to copyright restrictions',
    '内容可能涉及他人版权，服务商不处理。',
    '请换掉参考图或补充要求里的品牌、作品与角色。',
  ],
  ['refused', false, '返回 400：safety system', '内容没有通过服务商的审核。', '请调整参考图或补充要求后重试。'],
  ['credit', false, '返回 402：pay', '账户余额或额度不足。服务商说：pay', '请到服务商后台充值后重试，或换用其他引擎。'],
  ['busy', false, '返回 429：', '生成服务正忙，或请求过于频繁。', '请稍后重试，也可以减少并发。'],
  [
    'busy',
    true,
    '返回 503：slow down',
    '生成服务正忙，或请求过于频繁。服务商说：slow down',
    `${CAUTION}请稍后重试，也可以减少并发。`,
  ],
  ['key', false, '返回 401：', 'API Key 无效或没有权限。', '请在「设置 → 引擎」检查 Key 后重试。'],
  [
    'key',
    false,
    '302.AI 返回 HTTP 403：账号未实名认证',
    '服务商拒绝了请求：账号未实名认证',
    '请检查 API Key 和服务商账号后重试。',
  ],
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
  ['unable', false, '返回 501：not implemented', '返回 501：not implemented', '请换一个模型或引擎后重试。'],
  ['unfit', false, '返回 400：unknown field', '返回 400：unknown field', '请换一个模型或引擎后重试。'],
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
  // The advice surrounds the message with words that no row expects, so the rows pass only if
  // explain goes by the error within.
  const advice = `参考图生成失败：${message}。该引擎可能不支持图生图，可能已计费`;
  expect(explain(advised(new EngineError(failure, message, mayBeBilled), advice))).toBe(lines.join('\n'));
});
