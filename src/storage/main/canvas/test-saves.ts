import type { CanvasDiff, CanvasState, NodeRecord } from '../../../contract/canvas-state';
import { canvasOf, card, change, changed } from './test-canvas';

/** For tests: one save of an endless series that follows from its seed alone. */
interface TestSave {
  /** What the canvas is after it. Its number stands in the state itself. */
  after: CanvasState;
  /** Without a difference the whole state is saved. */
  diff?: CanvasDiff;
  compactsFirst: boolean;
}

/** The number of the save that a state came from; 0 before the first. */
export function saveNumber(state: CanvasState | null): number {
  return Number(state?.materials.save ?? 0);
}

/** Moves, removes, puts back and adds cards; often after a compaction; now and then a whole state or a very long line. */
export function nextSave(seed: number, state: CanvasState | null): TestSave {
  const save = saveNumber(state) + 1;
  const random = randomNumbers(seed * 1_000_003 + save);
  const upTo = (limit: number) => Math.floor(random() * limit);
  const anyCard = (): NodeRecord => ({ ...card(`n${upTo(20)}`, upTo(1000)), label: '图'.repeat(upTo(300)) });
  const meta = { materials: { save }, currentRoom: ['', '客厅', '卧室'][upTo(3)] ?? '' };
  if (!state || random() < 0.03) {
    const nodes = new Map(Array.from({ length: 12 }, anyCard).map((node) => [node.id, node]));
    return { after: { ...canvasOf(...nodes.values()), ...meta }, compactsFirst: false };
  }
  const nodeUpserts = [anyCard(), anyCard()];
  if (random() < 0.02) nodeUpserts.push({ ...anyCard(), label: '长'.repeat(45_000) });
  const edge = { id: `e${upTo(5)}`, from: `n${upTo(20)}`, to: `n${upTo(20)}`, port: 'image', role: '' };
  const diff = change({
    nodeUpserts,
    nodeDeletes: [`n${upTo(20)}`, `n${upTo(20)}`],
    edgeUpserts: [edge],
    edgeDeletes: [`e${upTo(5)}`],
    meta,
  });
  const ids = changed(state, diff).nodes.map(({ id }) => id);
  // One of them goes to another place, as after an undo.
  const [moved = ''] = ids.splice(upTo(ids.length), 1);
  if (random() < 0.3) diff.nodeOrder = [[ids[upTo(ids.length + 1) - 1] ?? '', moved]];
  return { after: changed(state, diff), diff, compactsFirst: random() < 0.3 };
}

export function randomNumbers(seed: number): () => number {
  let state = seed >>> 0;
  return () => {
    state = (state + 0x6d2b79f5) >>> 0;
    let mixed = Math.imul(state ^ (state >>> 15), state | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}
