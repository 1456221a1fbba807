/*
 * Lets a simulated designer do random deeds on a canvas and checks that the canvas, its saved form
 * and the undo history keep agreeing. The first test closes and reopens one project from the disk
 * between deeds. The second has two projects with records of unknown kinds, and adds failing
 * writes, project switches, restored versions and pages that end without a save. Both finish with
 * `expectAllSame` and `expectUndoToLeadTo`, which need to know the content that the undo steps go
 * back to. That is why `beginning` and `beginnings` are set anew when a canvas opens with a fresh
 * history.
 */
import fc from 'fast-check';
import { expect, test, vi } from 'vitest';
import { discardNodes } from '../../canvas/editing/history/detached';
import { afterMutation, followMutations } from '../../canvas/stage/after-mutation';
import { historyDepth, pushUndo } from '../../canvas/stage/history/history';
import { projectScope } from '../../canvas/stage/project-scope';
import { selection } from '../../canvas/stage/selection';
import { hands } from '../../canvas/test-hands';
import type { CanvasState } from '../../contract/canvas-state';
import { clonePlain } from '../../contract/plain';
import type { ProjectRecord } from '../../contract/projects';
import { request } from '../../desktop/seam';
import { isWorkedOn } from '../../shell/lasting-work';
import { flushProjectStateForSwitch } from '../projects/letting-go';
import { restoreVersion } from '../versions/restore-version';
import { serialize } from './canvas-state';
import { closeCanvas, openOnCanvas } from './loading';
import { forgetProjectState } from './project-cache';
import { saveCanvasNow, saveOpenProject } from './saving';
import { content, contentOf, pile } from './test-content';
import { act, deeds, openDesigner, rest, tryMany } from './test-designer';

const disk = await openDesigner();
// Every edge that the graph refuses is logged.
vi.spyOn(console, 'warn').mockImplementation(() => {});

/**
 * The shown size has the proportions of the original: 612 to 408 is 6 to 4.
 */
const picture = (id: string, x: number, y: number) => ({ id, type: 'image', x, y, w: 612, h: 408, ow: 6, oh: 4 });
const generator = (id: string, x: number, y: number) => ({ id, type: 'generator', x, y });
const edge = (id: string, from: string, to: string, port: string) => ({ id, from, to, port, role: 'flow' });

/**
 * `a` leads into both generators, `g` leads to `b`, which also names it as its source, and `c` has
 * no edge. Deeds thus meet linked and lone nodes alike.
 */
const start: CanvasState = {
  version: 3,
  rooms: {},
  materials: {},
  stage: { x: 20, y: 20, scale: 0.1 },
  edges: [edge('ag', 'a', 'g', 'structure'), edge('gb', 'g', 'b', 'source'), edge('ah', 'a', 'h', 'style')],
  nodes: [
    picture('a', 0, 0),
    generator('g', 800, 0),
    { ...picture('b', 1600, 0), source: 'g' },
    picture('c', 0, 900),
    generator('h', 800, 900),
  ],
};

/** Once all has come that was on its way, the canvas, what would be saved and what is on the disk are the same. */
async function expectAllSame(project: ProjectRecord): Promise<void> {
  // Has to come first: what is still on its way could change the canvas between the save and the
  // comparison.
  await rest(project);
  expect(await saveCanvasNow()).toBe(true);
  const stored = await disk.read(project);
  // The serialized state may hold live objects of the nodes, while the disk gives plain data, so a
  // plain copy is compared.
  expect(stored).toEqual(clonePlain(serialize()));
  expect(contentOf(stored)).toEqual(content());
  // A record without `stack` counts as 0. The sort is stable, so records of the same height stay
  // in their stored order. Ids that are not in the pile are then left out, and the rest has to be
  // in the order of the pile.
  const height = ({ stack }: CanvasState['nodes'][number]) => Number(stack ?? 0);
  const piled = stored.nodes.toSorted((one, other) => height(one) - height(other)).map(({ id }) => id);
  expect(piled.filter((id) => pile().includes(id))).toEqual(pile());
}

