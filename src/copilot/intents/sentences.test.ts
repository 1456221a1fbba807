/*
 * Runs a table of sentences through the reading of requests and the choice of pictures, and
 * compares what comes out with what each row expects. `answer` boils the outcome down to one line
 * of text, so its wording and spacing are part of the comparison. Rows are read once, when the
 * module loads, as `size|sentence|expected`.
 */
import fs from 'node:fs';
import { expect, test } from 'vitest';
import { choosePictures, isUnclear, resultsOfEach } from './choose-pictures';
import { enlargementIn } from './enlargement';
import { picturesNamed } from './pictures-named';
import { readRequest } from './read-request';

const ROOMS = ['客厅', '客厅', '餐厅', '主卧', '次卧', '厨房', '卫生间', '书房', '玄关'];
/**
 * Ids follow the order of `ROOMS` from 1: a row of size `four` has 客厅 as 1 and 2, 餐厅 as 3 and 主卧
 * as 4.
 */
const NINE = ROOMS.map((room, place) => ({ id: `${place + 1}`, room }));

function answer(text: string, count: number): string {
  const request = readRequest(text);
  if (!request) return 'nothing';
  const { task, wishes, meant, refused, keep } = request;
  if (task === 'mark') return 'told';
  if (task === 'run' || task === 'continue') return task;
  const named = picturesNamed(meant, refused, ROOMS);
  const chosen = choosePictures(named, NINE.slice(0, count), ['3', '4', '5', '6']);
  if (isUnclear(chosen)) return 'told';
  const ids = chosen.pictures.map(({ id }) => Number(id)).join(' ');
  const each = resultsOfEach(named, chosen.pictures.length);
  if (typeof each === 'object') return 'told';
  const { scene, style, size, weather } = wishes;
  const large = enlargementIn(request.clause);
  // The enlargement shows only where the sentence itself has `倍` or a capital `4K`.
  const by = text.includes('倍') || text.includes('4K') ? ('to' in large ? large.to : `×${large.factor}`) : '';
  const what = [task === 'upscale' ? by : size, style, weather, ...Object.values(scene), ...keep].filter(Boolean);
  const sum = task === 'render' || task === 'upscale' ? ` → ${chosen.pictures.length * each}` : '';
  return `${task}${request.isAsked ? '?' : ''} ${ids}${sum}${what.length ? ` · ${what.join(' · ')}` : ''}${request.next.includes('layout') ? ' · book' : ''}`;
}
const rows = fs
  .readFileSync(process.env.SENTENCES ?? '/tmp/w/assistant-notes/known.txt', 'utf8')
  .trim()
  .split('\n')
  .map((l) => l.split('|') as [string, string, string]);
/**
 * `3-6` becomes `3 4 5 6`, as `answer` joins ids by blanks; only single digits beside the dash are
 * spread.
 */
const spread = (s: string) =>
  s.replace(/(\d)-(\d)/g, (_, a, b) => Array.from({ length: b - a + 1 }, (_x, i) => Number(a) + i).join(' '));
test('all', () => {
  const wrong = rows.flatMap(([size, text, wanted]) => {
    const got = answer(text, { one: 1, four: 4, nine: 9 }[size] ?? 0);
    return got === spread(wanted) ? [] : `${text}\n   want ${spread(wanted)}\n   got  ${got}`;
  });
  // Logged before the assertion, so that a failing run still lists each mismatch.
  console.log(`${rows.length - wrong.length}/${rows.length}\n${wrong.join('\n')}`);
  expect(wrong.length).toBe(0);
});
