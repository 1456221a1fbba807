/*
 * Checks that a recognised name gives way to a listed one only if both are equal without signs and
 * filler words; otherwise it stays, merely trimmed.
 */
import { expect, test } from 'vitest';
import { normalizeMaterialCategory } from './categories';
import type { SlotKey } from './slots';

// 浅灰色微水泥材质 loses 色 and 材质, which leaves 浅灰微水泥, as listed for floors.
test.each<[SlotKey, string, string]>([
  ['floor', '浅灰色微水泥材质', '浅灰微水泥'],
  ['door', '玻璃材质门', '玻璃门'],
  ['cabinet', ' 米白烤漆 ', '米白烤漆'],
  // What says more or less is another material.
  ['skirting', '踢脚线', '踢脚线'],
  ['floor', '实木地板', '实木地板'],
  ['glass', '玻璃', '玻璃'],
  ['wall', '胡桃木', '胡桃木'],
  ['wall', '黑色乳胶漆', '黑色乳胶漆'],
  ['wall', '乳胶漆', '乳胶漆'],
  ['wall', '木饰面', '木饰面'],
  ['sofa', '布艺沙发', '布艺沙发'],
  ['lighting', '4500K射灯', '4500K射灯'],
  ['floor', '竹席', '竹席'],
  ['custom', '岩板', '岩板'],
  ['floor', '  ', ''],
])('%s: what is recognised as %j is called %j', (slot, found, name) => {
  expect(normalizeMaterialCategory(slot, found)).toBe(name);
});