async function expectUndoToLeadTo(beginning: unknown, project: ProjectRecord): Promise<void> {
  // A second click has opened a picture, which has the keys.
  hands.press('Escape');
  const end = content();
  // Read once, before the first undo, as the number shrinks on the way. The same number of redos
  // has to lead back to `end`.
  const depth = historyDepth().undo;
  for (let step = 0; step < depth; step += 1) {
    hands.press('Ctrl+z');
    await rest(project);
  }
  expect(content()).toEqual(beginning);
  await expectAllSame(project);
  for (let step = 0; step < depth; step += 1) {
    hands.press('Ctrl+y');
    await rest(project);
  }
  expect(content()).toEqual(end);
  await expectAllSame(project);
}

test('whatever a designer does, the canvas is what is saved, comes back as it was, and can be undone and redone', async () => {
  await tryMany(deeds('reopen'), async (chosen) => {
    const project = await disk.project('别墅', start);
    await openOnCanvas(project);
    let beginning = content();
    for (const deed of chosen) {
      await act(deed, project);
      if (deed.do === 'save') await expectAllSame(project);
      if (deed.do !== 'reopen') continue;
      await rest(project);
      expect(await flushProjectStateForSwitch()).toBe(true);
      // Taken after the flush and compared after canvas, cached state and disk have let go of the
      // project, so what comes back can stem from nothing but what was stored.
      const left = [content(), pile()];
      closeCanvas();
      forgetProjectState(project);
      await disk.forget(project);
      await openOnCanvas(project);
      expect([content(), pile()]).toEqual(left);
      // From here on, the undo steps are expected to end at the reopened canvas, not at the one
      // before.
      beginning = content();
    }
    await expectAllSame(project);
    await expectUndoToLeadTo(beginning, project);
  });
});

/** Between the records that this version can show lie some that it cannot, or not any more. */
const strange: CanvasState = {
  ...start,
  edges: [
    edge('x1', 'a', 'future', 'beam'),
    ...start.edges,
    edge('x2', 'c', 'b', 'beam'),
    edge('x3', 'a', 'broken', 'style'),
  ],
  nodes: [
    { id: 'future', type: 'hologram', layers: [1, { z: null }] },
    ...start.nodes.slice(0, 2),
    { id: 'broken', type: 'generator' },
    ...start.nodes.slice(2),
    { ...picture('lost', 800, 1800), src: 'content-gone.png' },
  ],
};

/** Two projects, of which one is open. */
interface Work {
  open: ProjectRecord;
  other: ProjectRecord;
  /** Where all undo steps of each project lead. */
  beginnings: Map<ProjectRecord, unknown>;
  /** What was on each canvas when it was left. */
  left: Map<ProjectRecord, unknown>;
  /**
   * The id of the version kept last; a later one takes its place. A project has no entry until one
   * was made.
   */
  versions: Map<ProjectRecord, string>;
}

/** Whatever has been on a canvas since the run began. */
const seen = new Set<string>();
/**
 * Kept as text, because a set would take two equal arrays for different ones.
 */
const look = () => seen.add(JSON.stringify(content()));
followMutations('save', look);

async function openAgain(work: Work, isForgotten: boolean): Promise<void> {
  if (isForgotten) forgetProjectState(work.open);
  await openOnCanvas(work.open);
  // If the project still has undo steps after it was opened, they lead further back, and the
  // earlier beginning stays valid.
  if (historyDepth().undo === 0) work.beginnings.set(work.open, content());
  look();
}

/**
 * `by` chooses the way: odd closes the canvas first, a multiple of 3 also drops the cached state.
 * So 3 does both, 4 neither. When the save fails, the project stays open and the deed ends there.
 */
async function switchProject(work: Work, by: number): Promise<void> {
  // With the pictures that are on their way.
  if (!(await saveOpenProject())) return;
  work.left.set(work.open, content());
  [work.open, work.other] = [work.other, work.open];
  if (by % 2) closeCanvas();
  await openAgain(work, by % 3 === 0);
  expect(content()).toEqual(work.left.get(work.open));
}

