/*
 * Checks `firstLetter` on labels: signs in front are skipped, and a text of signs alone gives ''.
 */
import { expect, test } from 'vitest';
import { firstLetter } from './first-letter';

test.each([
  ['导入图片…', 'd'],
  ['粘贴剪贴板图片', 'z'],
  ['新建便签', 'x'],
  ['空间材质节点', 'k'],
  ['光影参数节点', 'g'],
  ['重命名', 'c'],
  ['360° 全景', '3'],
  ['“HD” 放大', 'h'],
  ['…', ''],
])('%s is known by "%s"', (text, letter) => {
  expect(firstLetter(text)).toBe(letter);
});
