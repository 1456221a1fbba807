import { existsSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { removeFolder } from '../../../../dev/remove-folder.js';
import type { CanvasVersionMeta } from '../../../contract/versions';
import { canvasCache } from '../canvas/canvas-cache';
import { withCanvasLock } from '../canvas/canvas-lock';
import { canvasFilePaths } from '../canvas/canvas-paths';
import { loadCanvasState } from '../canvas/load-canvas';
import { saveCanvas, saveCanvasDiff } from '../canvas/save-canvas';
import { canvasOf, card, change, newProjectFolder } from '../canvas/test-canvas';
import { startAutomaticVersions } from './automatic-versions';
import { restoreVersion } from './restore-version';
import { listCanvasVersions } from './version-files';
import { saveVersion } from './version-requests';

const disk = vi.hoisted(() => ({ isFull: false }));
vi.mock('../../../desktop/main/durable-files', async (original) => {
  const real = await original<typeof import('../../../desktop/main/durable-files')>();
  const replaceFile: typeof real.replaceFile = async (...file) => {
    if (disk.isFull) throw Object.assign(new Error('ENOSPC'), { code: 'ENOSPC' });
    return real.replaceFile(...file);
  };
  return { ...real, replaceFile };
});

let project: string;

const versionsDir = (projectPath: string) => join(projectPath, 'Config', 'versions');
const versionPath = (projectPath: string, id: string) => join(versionsDir(projectPath), `${id}.json`);

beforeAll(startAutomaticVersions);

beforeEach(() => {
  project = newProjectFolder();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  return () => {
    disk.isFull = false;
    removeFolder(project);
    vi.useRealTimers();
    vi.restoreAllMocks();
  };
});

const move = (x: number) => saveCanvasDiff(project, change({ nodeUpserts: [card('a', x)] }));
const versions = () => withCanvasLock(project, () => listCanvasVersions(project));
const files = () => readdirSync(versionsDir(project));
const write = (createdAt: number, kind: string, serial?: number) =>
  writeFileSync(
    versionPath(project, `${createdAt}-0000`),
    JSON.stringify({ version: 1, id: `${createdAt}-0000`, createdAt, label: '', kind, serial, state: canvasOf() }),
  );

async function stored(label: string): Promise<CanvasVersionMeta> {
  const answer = await saveVersion(project, label);
  if (!answer.ok) throw new Error(answer.msg);
  return answer.meta;
}

async function stateAfterReopening() {
  canvasCache.clear();
  return (await loadCanvasState(project)).state;
}

test('a restored version is the canvas as it was, and the canvas before it is a version itself', async () => {
  expect(await saveVersion(project, '空')).toEqual({ ok: false, msg: '当前项目还没有可保存的画布' });
  const before = { ...canvasOf(card('a', 1), card('b')), currentRoom: '客厅' };
  await saveCanvas(project, before);
  const version = await stored('客厅方案');
  expect(version).toMatchObject({ label: '客厅方案', kind: 'manual', stats: { nodes: 2, edges: 0 } });

  await saveCanvasDiff(project, change({ nodeDeletes: ['b'], meta: { anchor: 'a', materials: { 卧室: {} } } }));
  const later = await stateAfterReopening();
  const restored = await restoreVersion(project, version.id);
  expect(restored).toMatchObject({ ok: true, meta: { id: version.id, label: '客厅方案' } });
  expect(await stateAfterReopening()).toEqual({ ...before, anchor: null });

  const [safety] = await versions();
  expect(safety).toMatchObject({ label: '恢复前自动备份', kind: 'restore', stats: { nodes: 1 } });
  await restoreVersion(project, safety?.id ?? '');
  expect(await stateAfterReopening()).toEqual(later);
});

test('of what an old version does not have, nothing of the present canvas remains', async () => {
  await saveCanvas(project, { ...canvasOf(card('a')), rooms: { 客厅: 'a' }, materials: { 客厅: {} }, anchor: 'a' });
  const { id } = await stored('旧版本');
  writeFileSync(versionPath(project, id), JSON.stringify({ id, label: '旧', state: { nodes: [{ type: 'image' }] } }));
  const restored = await restoreVersion(project, id);
  const state = await stateAfterReopening();
  expect(state).toMatchObject({ rooms: {}, materials: {}, anchor: null });
  expect(restored).toMatchObject({ ok: true, state: { nodes: state?.nodes, rooms: {}, materials: {} } });
});

test('an unchanged canvas is not kept twice in a row, unless it gets another name or the file that holds it is damaged', async () => {
  await saveCanvas(project, canvasOf(card('a')));
  const first = await stored('一');
  for (const name of ['一', '手动版本', '']) {
    expect(await stored(name)).toMatchObject({ id: first.id, label: '一', unchanged: true });
  }
  expect(await stored('二')).toMatchObject({ label: '二' });
  await move(1);
  await stored('三');
  await move(0);
  const again = await stored('四');
  expect(again).not.toHaveProperty('unchanged');
  writeFileSync(versionPath(project, again.id), readFileSync(versionPath(project, again.id)).subarray(0, -9));
  expect(await stored('五')).not.toHaveProperty('unchanged');
  expect((await versions()).filter(({ kind }) => kind === 'manual').map(({ label }) => label)).toEqual([
    '五',
    '三',
    '二',
    '一',
  ]);
});

test('a version that cannot be used, or a canvas that cannot be kept, leaves everything as it is', async () => {
  await saveCanvas(project, canvasOf(card('a')));
  const { id } = await stored('一');
  const whole = readFileSync(versionPath(project, id), 'utf8');
  await move(5);
  const write = (content: string) => writeFileSync(versionPath(project, id), content);
  for (const [wanted, content, msg] of [
    ['../x', whole, '版本编号无效'],
    ['1700000000000-gone', whole, '版本文件无效或已损坏'],
    [id, whole.slice(0, -20), '版本文件无效或已损坏'],
    [id, whole.replace('"nodes":[', '"others":['), '版本文件无效或已损坏'],
  ] as const) {
    write(content);
    expect(await restoreVersion(project, wanted)).toEqual({ ok: false, msg });
  }
  write(whole);
  disk.isFull = true;
  expect(await restoreVersion(project, id)).toEqual({ ok: false, msg: '当前画布无法备份，没有恢复：磁盘空间不足' });
  await expect(saveVersion(project, '二')).rejects.toThrow('ENOSPC');
  expect((await stateAfterReopening())?.nodes).toEqual([card('a', 5)]);
});

test.each(['saved', 'restored'])(
  'what another program has written is told, though a version is %s first',
  async (what) => {
    await saveCanvas(project, canvasOf(card('a')));
    const { id } = await stored('一');
    writeFileSync(canvasFilePaths(project).base, JSON.stringify(canvasOf(card('theirs'))));
    if (what === 'saved') await stored('二');
    else await restoreVersion(project, id);
    expect(await move(3)).toMatchObject({ ok: true, replaced: true });
    expect(await move(4)).not.toHaveProperty('replaced');
    expect((await stateAfterReopening())?.nodes).toEqual([card('a', 4)]);
    const theirs = (await versions()).find(({ label }) => label === '别处的更改');
    expect(await restoreVersion(project, theirs?.id ?? '')).toMatchObject({ state: { nodes: [card('theirs')] } });
  },
);

test('a project whose folder has gone says so', async () => {
  await saveCanvas(project, canvasOf(card('a')));
  const { id } = await stored('一');
  const away = `${project}-away`;
  renameSync(project, away);
  for (const ask of [() => saveVersion(project, '二'), () => restoreVersion(project, id), () => versions()]) {
    await expect(ask()).rejects.toThrow(/项目文件夹.*移动/);
  }
  expect(existsSync(project)).toBe(false);
  renameSync(away, project);
  expect(await restoreVersion(project, id)).toMatchObject({ ok: true });
});

test('a hundred versions with a name are kept, and thirty others; damaged files go first', async () => {
  await saveCanvas(project, canvasOf(card('a')));
  await stored('最新');
  for (const name of files()) rmSync(join(versionsDir(project), name));
  for (let time = 1000; time < 1100; time++) write(time, 'manual');
  for (let time = 2000; time < 2031; time++) write(time, time % 2 ? 'auto' : 'restore');
  writeFileSync(versionPath(project, '3000-0000'), '{"version":1,"id":"3000-0000","createdAt":3000,"kin');
  await stored('最新');
  const names = files();
  expect(names.filter((name) => name.startsWith('1')).sort()[0]).toBe('1001-0000.json');
  expect(names).toHaveLength(130);
  for (const removed of ['1000', '2000', '3000']) expect(names).not.toContain(`${removed}-0000.json`);
});

test('a long day of work pushes out neither what a restore has replaced in the morning nor the end of the day before', async () => {
  await saveCanvas(project, canvasOf(card('a')));
  await stored('一');
  const at = (day: number, minute: number) => new Date(2024, 2, day, 9, minute).getTime();
  const [evening, replaced] = [at(4, 480), at(5, 0)];
  for (const time of [at(4, 470), evening]) write(time, 'auto');
  write(replaced, 'restore');
  for (let minute = 10; minute <= 480; minute += 10) write(at(5, minute), 'auto');
  await move(1);
  await stored('二');
  const kept = (await versions()).filter(({ kind }) => kind !== 'manual').map(({ createdAt }) => createdAt);
  expect(kept).toHaveLength(30);
  expect(kept.slice(-2)).toEqual([replaced, evening]);
});

test('a new version stays, though thirty others were made while the clock was years ahead', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2040, 1) });
  await saveCanvas(project, canvasOf(card('a')));
  const { id } = await stored('一');
  for (let x = 1; x <= 30; x++) {
    await move(x);
    await restoreVersion(project, id);
  }
  vi.setSystemTime(new Date(2024, 1));
  await move(50);
  await restoreVersion(project, id);
  const safety = (await versions()).find(({ createdAt }) => new Date(createdAt).getFullYear() === 2024);
  await restoreVersion(project, safety?.id ?? '');
  expect((await stateAfterReopening())?.nodes).toEqual([card('a', 50)]);
});