const TROUBLES: Record<string, (work: Work, by: number) => unknown> = {
  'switch project': switchProject,
  async 'there and back'(work, by) {
    await switchProject(work, by);
    await switchProject(work, by + 1);
  },
  // Nothing is saved first, so the last edits may be gone. What comes back must still be a state
  // that was once on the canvas as a whole, not a mixture of two.
  async 'page ends'(work, by) {
    closeCanvas();
    // What the page has sent is still carried out.
    await rest(work.open);
    if (by % 2) await disk.forget(work.open);
    await openAgain(work, true);
    expect([...seen]).toContain(JSON.stringify(content()));
  },
  'save all': () => void saveCanvasNow({ full: true }),
  /** As when more nodes are deleted than an undo step keeps. */
  'delete thousands'() {
    if (isWorkedOn(projectScope())) return;
    pushUndo();
    discardNodes(new Set(selection().map(({ vdId }) => vdId)));
    afterMutation();
  },
  async 'keep version'({ open, versions }) {
    const kept = await request('version:create', { projectPath: open.path, label: '' });
    if (kept.ok) versions.set(open, kept.meta.id);
  },
  async 'restore version'(work) {
    const version = work.versions.get(work.open);
    // The restore may meet a fate that makes it fail, which is no fault of the run. The checks
    // afterwards count.
    if (version) await restoreVersion(work.open, version).catch(() => null);
  },
};

/** What becomes of the requests that write, in turn: how long each takes, and whether it fails before or after its work. */
const fate = { delay: fc.nat(20), fails: fc.constantFrom('no', 'no', 'no', 'before', 'after') };
const fates = fc.array(fc.record(fate, { noNullPrototype: true }), { minLength: 1, maxLength: 20 });

/**
 * Writes use up the fates in turn, beginning again at the end. With 'before' and 'no', the first
 * write fails, the second passes and the third fails. The counter moves where a write fails
 * beforehand or when its work is done. It is read again after the delay, as another write may have
 * moved it meanwhile.
 */
function meetFates(fates: readonly { delay: number; fails: string }[]): void {
  let writes = 0;
  // Takes in every request whose name begins with `canvas:save`, such as `canvas:saveDiff`.
  // Reading and keeping a version go through untouched.
  const isWriting = (name: string) => /^(canvas:save|version:restore)/.test(name);
  const next = () => fates[writes % fates.length] ?? { delay: 0, fails: 'no' };
  disk.before = async (name) => {
    if (!isWriting(name)) return;
    await new Promise((resolve) => setTimeout(resolve, next().delay));
    if (next().fails !== 'before') return;
    writes += 1;
    throw new Error('失败');
  };
  disk.after = (name) => {
    if (!isWriting(name)) return;
    const { fails } = next();
    writes += 1;
    if (fails === 'after') throw new Error('失败');
  };
}

test('with failed saves, restored versions, other projects and a page that ends, nothing is lost or mixed up', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  await tryMany(fc.tuple(deeds(...Object.keys(TROUBLES)), fates), async ([chosen, fates]) => {
    const [open, other] = [await disk.project('别墅', strange), await disk.project('公寓', strange)];
    const work: Work = { open, other, beginnings: new Map(), left: new Map(), versions: new Map() };
    // The set outlives a run, and states of an earlier one would let a wrong canvas pass.
    seen.clear();
    await openAgain(work, false);
    // The other project has not been open yet, but both start from the same record, so its content
    // is known already.
    work.left.set(other, content());
    meetFates(fates);
    for (const deed of chosen) {
      await act(deed, work.open);
      look();
      // An ordinary deed has no entry here and is done with `act` alone.
      await TROUBLES[deed.do]?.(work, deed.by);
    }
    // What is under way still meets its fate. Then the hooks are emptied, because the last checks
    // need saves that succeed.
    await rest(work.open);
    disk.before = () => {};
    disk.after = () => {};
    await expectAllSame(work.open);
    await expectUndoToLeadTo(work.beginnings.get(work.open), work.open);
  });
});
