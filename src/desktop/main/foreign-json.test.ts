/*
 * Checks the count of values that guards the reading of JSON, which needs no valid JSON.
 */
import { expect, test } from 'vitest';
import { refuseTooMuch } from './foreign-json';

test('JSON is refused for how many values it has, and not for what its texts say', () => {
  const many = 5_000_000;
  const refusal = (text: string) => {
    try {
      refuseTooMuch(Buffer.from(text));
      return '';
    } catch (failure) {
      return String(failure);
    }
  };
  const refused = 'SyntaxError: 文件内容过大';
  expect(refusal(JSON.stringify({ note: '沙发, [灰] {布}, "\\'.repeat(many / 10), end: [] }))).toBe('');
  expect(refusal(`[0${',0'.repeat(many)}]`)).toBe(refused);
  expect(refusal('['.repeat(many))).toBe(refused);
  // Two backslashes leave the quote free to end the text, so the records count. With one, below,
  // the text never ends and hides them.
  expect(refusal(`["\\\\",${'{}'.repeat(many)}]`)).toBe(refused);
  expect(refusal(`["\\",${'{}'.repeat(many)}`)).toBe('');
});
