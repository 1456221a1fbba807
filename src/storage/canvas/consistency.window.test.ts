/*
 * Plays random lists of edits, undos, saves, restores and project switches on two projects while
 * requests are slow or fail, and then compares the canvas with the disk. `desktop` stands between
 * both: its `before` and `after` hooks delay or break the requests, and its `disk` map holds what
 * was written. `left` remembers what each project had when it was left, as far as that is known.
 * Once the steps are done, the hooks are emptied, a last flush has to succeed, and both projects
 * are opened again for the comparison.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { afterMutation } from '../../canvas/engine/after-mutation';
import { redo, undo } from '../../canvas/engine/history/history';
import { nodes } from '../../canvas/engine/node-list';
import { projectScope } from '../../canvas/engine/project-scope';
import { graphStore } from '../../canvas/graph/open-graph';
import { deleteNodes } from '../../canvas/nodes/history/deletion';
import type { CanvasState } from '../../contract/canvas-state';
import { flushProjectStateForSwitch } from '../projects/letting-go';
import { restoreVersion } from '../versions/restore-version';
import { serialize } from './canvas-state';
import { openOnCanvas } from './loading';
import { forgetProjectState } from './project-cache';
import { restoreState } from './restoring';
import { isCanvasDirty } from './save-status';
import { saveCanvasNow } from './saving';
import { canvasOf, card, openTestStorage, projectOf, putCard, removeCard } from './test-storage';

const desktop = openTestStorage();
const projects = [projectOf('a'), projectOf('b')] as const;

/** What the main process does with a request: how long it takes, and whether it fails before or after its work. */
const outcome = fc.record({
  delay: fc.integer({ min: 0, max: 3 }),
  fails: fc.constantFrom('no', 'no', 'before', 'after'),
});

/**
 * A name that stands there more than once is drawn more often: 'save' comes up 3 times in 18,
 * 'redo' once. `at` serves as node index, position, waiting time and, by being odd or even, as the
 * choice whether a save is awaited.
 */
const step = fc.record({
  do: fc.constantFrom(
    ...['add', 'remove', 'move', 'connect', 'delete', 'delete', 'undo', 'undo', 'redo'],
    ...['save', 'save', 'save', 'full save', 'pause', 'switch', 'switch unsaved', 'restore', 'version'],
  ),
  at: fc.nat(9),
});

/** The content of a canvas in its order. */
const content = ({ nodes, edges }: CanvasState) => [
  ...nodes.map(({ id, x }) => `${id}:${x}`),
  ...edges.map(({ id, from, to }) => `${id}:${from}>${to}`),
];

/**
 * Random picks often ask for an edge that is refused. That must not end the run, so the refusal is
 * swallowed and the step goes on like any other edit.
 */
function connect(from: string | undefined, to: string | undefined): void {
  try {
    graphStore().addEdge({ from, to });
  } catch {
    // The graph allows one edge into each picture, and no circle.
  }
}

/**
 * Steps that change the canvas directly, so the test itself has to call `afterMutation` behind
 * them. Undo, redo and restore are left out.
 */
const EDITS = ['add', 'remove', 'move', 'delete', 'connect'];

/**
 * Different from what the projects start with: `n0` lies elsewhere, and no other step makes a
 * `v0`. A restored version can thus be told from the rest.
 */
const version = canvasOf([card('n0', 5), card('v0')]);

test('after any edits, saves, restores, switches and failures, disk, memory and canvas agree', async () => {
  await fc.assert(
    fc.asyncProperty(
      fc.array(step, { maxLength: 40, size: 'max' }),
      fc.array(outcome, { minLength: 1, maxLength: 40 }),
      async (steps, outcomes) => {
        const left = new Map<string, string[]>();
        for (const project of projects) {
          desktop.disk.set(project.path, canvasOf([card('n0'), card('n1'), card('n2')]));
          left.set(project.path, ['n0:0', 'n1:0', 'n2:0']);
          forgetProjectState(project);
        }
        let request = 0;
        // The outcomes are used in turn and then from the start again: of three, the fourth
        // request gets the first. The counter moves on after a request, or here when it fails
        // before its work, so that the next one meets another outcome.
        const due = async (moment: 'before' | 'after', name: string) => {
          const { delay, fails } = outcomes[request % outcomes.length] ?? { delay: 0, fails: 'no' };
          if (moment === 'after') request++;
          else await new Promise((resolve) => setTimeout(resolve, delay));
          // Other requests are merely delayed.
          if (fails === moment && (name === 'canvas:saveDiff' || name === 'version:restore')) {
            if (moment === 'before') request++;
            throw new Error('失败');
          }
        };
        desktop.before = async (name, path) => {
          await due('before', name);
          if (name !== 'version:restore') return;
          desktop.disk.set(path, structuredClone(version));
          return { ok: true, state: version, bytes: 1, meta: {} };
        };
        desktop.after = (name) => due('after', name);

        // The disk already holds `n0` to `n2`, so the first added card is `n3`, and no id is given
        // twice in a run.
        let made = 3;
        await openOnCanvas(projects[0]);
        const start = serialize();
        for (const { do: what, at } of steps) {
          // With 3 nodes, 7 picks index 1. On an empty canvas the index is 0 and `node` is
          // undefined, which the steps below allow for.
          const node = nodes[at % Math.max(1, nodes.length)];
          if (what === 'add') putCard(`n${made++}`);
          if (what === 'remove' && node) removeCard(node.id);
          if (what === 'move') node?.sceneNode.x(at);
          if (what === 'delete' && node) deleteNodes(new Set([node.id]));
          if (what === 'connect') connect(node?.id, nodes[(at * 7 + 1) % Math.max(1, nodes.length)]?.id);
          if (what === 'undo') await undo();
          if (what === 'redo') await redo();
          if (EDITS.includes(what)) afterMutation();
          const saving = what === 'save' && saveCanvasNow();
          // An odd `at` waits for the save; after an even one the next steps run while it is still
          // under way.
          if (at % 2) await saving;
          if (what === 'full save') void saveCanvasNow({ full: true });
          if (what === 'pause') await new Promise((resolve) => setTimeout(resolve, at));
          if (what === 'restore') await restoreState(start);
          const open = projectScope()?.project ?? projects[0];
          if (what === 'version') restoreVersion(open, '1-a').catch(() => {});
          const next = open === projects[0] ? projects[1] : projects[0];
          if (what === 'switch' && (await flushProjectStateForSwitch())) {
            left.set(open.path, content(serialize()));
            await openOnCanvas(next);
          }
          if (what === 'switch unsaved') {
            // What reaches the disk is not known when a project is left without a flush, so
            // nothing is expected of it until it is left properly again.
            left.delete(open.path);
            await openOnCanvas(next);
          }
        }

        desktop.before = () => {};
        desktop.after = () => {};
        expect(await flushProjectStateForSwitch()).toBe(true);
        expect(isCanvasDirty()).toBe(false);
        const open = projectScope()?.project;
        if (open) left.set(open.path, content(serialize()));
        for (const project of projects) {
          // A save that was under way when its project was left ends before this.
          await openOnCanvas(project);
          const stored = content(desktop.disk.get(project.path) ?? canvasOf([]));
          // Without a known content the record is compared with itself, and just the next line,
          // canvas against disk, has something to say.
          expect(stored).toEqual(left.get(project.path) ?? stored);
          expect(content(serialize())).toEqual(stored);
        }
      },
    ),
    { numRuns: 100 },
  );
});
