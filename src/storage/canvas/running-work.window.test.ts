/*
 * Checks that a picture which arrives late reaches the project its run was begun for, and that a
 * canvas is not replaced while a run still works on it. `beginRun` ties the run to a project scope
 * and holds its answer back until `deliver`, so a test can switch, close or change projects in
 * between. `expectDelivered` then looks into the files of both projects. Projects are made anew
 * for each test, with the first one open on the canvas.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { deleteNodes } from '../../canvas/editing/history/deletion';
import { graphStore } from '../../canvas/graph/open-graph';
import { addImage } from '../../canvas/kinds/image/add-image';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { pushUndo, undo } from '../../canvas/stage/history/history';
import { nodeById, nodes } from '../../canvas/stage/node-list';
import { projectScope, scopeOf } from '../../canvas/stage/project-scope';
import { pictureURL, toasts } from '../../canvas/test-nodes';
import type { CanvasState } from '../../contract/canvas-state';
import type { ProjectRecord } from '../../contract/projects';
import { request } from '../../desktop/seam';
import { lasting, runningJobs } from '../../shell/lasting-work';
import { restoreVersion } from '../versions/restore-version';
import { closeCanvas, openOnCanvas } from './loading';
import { forgetProjectState } from './project-cache';
import { saveCanvasNow } from './saving';
import { openDesigner, rest } from './test-designer';
import { canvasOf, gate } from './test-storage';

const disk = await openDesigner();

/**
 * Both projects hold a generator with this same id, so a result that went by the id alone could
 * end up in the wrong one.
 */
const generator = { id: 'g', type: 'generator', x: 0, y: 0 };
const own: CanvasState = canvasOf([{ id: 'a', type: 'image', x: -900, y: 0, ow: 6, oh: 4 }, generator]);

let villa: ProjectRecord;
let flat: ProjectRecord;

beforeEach(async () => {
  [villa, flat] = [await disk.project('别墅', own), await disk.project('公寓', canvasOf([generator]))];
  disk.before = () => {};
  // Some tests compare the whole list of messages, so none may be left from the test before.
  document.getElementById('toasts')?.replaceChildren();
  await openOnCanvas(villa);
});

/** Stands for a generation run: it begins on the open canvas, and its answer comes when the test says so. */
function beginRun(scope = projectScope()) {
  if (!scope) throw new Error('there is no project');
  const answer = gate();
  const place = { x: 500, y: 0 };
  const run = async () => {
    await answer.wait;
    return addImage(scope, pictureURL(30, 20), () => ({
      label: '机位 1',
      source: 'g',
      ...place,
      edge: { from: 'g', port: 'source', role: 'result' },
    }));
  };
  // The run counts as work of its scope from here on, though it still waits at its gate. That is
  // what makes `refusalFor` turn down a replacement of the canvas until the run has ended.
  const ended = lasting({ scope, running: 1 }, run());
  return {
    place,
    deliver() {
      answer.open();
      return ended;
    },
  };
}

/**
 * The edges must match as a whole list: exactly one while the generator is in the files, none once
 * it has been deleted.
 */
async function expectDelivered({ id, name }: { id: string; name: string }, x = 500): Promise<void> {
  const { nodes, edges } = await disk.read(villa);
  expect(nodes.find((node) => node.id === id)).toMatchObject({ src: name, label: '机位 1', x, ow: 30, oh: 20 });
  expect(edges).toMatchObject(nodes.some((node) => node.id === 'g') ? [{ from: 'g', to: id, role: 'result' }] : []);
  expect(JSON.stringify(await disk.read(flat))).not.toContain(id);
}

// For "just coming back" neither opening is awaited, so the picture may arrive while the projects
// are still changing places.
test.each<[string, () => unknown]>([
  ['open', () => {}],
  ['in another tab', () => openOnCanvas(flat)],
  [
    'closed and forgotten',
    () => {
      closeCanvas();
      forgetProjectState(villa);
      return disk.forget(villa);
    },
  ],
  ['back on the canvas', async () => [await openOnCanvas(flat), await openOnCanvas(villa)]],
  ['just coming back', () => [void openOnCanvas(flat), void openOnCanvas(villa)]],
  [
    'without the generator that began the run',
    () => {
      deleteNodes(new Set(['g']));
      afterMutation();
    },
  ],
])('a paid picture reaches its project while that is %s', async (_, happen) => {
  const run = beginRun();
  await happen();
  const added = await run.deliver();
  await rest(villa);
  // On the open canvas the picture is a change that a save carries to the files. For a project
  // that is off the canvas it must be there without one.
  if (projectScope()?.project === villa) await saveCanvasNow();
  await expectDelivered(added);
  expect(nodes.some(({ id }) => id === added.id)).toBe(projectScope()?.project === villa);
  await openOnCanvas(flat);
  await openOnCanvas(villa);
  expect(nodeById(added.id)?.x()).toBe(500);
});

