import {
  chmodSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { basename, join } from 'node:path';
import { app } from 'electron';
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { canvasCache } from '../canvas/canvas-cache';
import { loadCanvasState } from '../canvas/load-canvas';
import { compactCanvas, saveCanvas, saveCanvasDiff } from '../canvas/save-canvas';
import { canvasOf, card, change } from '../canvas/test-canvas';
import { rememberFolders } from '../projects/known-folders';
import { listProjects } from '../projects/registry';
import { newUserData, pageRequests, userChooses } from '../test-user-data';
import { registerBackupRequests } from './backup-requests';
import { copyProjectTree, surveyProject } from './copy-project';
import { createProjectBackup, restoreProjectBackup } from './project-backup';
import { removeUnfinishedCopies } from './unfinished-copies';

const SOUND_DISK = {
  freeBytes: Number.POSITIVE_INFINITY,
  copiesUntilFull: Number.POSITIVE_INFINITY,
  isSlow: false,
  isHanging: false,
  hanging: 0,
  holds: 0,
  isVirtual: false,
};
const disk = vi.hoisted(() => ({
  freeBytes: 0,
  copiesUntilFull: 0,
  isSlow: false,
  isHanging: false,
  hanging: 0,
  holds: 0,
  isVirtual: false,
}));
vi.mock('node:fs/promises', async (original) => {
  const real = await original<typeof import('node:fs/promises')>();
  return {
    ...real,
    // As on Windows, where a cloud drive keeps the folder.
    readdir: async (path: string, options?: { withFileTypes?: boolean }) => {
      const entries = await real.readdir(path, options as { withFileTypes: true });
      const link = { isFile: () => false, isDirectory: () => false, isSymbolicLink: () => true };
      return options?.withFileTypes ? entries.map((entry) => Object.assign(entry, link)) : entries;
    },
    realpath: async (path: string) => {
      if (disk.isVirtual) throw Object.assign(new Error('EISDIR'), { code: 'EISDIR' });
      return real.realpath(path);
    },
    statfs: async () => ({ bavail: disk.freeBytes / 4096, bsize: 4096 }),
    rename: async (...paths: Parameters<typeof real.rename>) => {
      if (disk.holds-- > 0) throw Object.assign(new Error('held'), { code: 'EBUSY' });
      return real.rename(...paths);
    },
    copyFile: async (...copy: Parameters<typeof real.copyFile>) => {
      if (disk.copiesUntilFull-- <= 0) throw Object.assign(new Error('ENOSPC'), { code: 'ENOSPC' });
      if (disk.isHanging) {
        disk.hanging += 1;
        await new Promise(() => {});
      }
      return real.copyFile(...copy);
    },
  };
});

vi.mock('../../../desktop/main/links', async (original) => {
  const real = await original<typeof import('../../../desktop/main/links')>();
  const readUnlinked = async (path: string) => {
    const content = await real.readUnlinked(path);
    if (disk.isSlow) await new Promise((resolve) => setTimeout(resolve, 10));
    return content;
  };
  return { ...real, readUnlinked };
});

// Whoever waits for a file that is held need not wait for the test.
vi.mock('node:timers/promises', () => ({ setTimeout: async () => {} }));

const NOW = new Date(2024, 2, 5, 9, 7, 2).getTime();
let folder: string;
let projectPath: string;
let destinationRoot: string;

beforeEach(async () => {
  Object.assign(disk, SOUND_DISK);
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const userData = newUserData();
  folder = userData.folder;
  destinationRoot = join(folder, 'usb');
  mkdirSync(destinationRoot);
  projectPath = await project('客厅/餐厅');
  return userData.remove;
});

async function project(name: string): Promise<string> {
  const path = join(folder, 'project');
  for (const part of ['Content/cache', 'Config/versions', 'Cache/thumbs'])
    mkdirSync(join(path, part), { recursive: true });
  write(join(path, 'project.vd'), { version: 1, id: 'villa', name, path, future: [1] });
  for (const file of [
    'Content/a.jpg',
    'Content/cache/b.jpg',
    'Config/versions/1-a.json',
    'Cache/thumbs/t.jpg',
    '说明.txt',
  ]) {
    writeFileSync(join(path, file), file);
  }
  await rememberFolders([path]);
  await saveCanvas(path, canvasOf(card('a')));
  await saveCanvasDiff(path, change({ nodeUpserts: [card('a', 7)] }));
  return path;
}

const write = (path: string, content: object) => writeFileSync(path, JSON.stringify(content, null, 2));
const read = (...parts: string[]) => JSON.parse(readFileSync(join(...parts), 'utf8'));
const filesIn = (path: string) =>
  readdirSync(path, { recursive: true, encoding: 'utf8' }).filter((name) => statSync(join(path, name)).isFile());
const backUp = (options = {}) => createProjectBackup({ projectPath, destinationRoot, now: NOW, ...options });

async function stateOf(path: string) {
  canvasCache.clear();
  return (await loadCanvasState(path)).state;
}

test('a backup holds the whole project but its thumbnails, and becomes a project of its own', async () => {
  symlinkSync(destinationRoot, join(projectPath, 'link'), 'junction');
  write(join(projectPath, 'backup-info.json'), { from: 'an earlier backup' });
  const backup = await backUp({ appVersion: '1.2.3' });
  expect(backup.path).toBe(join(destinationRoot, '客厅_餐厅-备份-20240305-090702'));
  const kept = filesIn(projectPath).filter((name) => !name.startsWith('Cache') && !name.startsWith('link'));
  expect(filesIn(backup.path).sort()).toEqual(kept.sort());
  expect(backup.bytes).toBe(kept.reduce((sum, name) => sum + statSync(join(projectPath, name)).size, 0));
  // Whoever gets it need not know where the original lies.
  expect(read(backup.path, 'project.vd')).toEqual({ version: 1, id: 'villa', name: '客厅/餐厅', future: [1] });
  expect(read(backup.path, 'backup-info.json')).toEqual({
    format: 'virda-project-backup',
    version: 1,
    projectId: 'villa',
    projectName: '客厅/餐厅',
    createdAt: NOW,
    appVersion: '1.2.3',
  });

  // Whoever protects a backup still wants to work with what comes out of it.
  chmodSync(join(backup.path, 'Content', 'a.jpg'), 0o444);
  const restore = { backupPath: backup.path, destinationRoot: folder, now: NOW };
  const [first, second] = [await restoreProjectBackup(restore), await restoreProjectBackup(restore)];
  const name = '客厅_餐厅（恢复）';
  expect(first.project).toMatchObject({ name, path: join(folder, name), createdAt: NOW, lastOpened: NOW });
  expect(second.project).toMatchObject({ name, path: join(folder, `${name}-20240305-090702`) });
  expect(new Set(['villa', first.project.id, second.project.id]).size).toBe(3);
  const about = { version: 1, future: [1], restoredFrom: 'villa', restoredAt: NOW };
  const { path, ...described } = first.project;
  expect(read(path, 'project.vd')).toEqual({ ...about, ...described });
  expect(filesIn(first.project.path).sort()).toEqual(kept.filter((file) => file !== 'backup-info.json').sort());
  expect(statSync(join(first.project.path, 'Content', 'a.jpg')).mode & 0o200).toBeTruthy();
  expect(await stateOf(first.project.path)).toEqual(canvasOf(card('a', 7)));
});

test('a virtual drive, whose real place Windows cannot tell, takes backups and gives them back', async () => {
  disk.isVirtual = true;
  const { path } = await backUp();
  expect(await restoreProjectBackup({ backupPath: path, destinationRoot })).toMatchObject({ ok: true });
  await expect(backUp({ destinationRoot: join(projectPath, 'Content') })).rejects.toThrow('不能放在项目文件夹内部');
});

test('a backup made while the canvas is worked on holds all that was saved before, and its pictures', async () => {
  let saved = 0;
  let isWorking = true;
  // The two cards take turns, each time with a new picture.
  const work = async () => {
    while (isWorking) {
      const x = saved + 1;
      const src = `picture-${x}.jpg`;
      writeFileSync(join(projectPath, 'Content', src), src);
      await saveCanvasDiff(projectPath, change({ nodeUpserts: [{ ...card(x % 2 ? 'odd' : 'even', x), src }] }));
      saved = x;
      if (x % 3 === 0) await compactCanvas(projectPath, true);
    }
  };
  const working = work();
  await vi.waitUntil(() => saved > 1);
  disk.isSlow = true;
  const backups = [];
  for (let second = 0; second < 12; second++) {
    const before = saved;
    backups.push({ before, path: (await backUp({ now: NOW + second * 1000 })).path });
  }
  isWorking = false;
  await working;
  for (const { before, path } of backups) {
    const cards = (await stateOf(path))?.nodes.filter(({ src }) => src) ?? [];
    const [last = 0, lastButOne] = cards.map(({ x }) => Number(x)).sort((one, other) => other - one);
    expect(last).toBeGreaterThanOrEqual(before);
    expect(lastButOne).toBe(last - 1);
    for (const { src } of cards) expect(existsSync(join(path, 'Content', String(src)))).toBe(true);
  }
});

test('a journal that was begun after the canvas was read stays out of the copy', async () => {
  await compactCanvas(projectPath, true);
  rmSync(join(projectPath, 'Config', 'canvas.journal.jsonl'));
  const { canvas } = await surveyProject(projectPath);
  await saveCanvasDiff(projectPath, change({ nodeUpserts: [card('later')] }));
  const survey = { ...(await surveyProject(projectPath)), canvas };
  await copyProjectTree(survey, destinationRoot, () => true);
  expect(existsSync(join(destinationRoot, 'Config', 'canvas.json'))).toBe(true);
  expect(existsSync(join(destinationRoot, 'Config', 'canvas.journal.jsonl'))).toBe(false);
});

describe('says why it cannot be done, and leaves both sides whole:', () => {
  const backupInto = (place: string) => backUp({ destinationRoot: place });
  const restoreInto = (place: string) => restoreProjectBackup({ backupPath: projectPath, destinationRoot: place });
  const config = (name: string) => join(projectPath, 'Config', name);

  test.each<[string, () => unknown, string]>([
    ['a backup to a drive that has gone', () => backupInto(join(folder, 'gone')), '备份保存位置不可用'],
    ['a backup into the project', () => backupInto(projectPath), '备份位置不能放在项目文件夹内部'],
    [
      'a backup through a link into the project',
      () => {
        symlinkSync(join(projectPath, 'Content'), join(folder, 'link'), 'junction');
        return backupInto(join(folder, 'link'));
      },
      '备份位置不能放在项目文件夹内部',
    ],
    [
      'two backups in one second',
      async () => {
        const both = await Promise.allSettled([backUp(), backUp()]);
        const [made] = both.flatMap((one) => (one.status === 'fulfilled' ? one.value : []));
        expect(await stateOf(made?.path ?? '')).toEqual(canvasOf(card('a', 7)));
        throw both.find((one) => one.status === 'rejected')?.reason;
      },
      '备份文件夹已存在，请稍后重试',
    ],
    ['a restore to a drive that has gone', () => restoreInto(join(folder, 'gone')), '恢复目标位置不可用'],
    ['a restore into the backup', () => restoreInto(join(projectPath, 'Content')), '恢复位置不能放在备份文件夹内部'],
    [
      'a folder that is no project',
      () => restoreProjectBackup({ backupPath: folder, destinationRoot }),
      '文件夹不存在，或不是有效的岚筑工程',
    ],
    [
      'a backup whose project file was cut short',
      () => {
        writeFileSync(join(projectPath, 'project.vd'), '{"version":1,"id":"vil');
        return restoreInto(destinationRoot);
      },
      '项目文件无效',
    ],
    [
      'a backup whose canvas was cut short',
      () => {
        writeFileSync(config('canvas.json'), readFileSync(config('canvas.json')).subarray(0, 40));
        return restoreInto(destinationRoot);
      },
      '备份中的画布存档已损坏，无法恢复',
    ],
    [
      'a disk without room',
      () => {
        disk.freeBytes = 60 * 1024 ** 2;
        return backUp();
      },
      '目标磁盘可用空间不足，至少还需要约 5 MB',
    ],
    [
      'a disk that is full after two pictures',
      () => {
        disk.copiesUntilFull = 2;
        return backUp();
      },
      'ENOSPC',
    ],
    [
      'the same while restoring',
      () => {
        disk.copiesUntilFull = 2;
        return restoreInto(destinationRoot);
      },
      'ENOSPC',
    ],
  ])('%s', async (what, run, message) => {
    const files = filesIn(projectPath);
    await expect(Promise.resolve().then(run)).rejects.toThrow(message);
    expect(filesIn(projectPath)).toEqual(files);
    expect(readdirSync(destinationRoot)).toHaveLength(what.startsWith('two') ? 1 : 0);
  });
});

test('what the end of the application has cut off is gone after the next start, and nothing else', async () => {
  disk.isHanging = true;
  void backUp();
  void restoreProjectBackup({ backupPath: projectPath, destinationRoot });
  await vi.waitFor(() => expect(disk.hanging).toBe(2));
  disk.isHanging = false;
  // A whole backup, of which the application could not take note any more.
  const whole = (await backUp({ now: NOW + 1000 })).path;
  const notes = join(folder, 'user-data', 'unfinished-copies.json');
  const noted = JSON.parse(readFileSync(notes, 'utf8'));
  const others = [projectPath, join(folder, 'away', '别墅-备份-20240305-090702')];
  write(notes, [...noted, whole, ...others]);

  removeUnfinishedCopies();
  await vi.waitFor(() => expect(readdirSync(destinationRoot)).toEqual([basename(whole)]));
  await vi.waitFor(() => expect(JSON.parse(readFileSync(notes, 'utf8'))).toEqual(others.slice(1)));
  expect(existsSync(join(projectPath, 'project.vd'))).toBe(true);
});

test('a restored folder that a virus scanner goes through is waited for', async () => {
  const { path } = await backUp();
  disk.holds = 50;
  const { project } = await restoreProjectBackup({ backupPath: path, destinationRoot });
  expect(existsSync(join(project.path, 'project.vd'))).toBe(true);
});

test('names of every kind give folders that every file system takes', async () => {
  const long = '𠮷'.repeat(80);
  for (const [name, folderName] of [
    ['宅', '宅'],
    ['客厅\t餐厅', '客厅_餐厅'],
    ['长'.repeat(80), '长'.repeat(72)],
    [`a${long}`, `a${'𠮷'.repeat(35)}`],
    [' ../CON: "?" ', '.._CON_ ___'],
    ['', 'project'],
  ]) {
    write(join(projectPath, 'project.vd'), { id: 'villa', name });
    const { path } = await backUp();
    expect(path).toBe(join(destinationRoot, `${folderName}-备份-20240305-090702`));
  }
});

/** Asks as the window does. */
function asker() {
  const ask = pageRequests(registerBackupRequests);
  return async (...asked: Parameters<typeof ask>) => (await ask(...asked)).answer;
}

test('the user chooses the folders, and the restored project is the first of the account', async () => {
  const ask = asker();
  expect(await ask('project:backup', { projectPath: '' })).toEqual({ ok: false, msg: '请先打开需要备份的项目' });
  expect(await ask('project:restoreBackup', { accountId: '' })).toMatchObject({ ok: false });
  userChooses();
  expect(await ask('project:backup', { projectPath })).toEqual({ ok: false, msg: 'cancel' });
  userChooses(destinationRoot);
  const { path } = await ask('project:backup', { projectPath });
  userChooses(folder).mockResolvedValueOnce({ canceled: false, filePaths: [path] });
  const { project } = await ask('project:restoreBackup', { accountId: 'anna' });
  expect(await listProjects('anna')).toEqual([project]);
  await rememberFolders([path]);
  const isBackup = [path, projectPath, project.path].map((place) => ask('project:isBackup', place));
  expect(await Promise.all(isBackup)).toEqual([true, false, false]);
});

test('a backup can be made while the folder for documents is on a drive that is away', async () => {
  const getPath = app.getPath.bind(app);
  vi.spyOn(app, 'getPath').mockImplementation((name) => {
    if (name === 'documents') throw new Error("Failed to get 'documents' path");
    return getPath(name);
  });
  userChooses(destinationRoot);
  expect(await asker()('project:backup', { projectPath })).toMatchObject({ ok: true });
});
