/*
 * Checks the exact texts that esc and fmtDate give.
 */
import { expect, test } from 'vitest';
import { esc, fmtDate } from './page-elements';

test('a text is safe inside markup and otherwise unchanged', () => {
  expect(esc(`<b title="岚筑 & 'VIRDA'">`)).toBe('&lt;b title=&quot;岚筑 &amp; &#39;VIRDA&#39;&quot;&gt;');
  expect(esc(140)).toBe('140');
});

test('a date shows month and day with two digits', () => {
  // Date counts months from 0, so 2 is March; the time is local.
  expect(fmtDate(new Date(2026, 2, 5, 23, 59).getTime())).toBe('2026/03/05');
});
