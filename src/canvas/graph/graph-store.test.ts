/*
 * Checks the edge store from two sides. Fixed cases pin down the refusal texts, the saved fields,
 * loading and the removal of nodes; a property test then runs random steps against both the store
 * and a plain list that applies the same rules by brute force. After each step the edges must
 * match in content and order, and the store's indexes must equal what a walk over its edges gives.
 * Node ids carry their kind, so one string is enough to describe a node.
 */
import fc from 'fast-check';
import { expect, test, vi } from 'vitest';
import { failureText } from '../../contract/plain';
import { NODE_DEFS } from './core';
import { GraphStore } from './graph-store';

/** A store with nodes named like their kinds: `image2` is an image. */
function storeOf(...ids: string[]): GraphStore {
  const store = new GraphStore();
  store.syncNodes(ids.map(nodeOf));
  return store;
}

function nodeOf(id: string): { id: string; type: string } {
  // Only digits at the end are cut off: `collapsed3` becomes `collapsed`, which is looked up in
  // `NODE_DEFS`.
  return { id, type: id.replace(/\d+$/, '') };
}

/** What came of it: the new edge's id, null, or the reason against it. */
function outcome(run: () => string | null): string | null {
  // Turning a thrown refusal into its text lets one comparison cover an id, null and an error
  // alike.
  try {
    return run();
  } catch (refusal) {
    return failureText(refusal);
  }
}

// Several rows fix the order of the checks. An unknown node joined to itself is reported as a self
// connection, and a repeated edge on a full port as a full port, not as null.
test.each([
  ['no port', { from: 'image', to: 'generator' }, 'structure'],
  ['a named port', { from: 'image', to: 'generator', port: 'style' }, 'style'],
  ['no end', { from: 'image', to: '' }, '连线缺少起点或终点'],
  ['nothing', null, '连线缺少起点或终点'],
  ['one unknown node twice', { from: 'x', to: 'x' }, '不能连接节点自身'],
  ['an unknown node', { from: 'image', to: 'x' }, '连线引用了不存在的节点'],
  ['an unknown port', { from: 'image', to: 'generator', port: 'result' }, '端口类型不兼容'],
  ['a port of another type', { from: 'image', to: 'generator', port: 'light' }, '端口类型不兼容'],
  ['a full port', { from: 'param', to: 'generator', port: 'params' }, '输入端口已满'],
  ['the way back', { from: 'image2', to: 'generator' }, '连接会形成循环'],
  ['an edge that is there', { from: 'image', to: 'material', port: 'reference' }, null],
])('an edge with %s', (_, edge, expected) => {
  const store = storeOf('image', 'image2', 'generator', 'param', 'material');
  store.addEdge({ from: 'param', to: 'generator', port: 'params' });
  store.addEdge({ from: 'generator', to: 'image2' });
  // `reference` of a material takes up to four edges, so repeating this one gets past the check
  // for a full port and comes back as null.
  store.addEdge({ from: 'image', to: 'material' });
  const before = store.serialize();

  const result = outcome(() => store.addEdge(edge));
  const added = store.serialize().slice(before.length);
  // An accepted edge is judged by the port it landed on, a refused or repeated one by its outcome.
  // New edges are appended, so everything past the old length is new.
  expect(added.length ? added[0]?.port : result).toBe(expected);
  expect(store.serialize().slice(0, before.length)).toEqual(before);
});

test('edges keep their given ids and are saved in five fields, whatever is drawn for them', () => {
  const store = storeOf('image', 'image2', 'generator');
  const given = { id: 'e1', from: 'image', to: 'generator', port: 'style', role: 'style' };
  expect(store.addEdge(given)).toBe('e1');
  // Whatever is hung on a stored edge must stay out of the saved record, since `serialize` picks
  // its fields by name.
  Object.assign(store.edges.get('e1') ?? {}, { line: {} });
  // A damaged file can give two edges one id.
  const other = store.addEdge({ ...given, from: 'image2', port: 'structure' });
  // The number starts at the count of stored edges, 1 here, and the last part is the time in base
  // 36.
  expect(other).toMatch(/^edge-1-[a-z0-9]+$/);
  expect(store.serialize()).toEqual([
    given,
    { id: other, from: 'image2', to: 'generator', port: 'structure', role: 'style' },
  ]);
});

test('loading replaces the edges, skips what is refused and says so', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const store = storeOf('image', 'generator', 'generator2');
  store.addEdge({ from: 'image', to: 'generator' });
  const good = { id: 'e1', from: 'image', to: 'generator2', port: 'structure', role: 'flow' };
  const bad = { ...good, id: 'e2', to: 'gone' };
  // The refused edge comes first, so the good one is stored only if loading goes on after a
  // refusal.
  store.load([bad, good]);
  expect(store.serialize()).toEqual([good]);
  // The loaded edge ends at `generator2`, so a count left over from before loading would show
  // here.
  expect(store.inputCount('generator', 'structure')).toBe(0);
  expect(warn.mock.calls).toEqual([['[graph] 跳过非法连线', bad, '连线引用了不存在的节点']]);
  warn.mockRestore();
});