test.each([2000, 2024])(
  'what a restore replaces stays, though the clock says %i now and was far ahead before',
  async (year) => {
    await saveCanvas(project, canvasOf(card('a')));
    const { id } = await stored('一');
    for (let day = 1; day <= 40; day++) write(new Date(2040, 1, day).getTime(), 'restore', day);
    vi.useFakeTimers({ toFake: ['Date'], now: new Date(year, 1) });
    await restoreVersion(project, id);
    await move(1);
    await stored('二');
    expect((await versions()).filter(({ createdAt }) => createdAt === Date.now())).toMatchObject([
      { label: '二' },
      { label: '恢复前自动备份' },
    ]);
  },
);

test('what gives way to another computer never pushes out what the user has named, and is joined into few versions', async () => {
  await saveCanvas(project, canvasOf(card('a')));
  await stored('客户确认版');
  for (let time = 1; time <= 30; time++) {
    writeFileSync(canvasFilePaths(project).base, JSON.stringify(canvasOf(card('a'), card(`theirs${time}`))));
    await move(time);
  }
  const kept = await versions();
  expect(kept.filter(({ kind }) => kind === 'replaced')).toHaveLength(10);
  expect(kept.map(({ label }) => label)).toContain('客户确认版');
  const oldest = kept.findLast(({ kind }) => kind === 'replaced');
  const restored = await restoreVersion(project, oldest?.id ?? '');
  const ids = restored.ok && restored.state.nodes.map(({ id }) => id);
  expect(ids).toEqual(expect.arrayContaining(['a', 'theirs1', 'theirs21']));
});

