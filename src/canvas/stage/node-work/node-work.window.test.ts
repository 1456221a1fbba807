/*
 * Drives the work on nodes through a made-up kind whose step stops at a promise that the test
 * settles by hand. Most tests start a step without awaiting it, look at the canvas while it is
 * busy, then call `answer` and await the outcome. `answer`, `oracle` and `kept` are shared, so a
 * step that gets as far as its promise takes `answer` over from the one before. The last two tests
 * do without the step and check the order of endings and the choice of outcome directly.
 */
import { beforeEach, expect, test } from 'vitest';
import { setSelection } from '../../editing/selection/selection';
import { hands } from '../../test-hands';
import { openFreshProject, openProject, openTestNodes, putNode, toasts } from '../../test-nodes';
import type { CanvasNode } from '../canvas-node';
import { clearScene } from '../clearing';
import { undo } from '../history/history';
import { nodeKind, registerNodeKind } from '../node-kinds';
import { canvasNodes, nodes } from '../node-list';
import { putCard } from '../test-canvas';
import { beginNodeWork, cancelNodeWork, followNodeWork, type OngoingWork, workOn, workOnCanvas } from './node-work';
import { newCount, outcomeOf } from './work-outcome';

openTestNodes();

const kept: [id: string, words: string][] = [];

/** The pictures that the step waits for, and what answers it. */
let answer = (_made: string[]) => {};

/** A made-up kind: its step asks a service, which takes as long as the test wants. */
registerNodeKind({
  type: 'oracle',
  build: ({ id }) => putCard(id, 0, 0, 100, 100, 'oracle'),
  write: ({ vdId: id }) => ({ id, type: 'oracle' }),
  work: {
    async step(node) {
      const work = beginNodeWork(node, { busy: '神谕正在思考' });
      // A refusal carries `ending`, ongoing work does not: that tells the two results apart.
      if ('ending' in work) return work;
      // Said before the first await, so these words are there as soon as the call returns.
      work.say('正在思考…');
      const made = await new Promise<string[]>((resolve) => {
        answer = resolve;
        // Cancelling settles the same promise with an empty list; whichever comes first counts,
        // since a promise settles once.
        work.signal.addEventListener('abort', () => resolve([]));
      });
      const isCancelled = work.signal.aborted;
      work.end(isCancelled ? '不再思考' : '想好了');
      return outcomeOf({ ...newCount(), made }, '想好了', isCancelled);
    },
    keepWords({ vdId }, words) {
      kept.push([vdId, words]);
      return '';
    },
  },
});

let oracle: CanvasNode;

beforeEach(async () => {
  openFreshProject();
  kept.splice(0);
  oracle = await putNode({ id: 'oracle', type: 'oracle' });
});

const step = (node = oracle) => nodeKind('oracle')?.work?.step?.(node);

test('a step says how it goes, keeps others away from its node, and ends with what it has made', async () => {
  const heard: string[] = [];
  const unfollow = followNodeWork(({ nodeId, words }) => heard.push(`${nodeId}: ${words}`));
  const run = step();
  expect([workOn(oracle)?.words, workOnCanvas().length]).toEqual(['正在思考…', 1]);
  // The refused step returns before it makes a promise, so `answer` still belongs to the first
  // run.
  expect(await step()).toEqual({ ending: 'refused', ids: [], message: '神谕正在思考', failed: 0 });
  expect(toasts()).toEqual(['神谕正在思考，完成后再试']);
  answer(['picture']);
  expect(await run).toEqual({ ending: 'made', ids: ['picture'], message: '想好了', failed: 0 });
  expect([workOn(oracle), kept]).toEqual([undefined, [['oracle', '想好了']]]);
  // Begin, say and end each tell once. Ending leaves `words` as they were, hence the repeated
  // line; the last words go to `keepWords` alone.
  expect(heard).toEqual(['oracle: 神谕正在思考', 'oracle: 正在思考…', 'oracle: 正在思考…']);
  unfollow();
});

test('a cancelled step ends, and the next one begins', async () => {
  const run = step();
  // The result tells whether the node exists, not whether anything was cancelled.
  expect([cancelNodeWork('oracle'), cancelNodeWork('nobody')]).toEqual([true, false]);
  expect(await run).toMatchObject({ ending: 'cancelled', ids: [] });
  const next = step();
  answer(['picture']);
  expect(await next).toMatchObject({ ending: 'made' });
});

test('work finds its node when that is deleted and back, or made anew', async () => {
  const run = step();
  const work = workOn(oracle) as OngoingWork;
  setSelection([oracle]);
  hands.press('Delete');
  expect([work.node(), workOnCanvas()]).toEqual([undefined, []]);
  await undo();
  expect([work.node(), workOnCanvas()]).toEqual([canvasNodes()[0], [work]]);

  oracle.destroy();
  nodes.splice(0);
  const rebuilt = await putNode({ id: 'oracle', type: 'oracle' });
  // The work holds the node's id and looks it up at each call, so it finds the new object.
  expect([work.node(), workOn(rebuilt)]).toEqual([rebuilt, work]);
  answer([]);
  expect(await run).toMatchObject({ ending: 'nothing' });
});

test('in another project nothing is known of it; back in its own, its node shows it again', async () => {
  const run = step();
  clearScene();
  openProject('公寓');
  // A copy of the project has nodes of the same ids.
  const copy = await putNode({ id: 'oracle', type: 'oracle' });
  expect([workOn(copy), workOnCanvas()]).toEqual([undefined, []]);
  // Looks only among the open project's work, so the step begun in the other one runs on and still
  // ends as made.
  cancelNodeWork('oracle');
  clearScene();
  openProject('别墅');
  oracle = await putNode({ id: 'oracle', type: 'oracle' });
  expect(workOn(oracle)?.words).toBe('正在思考…');
  clearScene();
  openProject('公寓');
  answer(['picture']);
  expect(await run).toMatchObject({ ending: 'made', ids: ['picture'] });
  // The step ended while its project was closed: `node()` gave nothing, so no last words were
  // kept.
  expect(kept).toEqual([]);
});

test('what still follows of a cancelled step says nothing of the next one', () => {
  const begin = () => beginNodeWork(oracle, { busy: '' }) as OngoingWork;
  const first = begin();
  first.end('已取消');
  first.end('已取消 · 已完成 1');
  const second = begin();
  // The second ending still counted, as no newer work had begun. This one comes after `second`, so
  // its words are dropped and `second` stays active.
  first.end('已取消 · 已完成 2');
  expect(workOn(oracle)).toBe(second);
  second.end('完成');
  expect(kept.map(([, words]) => words)).toEqual(['已取消', '已取消 · 已完成 1', '完成']);
});

test.each([
  ['made', { made: ['a'], waiting: ['b'], failed: 1 }, ['a']],
  ['waiting', { made: [], waiting: ['b'], failed: 1 }, ['b']],
  ['nothing', { made: [], waiting: [], failed: 1 }, []],
])('what has come counts most: %s', (ending, count, ids) => {
  expect(outcomeOf(count, '')).toEqual({ ending, ids, message: '', failed: 1 });
  // Cancelled work names only what was made: the waiting row gives no ids here, not `b`.
  expect(outcomeOf(count, '', true)).toMatchObject({ ending: 'cancelled', ids: count.made });
});