test('a picture for a project of which nothing is saved yet begins its canvas', async () => {
  const answer = await request('project:create', { accountId: 'designer', name: `新 ${crypto.randomUUID()}` });
  if (!answer.ok) throw new Error(answer.msg);
  villa = answer.project;
  // It need not have been open since the application was started.
  const added = await beginRun(scopeOf(villa)).deliver();
  await expectDelivered(added);
  await openOnCanvas(villa);
  expect(nodes.map(({ id }) => id)).toEqual([added.id]);
});

test('what another computer has changed is shown once the run has ended, with its picture', async () => {
  await openOnCanvas(flat);
  const theirs = { ...generator, id: 'theirs', x: 99 };
  const looking = gate();
  // The gate must stand before the project is opened, since the question whether its files are
  // current follows from that. The run in turn has to begin before the gate opens; otherwise
  // nothing would keep the new content from being loaded at once.
  disk.before = (name) => (name === 'canvas:isCurrent' ? looking.wait : undefined);
  await disk.replace(villa, canvasOf([generator, theirs]));
  await openOnCanvas(villa);
  const run = beginRun();
  looking.open();
  await vi.waitFor(() =>
    expect(toasts()).toEqual(['项目已在别处更改。当前项目还有生成任务运行中，完成后再载入最新内容']),
  );
  const generatorBefore = nodeById('g');
  expect(nodes.map(({ id }) => id)).toEqual(['a', 'g']);
  const added = await run.deliver();
  // The node from which the result leads was still on the stage when the run ended, so the canvas
  // had not been replaced under it.
  expect(generatorBefore?.getStage()).toBeTruthy();
  // The picture is saved into the changed files first, and these are then shown: `theirs` has
  // come, and `a`, which the other computer no longer has, is gone.
  await vi.waitFor(() => expect(nodes.map(({ id }) => id)).toEqual(['g', 'theirs', added.id]));
  expect(graphStore().edges.size).toBe(1);
  await expectDelivered(added);
});

test('while a run looks for its nodes, neither a version nor a step of the whole canvas replaces them', async () => {
  const version = await request('version:create', { projectPath: villa.path, label: '' });
  pushUndo();
  deleteNodes(new Set(['a']));
  const run = beginRun();
  // The history holds two steps. This undo takes back only the deletion, which leaves the other
  // nodes in place and is allowed during a run. The next one would go back to `pushUndo` by
  // rebuilding the whole canvas, and is refused.
  await undo();
  expect(nodes.map(({ id }) => id)).toEqual(['a', 'g']);
  const [live] = nodes;
  await undo();
  expect(version.ok && (await restoreVersion(villa, version.meta.id))).toMatchObject({ ok: false });
  // The very same node, not one rebuilt under its id.
  expect(nodes[0]).toBe(live);
  expect(toasts()).toEqual(['已撤销', '当前项目还有生成任务运行中，完成后再撤销或重做']);
  await run.deliver();
  expect(runningJobs(projectScope())).toBe(0);
});

test('no version is put over a new project that lies in the place of a deleted one', async () => {
  const version = await request('version:create', { projectPath: villa.path, label: '' });
  deleteNodes(new Set(['a']));
  afterMutation();
  // The files must differ from the version by now: if it were put back after all, `a` would show
  // up in them again.
  expect(await saveCanvasNow()).toBe(true);
  // The same folder under another project id, as when a new project has taken the place of the old
  // one.
  const restoring = restoreVersion({ ...villa, id: 'deleted' }, version.ok ? version.meta.id : '');
  await expect(restoring).rejects.toThrow('项目文件夹已被移动、删除或替换');
  expect((await disk.read(villa)).nodes.map(({ id }) => id)).toEqual(['g']);
});

test('a picture that the files cannot take says where it lies', async () => {
  const run = beginRun();
  // With its project off the canvas, the picture goes to the files through `canvas:add`, the
  // request that fails here. The image itself is stored by then, so the message has to name the
  // file as well as the reason.
  await openOnCanvas(flat);
  disk.before = (name) => {
    if (name === 'canvas:add') throw new Error('磁盘空间不足');
  };
  await expect(run.deliver()).rejects.toThrow(
    /^图片已存入项目「别墅.*」的 Content 文件夹（content-.*\.png），但没有放到画布上：磁盘空间不足$/,
  );
});
