/*
 * Exercises the storage requests from the page's side, against real project folders on the disk.
 * Before each test, a new user-data folder is made and the requests are registered again; the
 * function that beforeEach returns is run by Vitest as the clean-up. A test first sets what the
 * user picks with userChooses, then sends requests through ask and compares the answer or the
 * failure text. Several tests also change the files directly between two requests, to see what the
 * next one makes of it.
 */
import { createHash } from 'node:crypto';
import { cpSync, mkdirSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import type { Requests } from '../../contract/requests';
import { canvasOf, card, change } from './canvas/test-canvas';
import { pictureRoute } from './images/picture-route';
import { registerStorageRequests } from './index';
import { newUserData, pageRequests, userChooses } from './test-user-data';

let folder: string;
let ask: ReturnType<typeof pageRequests>;

beforeEach(() => {
  const userData = newUserData();
  folder = userData.folder;
  ask = pageRequests(registerStorageRequests);
  return userData.remove;
});

test('the window creates a project, saves its canvas and finds it again', async () => {
  userChooses(folder);
  const path = join(folder, '客厅');
  // A matcher, not an id: the real one is made on creation, so the load below can only be checked
  // for having some string.
  const projectId = expect.any(String);
  expect(await ask('project:create', { accountId: 'anna', name: '客厅' })).toMatchObject({
    answer: { project: { path } },
  });
  expect(await ask('canvas:apiVersion')).toEqual({ answer: 2 });
  expect(await ask('canvas:load', path)).toMatchObject({ answer: { source: 'none' } });
  const whole = { projectPath: path, fullState: canvasOf(card('a')) };
  expect(await ask('canvas:saveDiff', whole)).toMatchObject({ answer: { ok: true, mode: 'full' } });
  // The extra field on the card and the null anchor must both come back from the load below as
  // they were sent.
  const diff = change({ nodeUpserts: [{ ...card('a', 7), added: ['by a later version'] }], meta: { anchor: null } });
  expect(await ask('canvas:saveDiff', { projectPath: path, diff })).toMatchObject({ answer: { mode: 'diff' } });
  // One diff has followed the full save, hence one journal operation, and the state is that of the
  // diff: its card has replaced the first one with the same id.
  expect(await ask('canvas:load', path)).toEqual({
    answer: {
      ok: true,
      state: { ...canvasOf(...diff.nodeUpserts), anchor: null },
      projectId,
      source: 'cache',
      journalOps: 1,
      journalWarning: '',
      revision: expect.any(Number),
    },
  });
  // A save of the whole state names the file it went to, in the project's Config folder.
  expect(await ask('canvas:save', { projectPath: path, state: canvasOf() })).toMatchObject({
    answer: { mode: 'full', path: join(path, 'Config', 'canvas.json') },
  });
  expect(await ask('project:list', 'anna')).toMatchObject({ answer: [{ name: '客厅' }] });
});

test('a draft of an earlier version is there as long as it is needed', async () => {
  userChooses(folder);
  await ask('project:create', { accountId: 'anna', name: '客厅' });
  const draft = { projectPath: join(folder, '客厅'), nodeId: 'book' };
  const drafts = join(draft.projectPath, 'Config', 'drafts');
  // The draft's file is named after the first 32 hex digits of the SHA-256 of its node id. The
  // test writes the file itself, so the request has to arrive at the same name.
  const name = createHash('sha256').update(draft.nodeId).digest('hex').slice(0, 32);
  mkdirSync(drafts);
  writeFileSync(join(drafts, `${name}.json`), '封面');
  expect(await ask('draft:read', draft)).toEqual({ answer: '封面' });
  // The second read shows that reading does not use the draft up.
  expect(await ask('draft:read', draft)).toEqual({ answer: '封面' });
  // While the project folder is away, the read has to fail. An answer of null would say that there
  // is no draft, although it is there again once the folder is back.
  renameSync(draft.projectPath, join(folder, '拔出'));
  expect(await ask('draft:read', draft)).toMatchObject({ failure: expect.anything() });
  renameSync(join(folder, '拔出'), draft.projectPath);
  // A null text ends the draft, so the next read answers null.
  await ask('draft:write', { ...draft, text: null });
  expect(await ask('draft:read', draft)).toEqual({ answer: null });
});

test('the page names no folder but those that the user has chosen, though they have left the list', async () => {
  // The folder holds a picture and a project file with an id, just as a real project does. The
  // same picture is served further down, once the user has opened the project.
  const foreign = join(folder, '私人');
  mkdirSync(join(foreign, 'Content'), { recursive: true });
  writeFileSync(join(foreign, 'Content', 'a.png'), 'x');
  writeFileSync(join(foreign, 'project.vd'), '{"id":"p","name":"私人"}');
  const picture = { projectPath: foreign, name: 'a.png' };
  const requests: Array<[keyof Requests, unknown]> = [
    ['img:read', picture],
    ['img:delete', picture],
    ['img:copy', { sourceProjectPath: foreign, sourceName: 'a.png', targetProjectPath: foreign }],
    ['canvas:load', foreign],
    ['project:cover', { projectPath: foreign }],
  ];
  for (const [name, payload] of requests) {
    expect(await ask(name, payload)).toEqual({ failure: `请求 ${name} 的参数无效` });
  }
  // A function, because the same picture is asked for twice: 404 before the user has opened the
  // project, 200 afterwards.
  const page = () => pictureRoute([foreign, 'a.png'], new Request('virda://studio/'));
  expect((await page()).status).toBe(404);

  const copy = join(folder, '副本');
  // The copy has the same id 'p' as the first project. The list must keep both, told apart by
  // their paths, with the one opened last in front.
  cpSync(foreign, copy, { recursive: true });
  for (const path of [foreign, copy]) {
    userChooses(join(path, 'project.vd'));
    expect(await ask('project:open', 'anna')).toMatchObject({ answer: { ok: true } });
  }
  expect(await ask('project:list', 'anna')).toMatchObject({ answer: [{ path: copy }, { path: foreign }] });
  expect((await page()).status).toBe(200);
  // After a new start, it is all read from the disk.
  vi.resetModules();
  // This takes the accounts' lists away, so what is known of the folders must come from somewhere
  // else on the disk.
  rmSync(join(folder, 'user-data', 'workspaces'), { recursive: true });
  // Modules imported after the reset are loaded anew, so the user-data path is set again before
  // known-folders is imported.
  (await import('electron')).app.setPath('userData', join(folder, 'user-data'));
  const { isProjectFolder } = await import('./projects/known-folders');
  // The folder around both projects was not chosen itself, and stays unknown.
  expect(await Promise.all([foreign, copy, folder].map(isProjectFolder))).toEqual([true, true, false]);
});

test('the canvas of a project is never written into another one that has taken its folder', async () => {
  userChooses(folder);
  const path = join(folder, '客厅');
  await ask('project:create', { accountId: 'anna', name: '客厅' });
  // The path is right but the id is not that of the project standing there, as if the page still
  // had a former project open.
  const old = { projectPath: path, projectId: 'the old one' };
  const refused = { answer: { ok: false, msg: '项目文件夹已被移动、删除或替换，本次更改没有写入' } };
  expect(await ask('canvas:saveDiff', { ...old, fullState: canvasOf(card('a')) })).toEqual(refused);
  expect(await ask('canvas:save', { ...old, state: canvasOf(card('a')) })).toEqual(refused);
  // A source of 'none' proves that neither refused save has left a canvas behind. The load also
  // gives the real id, with which the same kind of save goes through.
  const { answer } = (await ask('canvas:load', path)) as { answer: { projectId: string } };
  expect(answer).toMatchObject({ source: 'none' });
  const own = { projectPath: path, projectId: answer.projectId, fullState: canvasOf(card('b')) };
  expect(await ask('canvas:saveDiff', own)).toMatchObject({ answer: { ok: true } });
});

// Account ids become part of a file path, so '..' and '../anna' must not pass. The other rows have
// a relative or empty path, a node with nothing but x, or null for the nodes.
test.each<[keyof Requests, unknown]>([
  ['project:list', '../anna'],
  ['project:create', { accountId: '..', name: '客厅' }],
  ['canvas:load', 'relative/path'],
  ['canvas:saveDiff', { projectPath: '/tmp', diff: { nodeUpserts: [{ x: 1 }] } }],
  ['canvas:save', { projectPath: '/tmp', state: { nodes: null } }],
  ['img:write', { projectPath: '', dataURL: '' }],
])('%s refuses %o', async (name, payload) => {
  expect(await ask(name, payload)).toEqual({ failure: `请求 ${name} 的参数无效` });
});