test('a canvas of which no file can be read any more comes back with a version', async () => {
  await saveCanvas(project, canvasOf(card('a', 4)));
  const { id } = await stored('一');
  const { base, backup } = canvasFilePaths(project);
  for (const path of [base, backup]) writeFileSync(path, '{"nodes":[');
  expect(await stateAfterReopening()).toBeNull();
  expect(await restoreVersion(project, id)).toMatchObject({ ok: true });
  expect((await stateAfterReopening())?.nodes).toEqual([card('a', 4)]);
});

test('while the canvas is worked on, a version is kept every ten minutes, counted from a restore as well', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'performance'], now: new Date(2024, 2, 5, 9) });
  const workUntil = async (minute: number) => {
    while (new Date().getMinutes() < minute) {
      await versions();
      vi.advanceTimersByTime(60_000);
      await move(new Date().getMinutes());
    }
  };
  const minutes = async () =>
    (await versions())
      .filter(({ kind }) => kind === 'auto')
      .map(({ createdAt }) => new Date(createdAt).getMinutes())
      .reverse();
  await saveCanvas(project, canvasOf(card('a')));
  await workUntil(34);
  expect(await minutes()).toEqual([0, 10, 20, 30]);
  const [{ id = '' } = {}] = await versions();
  await restoreVersion(project, id);
  await workUntil(49);
  expect(await minutes()).toEqual([0, 10, 20, 30, 44]);
});

test('a version whose name is longer than what the list reads of a file is listed like any other', async () => {
  await saveCanvas(project, canvasOf(card('a')));
  const { id, bytes } = await stored('长'.repeat(3000));
  const listed = (await versions()).find((version) => version.id === id);
  expect(listed).toMatchObject({ label: '长'.repeat(3000), kind: 'manual', bytes });
});
