import { expect, test } from 'vitest';
import { redactRecord, redactSecrets, rememberFolder, rememberSecrets } from './redaction';

const key = 'sk-abcdefgh12345678';

test.each([
  ['authorization = bearer ab.c/d+e~f==; next', 'Authorization: [已隐藏]; next'],
  ['sent Bearer abc_123', 'sent Bearer [已隐藏]'],
  [`key ${key}, sk-short`, 'key sk-[已隐藏], sk-short'],
  ['AIzaSyA-1234567890_abcdef', 'AIza[已隐藏]'],
  ['{"apiKey": "abc", "n": 1}', '{"apiKey": "[已隐藏]", "n": 1}'],
  ["access-token='abc' refresh_token=def}", "access-token='[已隐藏]' refresh_token=[已隐藏]}"],
  ['https://a.example/x?key=1&size=2&access_token=3 end', 'https://a.example/x?[已隐藏] end'],
  ['the monkey: at a desk-with-long-name', 'the monkey: at a desk-with-long-name'],
  ['', ''],
])('%s', (text, safe) => {
  expect(redactSecrets(text)).toBe(safe);
  expect(redactSecrets(safe)).toBe(safe);
});

test('a record is redacted in every depth and stays a record', () => {
  const record = {
    message: `body {"apiKey":"plain-value"} with a quote "api_key=plain-value\\"`,
    headers: { Authorization: 'plain-value', 'x-api-key': 'plain-value', accept: '*/*' },
    list: [{ text: key, count: 3, token: null }],
  };
  const safe = redactRecord(record);
  expect(JSON.stringify(safe)).not.toMatch(/plain-value|abcdefgh/);
  expect(safe).toMatchObject({ headers: { accept: '*/*' }, list: [{ count: 3, token: null }] });
});

test('a saved key is hidden whatever it looks like, and wherever it stands', () => {
  const odd = '3f2504e0:4f89/41d3';
  rememberSecrets({ volc: { apiKey: odd, model: 'seedream-4-0' }, openai: { apiKey: key }, custom: { apiKey: 'abc' } });
  // Saved again with a few letters more, as after a slip of the hand.
  rememberSecrets({ volc: { apiKey: `${odd}-9a0c` } });
  for (const [text, safe] of [
    [`refused ${odd}-9a0c for seedream-4-0`, 'refused [已隐藏] for seedream-4-0'],
    [`Authorization: Bearer ${odd}`, 'Authorization: [已隐藏]'],
    [`key_${key}, abc`, 'key_sk-[已隐藏], abc'],
    [`https://a.example/?k=${encodeURIComponent(odd)}&n=1`, 'https://a.example/?[已隐藏]'],
    [`bad ${key}`, 'bad sk-[已隐藏]'],
  ]) {
    expect(redactSecrets(text)).toBe(safe);
  }
});

test('the names of clients, which their projects’ folders have, stay here', () => {
  rememberFolder('D:\\客户\\张宅');
  rememberFolder('/Volumes/盘/李宅');
  for (const [text, safe] of [
    ["EBUSY: open 'D:\\客户\\张宅\\Config\\canvas.json'", "EBUSY: open '<project>\\Config\\canvas.json'"],
    [`thumbnails/${encodeURIComponent('/Volumes/盘/李宅')}/1.webp`, 'thumbnails/<project>/1.webp'],
    ['图片已存入项目「张宅」，请在「设置 → 引擎」检查', '图片已存入项目「<name>」，请在「设置 → 引擎」检查'],
    ['C:\\Users\\王 芳\\AppData，重试', '<user>\\AppData，重试'],
    ['https://a.example/1.png?sign=a%2Fb&e=1，重试', 'https://a.example/1.png?[已隐藏]，重试'],
  ] as const) {
    expect(redactSecrets(text)).toBe(safe);
  }
});
