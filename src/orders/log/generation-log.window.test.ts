import { expect, test } from 'vitest';
import { openTestNodes } from '../../canvas/test-nodes';
import { addCost, logOrder, readCosts, restoreCosts } from './generation-log';

const answers = openTestNodes();
let kept = '';
window.desktop.tell = (name, payload) => {
  if (name === 'bought:keep') kept = String(payload);
};
answers['bought:kept'] = () => kept;

test('what a crash has taken from the page’s storage is in the log again, beside what has come since', async () => {
  const engineId = 'openai';
  logOrder('one', { engineId, run: 'run' }, 1);
  const early = localStorage.getItem('vd_costs') ?? '';
  logOrder('two', { engineId, run: 'run' }, 1);
  addCost('deepseek', 0, '', '图片问答', 'three');
  const all = readCosts();

  localStorage.setItem('vd_costs', early);
  await restoreCosts();
  expect(readCosts()).toEqual(all);
  logOrder('two', { engineId, run: 'run' }, 1);
  expect(readCosts().map(({ n }) => n)).toEqual([2, 0]);

  localStorage.setItem('vd_costs', JSON.stringify([{ t: Date.now() + 1, engine: 'later', n: 1 }]));
  await restoreCosts();
  expect(readCosts().map(({ engine }) => engine)).toEqual([engineId, 'deepseek', 'later']);
});