test('a node without a type, or twice, is refused or leaves', () => {
  const store = storeOf('image', 'generator');
  store.addEdge({ from: 'image', to: 'generator' });
  expect(outcome(() => store.addNode(nodeOf('image')))).toBe('节点 id 重复：image');
  expect(outcome(() => store.addNode({ id: '', type: 'image' }))).toBe('节点缺少 id');
  // A record without a type counts as absent, so the image leaves and takes its edge along.
  store.syncNodes([{ id: 'image' }, nodeOf('generator')]);
  expect(store.stats()).toEqual({ nodes: 1, edges: 0 });
});

/**
 * The four collapsed cards take and give on every named port below without limit, which lets long
 * chains form and cycles be attempted.
 */
const ids = [
  'image1',
  'generator1',
  'generator2',
  'tool1',
  'param1',
  'collapsed1',
  'collapsed2',
  'collapsed3',
  'collapsed4',
];
const ports = ['', 'structure', 'style', 'image', 'reference', 'media', 'params', 'source'];
const id = fc.constantFrom(...ids);
/**
 * Connecting outweighs the rest, so graphs grow before they are cut. A cut may point past the end
 * of the list, and at most three of the nine nodes are missing after a `keep`.
 */
const step = fc.oneof(
  {
    weight: 20,
    arbitrary: fc.record({ do: fc.constant('connect'), from: id, to: id, port: fc.constantFrom(...ports) }),
  },
  { weight: 2, arbitrary: fc.record({ do: fc.constant('cut'), at: fc.nat(20) }) },
  { weight: 1, arbitrary: fc.record({ do: fc.constant('keep'), ids: fc.subarray(ids, { minLength: 6 }) }) },
);

test('whatever is connected, cut and deleted, the store agrees with a plain list of edges', () => {
  fc.assert(
    fc.property(fc.array(step, { maxLength: 60, size: 'max' }), (steps) => {
      const store = storeOf(...ids);
      const model = new PlainGraph(ids);
      for (const now of steps) {
        if ('from' in now) {
          const result = outcome(() => store.addEdge(now));
          // The list cannot know a new id, so it is handed the store's answer. If the store
          // refuses what the list accepts, this line still passes, and the comparison of all edges
          // below fails.
          expect(result).toEqual(model.connect(now.from, now.to, now.port, result));
        } else if ('ids' in now) {
          // Nodes that left in an earlier step can return here, without their former edges.
          store.syncNodes(now.ids.map(nodeOf));
          model.keep(now.ids);
        } else {
          const edge = model.edges[now.at];
          expect(store.removeEdge(edge?.id ?? 'none')).toBe(!!edge);
          model.edges.splice(now.at, 1);
        }
        // The role is dropped because the plain list does not keep one.
        expect(store.serialize().map(({ role, ...edge }) => edge)).toEqual(model.edges);
        expectBookkeeping(store);
      }
    }),
    { numRuns: 150 },
  );
});

/** The rules of the graph without any bookkeeping: every question walks the whole list. */
class PlainGraph {
  edges: { id: string; from: string; to: string; port: string }[] = [];

  constructor(private nodes: string[]) {}

  keep(nodes: string[]): void {
    this.nodes = nodes;
    this.edges = this.edges.filter((edge) => nodes.includes(edge.from) && nodes.includes(edge.to));
  }

  /** Answers what the store has to answer; a new edge takes over the id that the store gave it. */
  connect(from: string, to: string, named: string, newId: string | null): string | null {
    // The checks stand in the same order as in `addEdge`, because an edge can break several rules
    // and the first reason is compared.
    if (from === to) return '不能连接节点自身';
    if (!this.nodes.includes(from) || !this.nodes.includes(to)) return '连线引用了不存在的节点';
    const inputs = NODE_DEFS[nodeOf(to).type]?.inputs ?? [];
    const input = named ? inputs.find((port) => port.id === named) : inputs[0];
    const fits = NODE_DEFS[nodeOf(from).type]?.outputs.some((port) => port.type === input?.type);
    if (!input || !fits) return '端口类型不兼容';
    const present = this.edges.filter((edge) => edge.to === to && edge.port === input.id);
    if (present.length >= (input.max ?? 1)) return '输入端口已满';
    if (this.leads(to, from)) return '连接会形成循环';
    if (present.some((edge) => edge.from === from)) return null;
    this.edges.push({ id: newId ?? 'missing', from, to, port: input.id });
    return newId;
  }

  /**
   * The recursion needs no record of visited nodes: `connect` asks here before it adds an edge, so
   * the list stays free of cycles and each path ends.
   */
  private leads(from: string, to: string): boolean {
    return this.edges.some((edge) => edge.from === from && (edge.to === to || this.leads(edge.to, to)));
  }
}

function expectBookkeeping(store: GraphStore): void {
  const edges = store.serialize();
  for (const node of store.nodes.keys()) {
    expect([...(store.outgoing.get(node) ?? [])]).toEqual(
      edges.filter((edge) => edge.from === node).map(({ id }) => id),
    );
    expect([...(store.incoming.get(node) ?? [])]).toEqual(edges.filter((edge) => edge.to === node).map(({ id }) => id));
  }
  // Ports without edges get no entry, so the store has to delete a count that falls to zero
  // instead of keeping a 0.
  const counts: Record<string, number> = {};
  for (const { to, port } of edges) counts[`${to}|${port}`] = (counts[`${to}|${port}`] ?? 0) + 1;
  expect(Object.fromEntries(store.inputCounts)).toEqual(counts);
}
