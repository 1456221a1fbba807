/*
 * Checks `plainWords` on short marked-up answers, on a lone pipe that has to stay, and on very
 * long repetitive ones.
 */
import { expect, test } from 'vitest';
import { effortOf } from '../../contract/test-effort';
import { plainWords } from './plain-words';

test.each([
  ['## 建议\n- **木饰面**', '建议\n· 木饰面'],
  ['| 区域 | 材料 |\n|:---|---|\n| 客厅 | 木饰面 |', '区域 · 材料\n客厅 · 木饰面'],
  ['见 [样板间](https://a.example/1)', '见 样板间 https://a.example/1'],
  ['客厅 3 | 4 人位', '客厅 3 | 4 人位'],
])('%j is read as %j', (answer, words) => {
  expect(plainWords(answer)).toBe(words);
});

test('a model that repeats itself without end does not hold up the page', async () => {
  const reading = () => {
    // Each text has about 200,000 characters: `**a ` has four, so it comes 50,000 times.
    for (const repeated of [' ', '[', '**a ']) plainWords(`a\n${repeated.repeat(200_000 / repeated.length)}a`);
  };
  expect(await effortOf(reading)).toBeLessThan(10_000);
});
