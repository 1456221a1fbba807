/*
 * Pins down how a graph is ordered and run: which ids count, where each node comes, and what a
 * failure, a manual node, a circle or a stop does to the rest. Nodes and edges are built from
 * short strings, and `execute` is a stub, so no canvas is needed.
 */
import { expect, test, vi } from 'vitest';
import { type DagNode, internalDependencies, normalizeScope, runDag, topologicalOrder } from './dag';

const nodes = (...ids: string[]): DagNode[] => ids.map((id) => ({ id }));
/** `A>B` leads from A to B. */
const edges = (...lines: string[]) =>
  lines.map((line) => {
    const [from = '', to = ''] = line.split('>');
    return { from, to };
  });

// In the second case A and X wait for nothing and come first, in the order of the ids. A then
// frees B, which is put after X, and B frees C: `AXBC`, though C was listed first.
test.each([
  ['each after those that it works from', ['D', 'C', 'B', 'A'], ['A>B', 'A>C', 'B>D', 'C>D'], 'ABCD'],
  ['what comes free later runs later', ['C', 'A', 'X', 'B'], ['A>B', 'B>C'], 'AXBC'],
  [
    'a line to itself, a second one and one from elsewhere hold nothing up',
    ['A', 'B'],
    ['A>A', 'A>B', 'A>B', 'Z>A'],
    'AB',
  ],
  ['each once', ['A', 'A', 'B'], [], 'AB'],
])('%s', (_, ids, lines, order) => {
  expect(topologicalOrder(ids, edges(...lines))).toMatchObject({ order: [...order], cycles: [] });
});

test('lists from elsewhere can have holes', () => {
  // The order is that of the ids, not of the nodes. `Z` names no node, the second `B` is dropped,
  // and an empty id never counts as known.
  expect(normalizeScope(['B', 'Z', 'B', ''], [null as never, { id: '' }, ...nodes('A', 'B')])).toEqual(['B']);
  expect(normalizeScope(null, undefined)).toEqual([]);
  // Every id has an entry in both maps, with an empty list where nothing is linked.
  const { incoming, outgoing } = internalDependencies(['A', 'B'], [null as never, ...edges('A>B')]);
  expect([[...incoming], [...outgoing]]).toEqual([
    [
      ['A', []],
      ['B', ['A']],
    ],
    [
      ['A', ['B']],
      ['B', []],
    ],
  ]);
});

test('what goes in a circle is not begun', async () => {
  const execute = vi.fn();
  const run = runDag({
    nodes: nodes('A', 'B', 'C'),
    nodeIds: ['A', 'B', 'C'],
    edges: edges('A>B', 'B>A', 'B>C'),
    execute,
  });
  // C is not in the circle but waits for B, which never comes free, so it is named too. The check
  // precedes the first node, hence no call of `execute`.
  await expect(run).rejects.toThrow('工作流存在循环依赖，无法自动运行：A、B、C');
  expect(execute).not.toHaveBeenCalled();
});

test('what one node lacks keeps only those from running that follow it', async () => {
  const told: string[] = [];
  const outcome = await runDag({
    nodes: [
      { id: 'mark', executionMode: 'manual', manualReason: '请先标记' },
      ...nodes('render', 'book', 'bad', 'good', 'next'),
    ],
    nodeIds: ['mark', 'render', 'book', 'bad', 'good', 'next'],
    edges: edges('mark>render', 'render>book', 'good>next'),
    execute({ id }, { previous }) {
      // Rejects with a bare number, not an `Error`: the message is then its text, `402`.
      if (id === 'bad') return Promise.reject(402);
      // An object's fields go into the result; a string, as for `good`, leaves a plain success
      // without a message.
      return id === 'next' ? { message: `after ${previous.good?.status}`, status: 'success', pages: 3 } : id;
    },
    onEvent: ({ index, total, node }) => told.push(`${index + 1}/${total} ${node.id}`),
  });
  // `mark`, `bad` and `good` wait for nothing; `render`, `next` and `book` follow as they come
  // free. `book` is held up by `render`, itself only skipped, so a blocker reaches down the whole
  // chain. `ok` is false because of `bad`: waiting and skipped nodes alone would leave it true.
  expect(outcome).toEqual({
    ok: false,
    cancelled: false,
    order: ['mark', 'bad', 'good', 'render', 'next', 'book'],
    results: {
      mark: { nodeId: 'mark', status: 'waiting', message: '请先标记' },
      render: { nodeId: 'render', status: 'skipped', message: '上游 mark 未成功（waiting）' },
      book: { nodeId: 'book', status: 'skipped', message: '上游 render 未成功（skipped）' },
      bad: { nodeId: 'bad', status: 'failed', message: '402' },
      good: { nodeId: 'good', status: 'success' },
      next: { nodeId: 'next', status: 'success', message: 'after success', pages: 3 },
    },
    summary: { total: 6, success: 2, failed: 1, waiting: 1, skipped: 2, cancelled: 0 },
  });
  // Nodes that were skipped or left waiting have their event as well.
  expect(told).toEqual(['1/6 mark', '2/6 bad', '3/6 good', '4/6 render', '5/6 next', '6/6 book']);
});

test('a stop lets the node end that runs, and begins no other', async () => {
  const onEvent = vi.fn();
  const done: string[] = [];
  const outcome = await runDag({
    nodes: nodes('A', 'B', 'C'),
    nodeIds: ['A', 'B', 'C'],
    execute: async ({ id }) => void done.push(id),
    onEvent,
    // False before A, when `done` is still empty, and true before B, which ends the loop.
    shouldStop: () => done.length === 1,
  });
  // B and C still get a result, `cancelled`, but no event.
  expect([done, onEvent.mock.calls.length]).toEqual([['A'], 1]);
  expect(outcome).toMatchObject({ ok: false, cancelled: true, summary: { total: 3, success: 1, cancelled: 2 } });
  expect(outcome.results.C).toEqual({ nodeId: 'C', status: 'cancelled', message: '群组运行已取消' });
  // With nothing to run, nothing has failed, so the outcome is `ok`.
  expect(await runDag({})).toMatchObject({ ok: true, cancelled: false, order: [], summary: { total: 0 } });
});
