/*
 * Takes lasting work through its life: it begins, holds its project, is counted, is saved and
 * ends. The works and the canvas saver live in the imported module, so the tests share them. Each
 * test therefore has to see its works ended, or the next one would count them too.
 */
import { expect, test, vi } from 'vitest';
import {
  beginWork,
  isWorkedOn,
  jobsInWords,
  type LastingWork,
  lasting,
  refusalFor,
  registerCanvasSaver,
  runningJobs,
  saveAllWork,
  unsavedProjects,
  workEnded,
} from './lasting-work';

/**
 * Work belongs to a project by the identity of its scope object, not by its name, so the tests
 * pass on these same two objects.
 */
const [villa, flat] = [{ project: { name: '别墅' } }, { project: { name: '公寓' } }];

let dirty = '';
const saveCanvas = vi.fn(async () => {
  dirty = '';
  return true;
});
registerCanvasSaver({ unsaved: () => [dirty], save: saveCanvas });

test('a run of minutes holds its own project as it is until it has ended, and no other', async () => {
  const run = { scope: villa, running: 1 };
  const end = beginWork(run);
  // The record is read at every question, so a count changed after `beginWork` shows: 4, not 1.
  run.running = 4;
  expect([runningJobs(villa), runningJobs(flat), runningJobs(null)]).toEqual([4, 0, 0]);
  expect([isWorkedOn(villa), isWorkedOn(flat), isWorkedOn(null)]).toEqual([true, false, false]);
  expect(refusalFor(villa, '切换')).toBe('当前项目还有生成任务运行中，完成后再切换');
  expect(refusalFor(flat, '切换')).toBeNull();
  const writing = beginWork({ scope: flat, running: 1, job: '版式文案' });
  expect(refusalFor(flat, '切换')).toBe('当前项目还有版式文案任务运行中，完成后再切换');
  writing();

  const ended = vi.fn();
  const waiting = workEnded(villa).then(ended);
  // An end wakes `workEnded`, which looks again and keeps waiting, since the first run still holds
  // the villa.
  await lasting({ scope: villa }, Promise.resolve());
  await lasting({ scope: flat }, Promise.resolve());
  expect(ended).not.toHaveBeenCalled();
  end();
  await waiting;
  expect(refusalFor(villa, '切换')).toBeNull();
});

test('an exit is told how much it would cut off, also of what belongs to no project', () => {
  expect(jobsInWords()).toBe('');
  const ends = [
    { scope: villa, running: 2 },
    { scope: null, running: 1, job: '备份' },
    { scope: flat, running: 1 },
    { scope: flat, unsaved: true },
  ].map(beginWork);
  // Generations add up across projects, 2 + 1 = 3; the unsaved entry has no `running` and adds
  // nothing.
  expect(jobsInWords()).toBe('3 个生成任务、1 个备份任务');
  for (const end of ends) end();
});

test('what still comes onto the canvas is saved with it', async () => {
  const coming = Promise.resolve().then(() => {
    dirty = '别墅';
  });
  // Works are saved before canvases, so `dirty` is set by the time `saveCanvas` clears it.
  const work: LastingWork = { scope: villa, unsaved: true, save: () => coming.then(() => true) };
  void lasting(work, coming);
  expect(unsavedProjects()).toEqual(['别墅']);
  expect([await saveAllWork(), dirty, unsavedProjects()]).toEqual([true, '', []]);
});

test.each([
  ['has no way to be saved', undefined],
  ['stays unsaved whatever is saved', async () => true],
  ['cannot be saved', async () => false],
])('saving ends with a clear no when something %s', async (_, save) => {
  // Without `save`, the first round ends in false; with one that answers true, all `MOST_ROUNDS`
  // pass; one that answers false stops the saving at once.
  const end = beginWork({ scope: flat, unsaved: true, save });
  expect(await saveAllWork()).toBe(false);
  expect(unsavedProjects()).toEqual(['公寓']);
  end();
  expect(await saveAllWork()).toBe(true);
});
