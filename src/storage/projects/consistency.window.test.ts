/*
 * Plays random sequences of edits, saves, undos, switches, closings and sign-ins against a storage
 * whose requests are late or fail, and keeps a model of each project beside it. A step changes the
 * canvas and `made` together. Whenever a project reports that it is ready, its tab and canvas are
 * compared with the model. Once all has settled and the account has left, what lies on the disk
 * must equal the model too.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { nodes } from '../../canvas/stage/node-list';
import { projectScope } from '../../canvas/stage/project-scope';
import type { CanvasState } from '../../contract/canvas-state';
import { enterApp, leaveApp } from '../../shell/entering';
import { unsavedProjects } from '../../shell/lasting-work';
import { signIn } from '../../shell/session';
import { canvasPhase } from '../canvas/canvas-phase';
import { serialize } from '../canvas/canvas-state';
import { restoreState } from '../canvas/restoring';
import { isCanvasDirty } from '../canvas/save-status';
import { saveCanvasNow } from '../canvas/saving';
import { canvasOf, card, openTestStorage, projectOf, putCard, removeCard } from '../canvas/test-storage';
import { closeProjectTab, openProject } from './index';

const desktop = openTestStorage();

/** What the main process does with a request: how long it takes, and whether it fails before or after its work. */
const outcome = fc.record({
  delay: fc.nat(5),
  fails: fc.constantFrom('no', 'no', 'no', 'before', 'after'),
});

/**
 * `at` serves several steps: it picks a project or a node, is the new place of a moved card, and
 * is a time to wait. Repeated names come up more often: 'open' has 3 of 13 entries.
 */
const step = fc.record({
  do: fc.constantFrom(
    ...['add', 'add', 'remove', 'move', 'save', 'full save', 'undo', 'pause'],
    ...['open', 'open', 'open', 'close', 'sign in'],
  ),
  at: fc.nat(9),
  /** Whether the user waits for the end of what opens or closes a project. */
  waits: fc.boolean(),
});

/** The nodes of a canvas with their places, whatever their order. */
type Content = Map<string, number>;
const contentOf = ({ nodes }: CanvasState): Content => new Map(nodes.map(({ id, x }) => [id, Number(x)]));
/**
 * Sorted, so that the order of the nodes does not count: b before a and a before b give the same
 * list. No content counts as empty.
 */
const inOrder = (content: Content | undefined) => [...(content ?? [])].sort();

const pause = (time: number) => new Promise((resolve) => setTimeout(resolve, time));
const activeTab = () => document.querySelector('#project-tabs [aria-selected=true] .name')?.textContent;

