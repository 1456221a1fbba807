import { expect, test } from 'vitest';
import { normalizeMaterialCategory } from './categories';
import type { SlotKey } from './slots';

test.each<[SlotKey, string, string]>([
  ['floor', '浅灰色微水泥材质', '浅灰微水泥'],
  ['door', '玻璃材质门', '玻璃门'],
  ['cabinet', ' 米白烤漆 ', '米白烤漆'],
  // Another colour, one more or one less: another material.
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
