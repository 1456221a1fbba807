/*
 * Checks that the log of costs survives a lost page storage, and that paid questions are counted
 * once. `kept` plays the copy outside the page: `bought:keep` fills it and `bought:kept` reads it
 * back. `engine.kept` holds the notes of deliveries. Both tests share all this, so the second one
 * empties the page's log first.
 */
import { expect, test } from 'vitest';
import { openTestNodes } from '../../canvas/test-nodes';
import { EngineError } from '../../providers/engine-error';
import { openTestEngine } from '../test-engine';
import { addCost, logOrder, readCosts, restoreCosts } from './generation-log';
import { askAndLog, countLeftWords } from './logged-words';

const answers = openTestNodes();
let kept = '';
window.desktop.tell = (name, payload) => {
  if (name === 'bought:keep') kept = String(payload);
};
answers['bought:kept'] = () => kept;
const engine = openTestEngine(answers);

test('what a crash has taken from the page’s storage is in the log again, beside what has come since', async () => {
  const engineId = 'openai';
  logOrder('one', { engineId, run: 'run' }, 1);
  const early = localStorage.getItem('vd_costs') ?? '';
  logOrder('two', { engineId, run: 'run' }, 1);
  addCost('deepseek', 0, '', '图片问答', 'three');
  const all = readCosts();

  // The page is back at one picture for the run, while `kept` has two. Both entries have the same
  // `run`, so the later one replaces the other: 2, not 3.
  localStorage.setItem('vd_costs', early);
  await restoreCosts();
  expect(readCosts()).toEqual(all);
  logOrder('two', { engineId, run: 'run' }, 1);
  expect(readCosts().map(({ n }) => n)).toEqual([2, 0]);

  // This entry has neither `run` nor `orders`, so its whole text identifies it. The added
  // millisecond sorts it last.
  localStorage.setItem('vd_costs', JSON.stringify([{ t: Date.now() + 1, engine: 'later', n: 1 }]));
  await restoreCosts();
  expect(readCosts().map(({ engine }) => engine)).toEqual([engineId, 'deepseek', 'later']);
});

test('words without a place are counted once when they have been asked for, also those that an exit cuts off', async () => {
  localStorage.removeItem('vd_costs');
  const cost = { engineId: 'openai', model: 'gpt-5', what: '每日金句' };
  const logged = () => readCosts().map(({ engine: by, n, what }) => [by, n, what].join());
  const left: string[] = [];
  const ask = (answer: () => Promise<string>) =>
    askAndLog(cost, async (id) => {
      left.push(engine.kept.get(id)?.note ?? '');
      // The question is still being asked here, so this must pass over it and leave its note
      // alone.
      await countLeftWords();
      return answer();
    });
  expect(await ask(async () => '光是空间的时间')).toBe('光是空间的时间');
  await expect(ask(() => Promise.reject(new EngineError('key', '无效')))).rejects.toThrow('无效');
  await expect(ask(() => Promise.reject(new EngineError('time-out', '超时', true)))).rejects.toThrow('超时');
  expect([logged().length, engine.kept.size]).toEqual([2, 0]);

  // The notes come back under new ids, as if left by an exit. Only the one that was sent is
  // counted, 2 + 1 = 3, but both are removed.
  engine.kept.set('asked', { note: left[0] });
  engine.kept.set('not sent yet', { note: left[1], isUnsent: true });
  await countLeftWords();
  expect([logged(), engine.kept.size]).toEqual([Array(3).fill('openai,0,每日金句'), 0]);
});