test('whatever is edited, switched, closed and signed out, each change is in its own project only', async () => {
  /** What the user has made of each project, by its folder. */
  const made = new Map<string, Content>();
  /** What it was when its canvas was last opened: edits made during a load are gone when that fails. */
  const opened = new Map<string, Content>();
  // Looked up anew at each call, as the open project changes. Without one, the path is empty, no
  // entry is found, and the callers' `?.` drops the edit.
  const current = () => made.get(projectScope()?.project.path ?? '');
  // Listens in the capture phase, ahead of ordinary listeners on the window. The copy keeps later
  // edits in `made` out of the snapshot.
  addEventListener('project-opened', ({ detail: { path } }) => opened.set(path, new Map(made.get(path))), true);
  // Copied again, so that edits after a failure leave the snapshot as it was for the next failure.
  addEventListener('project-failed', ({ detail: { path } }) => made.set(path, new Map(opened.get(path))));
  // Whoever is asked whether the changes may go keeps them.
  const keepChanges = () => [...document.querySelectorAll('button')].find((b) => b.textContent === '取消')?.click();
  // A question left open would hold up the switch that asked it, and with it all that wait their
  // turn.
  new MutationObserver(keepChanges).observe(document.body, { childList: true });
  let runs = 0;
  let wrong: unknown[] = [];
  // An assertion that throws in a listener would not fail the property, so differences are
  // gathered here and checked when the run ends.
  addEventListener('project-ready', ({ detail: { name } }) => {
    const seen = { tab: activeTab(), content: inOrder(contentOf(serialize())) };
    const expected = { tab: name, content: inOrder(current()) };
    if (JSON.stringify(seen) !== JSON.stringify(expected)) wrong.push({ seen, expected });
  });

  await fc.assert(
    fc.asyncProperty(
      fc.array(step, { maxLength: 40 }),
      fc.array(outcome, { minLength: 1, maxLength: 40 }),
      async (steps, outcomes) => {
        // Everything has names of its own: a save that changes nothing may still be under way when a run ends.
        const folder = `/projects/${runs++}`;
        // These begin at 0 in each run, so the same steps and outcomes meet the same answers when
        // a failing run is repeated.
        let [requests, count, accounts] = [0, 0, 0];
        const meet = async (moment: 'before' | 'after', name: string) => {
          if (name === 'account:login') {
            const id = `${folder}/${accounts++ % 2}`;
            return { ok: true, account: { id, email: id, name: id } };
          }
          if (name === 'project:list') return [];
          if (name !== 'canvas:load' && name !== 'canvas:saveDiff') return undefined;
          // Each call of `meet` takes the next outcome, from the start again after the last: with
          // three outcomes, the fourth call gets the first. It throws only when the outcome names
          // the moment of that very call.
          const { delay, fails } = outcomes[requests++ % outcomes.length] ?? { delay: 0, fails: 'no' };
          if (moment === 'before') await pause(delay);
          if (fails === moment) throw new Error('失败');
          return undefined;
        };
        const enter = async () => {
          await signIn({});
          await enterApp();
        };
        // The listeners outlive a run, so what they gathered in an earlier one has to go.
        wrong = [];
        const projects = ['a', 'b', 'c'].map((name) => ({ ...projectOf(name), path: `${folder}/${name}` }));
        for (const { path, name } of projects) {
          const canvas = canvasOf([card(`${name}0`), card(`${name}1`)]);
          desktop.disk.set(path, canvas);
          made.set(path, contentOf(canvas));
        }
        // Set before `enter`, because the sign-in is answered by `meet` as well.
        desktop.before = (name) => meet('before', name);
        desktop.after = (name) => meet('after', name);
        await enter();

        let underWay: Promise<unknown>[] = [];
        let earlier: { path: string; state: CanvasState } | undefined;
        for (const { do: what, at, waits } of steps) {
          const scope = projectScope();
          const project = projects[at % projects.length] ?? projectOf('a');
          // On an empty canvas, `Math.max` keeps the remainder from being NaN; `nodes[0]` is then
          // undefined and the step changes nothing.
          const node = nodes[at % Math.max(1, nodes.length)];
          const run = async (task: Promise<unknown>) => {
            underWay.push(task);
            // Without waiting, the next step begins after 0 to 3 milliseconds, often in the middle
            // of a switch: with `at` 7, after 3.
            await (waits ? task : pause(at % 4));
          };
          if (scope && what === 'add') {
            const id = `${scope.project.name}+${count++}`;
            putCard(id);
            current()?.set(id, 0);
          }
          if (node && what === 'remove') {
            removeCard(node.id);
            current()?.delete(node.id);
          }
          if (node && what === 'move') {
            node.sceneNode.x(at);
            current()?.set(node.id, at);
          }
          if (what === 'add' || what === 'remove' || what === 'move') afterMutation();
          if (what === 'save') void saveCanvasNow();
          if (what === 'full save') void saveCanvasNow({ full: true });
          if (what === 'pause') await pause(at);
          if (what === 'open') await run(openProject(project));
          if (what === 'close') await run(closeProjectTab(project.id));
          // Leaving may be refused after a failed save. The account then stays, and the steps go
          // on in it.
          if (what === 'sign in' && (await leaveApp())) await enter();
          if (what === 'undo') {
            // What opens or closes projects must be over, or the path and phase read below could
            // belong to a project that is about to go.
            await Promise.all(underWay);
            underWay = [];
            const path = projectScope()?.project.path ?? '';
            // The first undo only takes a snapshot. After undo, add, undo in the same open
            // project, the added card is gone from the canvas and the model.
            if (canvasPhase().is === 'open' && earlier?.path === path) {
              made.set(path, contentOf(earlier.state));
              await restoreState(earlier.state);
            }
            earlier = { path, state: structuredClone(serialize()) };
          }
        }

        await Promise.all(underWay);
        // From here on, no request is delayed or fails by an outcome, so the last save has to
        // succeed.
        [desktop.before, desktop.after] = [(name) => (name === 'project:list' ? [] : undefined), () => {}];
        // Switching saves the project it leaves, so at most the open one may have unsaved changes.
        expect(unsavedProjects()).toEqual(isCanvasDirty() ? [activeTab()] : []);
        expect(await leaveApp()).toBe(true);
        expect(unsavedProjects()).toEqual([]);
        expect(wrong).toEqual([]);
        for (const { path } of projects) {
          expect(inOrder(contentOf(desktop.disk.get(path) ?? canvasOf([])))).toEqual(inOrder(made.get(path)));
        }
      },
    ),
    { numRuns: 100 },
  );
});
