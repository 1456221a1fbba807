/*
 * Runs the project functions against real folders in a temporary place, with only the system's
 * dialog, the warnings and, for the guide, the application's path replaced. Most tests create
 * projects through the dialog, then move, copy or damage their folders by hand and look at both
 * the answer and the account's list. The cover tests write canvases and thumbnails of their own
 * and tell from the returned picture which one was taken.
 */
import { cpSync, existsSync, mkdirSync, readdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { app } from 'electron';
import sharp from 'sharp';
import { beforeEach, describe, expect, test, vi } from 'vitest';
import type { ProjectRecord } from '../../../contract/projects';
import { saveCanvas, saveCanvasDiff } from '../canvas/save-canvas';
import { canvasOf, card, change } from '../canvas/test-canvas';
import { newUserData, userChooses } from '../test-user-data';
import { thumbCacheInfo } from '../thumbnails/thumbnail-files';
import { storeThumbnail } from '../thumbnails/write-thumbnail';
import { createProject } from './create-project';
import { openGuideProject } from './guide-project';
import { isProjectFolder } from './known-folders';
import { openProjects } from './open-projects';
import { projectCover } from './project-cover';
import { BACKUP_INFO } from './project-file';
import { changeProjectRecord, listProjects, putProjectsFirst } from './registry';
import { renameProject } from './rename-project';

const ANNA = 'anna';
/**
 * Set anew before each test. It holds the user data as well as the places that the dialog chooses.
 */
let folder: string;

// Vitest calls the function returned here after the test, which removes the folder again.
beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const userData = newUserData();
  folder = userData.folder;
  return userData.remove;
});

/**
 * Throws on a refusal, so that tests which need a project fail at its creation and not at some
 * later expectation.
 */
async function created(name: string, place = folder): Promise<ProjectRecord> {
  userChooses(place);
  const answer = await createProject(ANNA, name);
  if (!answer.ok) throw new Error(answer.msg);
  return answer.project;
}

const namesOf = (projects: ProjectRecord[]) => projects.map(({ name }) => name);
const readFile = (...parts: string[]) => JSON.parse(readFileSync(join(...parts), 'utf8'));

describe('a new project', () => {
  test('gets a folder where the user wants it, under a name that a folder can have', async () => {
    const dialog = userChooses(folder);
    const answer = await createProject(ANNA, ' 客厅 A/B: 定稿? ');
    // The title has the trimmed name as typed, not the one that the folder gets.
    expect(dialog.mock.calls[0]?.[0]).toMatchObject({ title: '选择「客厅 A/B: 定稿?」的存放位置' });
    // The slash, the colon and the question mark each become an underscore, while the spaces
    // inside stay.
    const path = join(folder, '客厅 A_B_ 定稿_');
    expect(answer).toMatchObject({ ok: true, project: { name: '客厅 A/B: 定稿?', path } });
    expect(readdirSync(path).sort()).toEqual(['Config', 'Content', 'cache', 'project.vd']);
    // On a refusal the expected value would be [false], so the expectation fails instead of
    // passing by accident.
    expect(await listProjects(ANNA)).toEqual([answer.ok && answer.project]);
    // Whoever gets the folder need not know where its sender keeps it.
    expect({ ...readFile(path, 'project.vd'), path }).toEqual({ version: 1, ...(answer.ok && answer.project) });
    expect(await listProjects('berta')).toEqual([]);
  });

  // `Consul` shows that a reserved name counts only as a whole, and `nul.旧` that an ending does
  // not make it free.
  test.each([
    ['王宅..', '王宅'],
    ['CON', 'CON_'],
    ['nul.旧', 'nul_.旧'],
    ['Consul', 'Consul'],
    ['..', '_'],
  ])('called %s gets the folder %s, which Windows can hold too', async (name, folderName) => {
    // Only the path is adapted: the project itself keeps the name as typed.
    expect(await created(name)).toMatchObject({ name, path: join(folder, folderName) });
  });

  test('takes the place of one whose creation a crash has cut off', async () => {
    // One of the subfolders and a temporary project file, but no finished one: just what the check
    // for a leftover lets through.
    mkdirSync(join(folder, '书房', 'Content'), { recursive: true });
    writeFileSync(join(folder, '书房', 'project.vd.tmp'), '{');
    const { path, id } = await created('书房');
    expect(readFile(path, 'project.vd')).toMatchObject({ id });
    expect(readdirSync(path).sort()).toEqual(['Config', 'Content', 'cache', 'project.vd']);
  });

  test('says why it cannot be made, and leaves nothing half made', async () => {
    await created('卧室');
    writeFileSync(join(folder, 'a file'), '');
    // An empty place stands for a cancelled dialog. The long name has 300 characters, more than a
    // folder's name can have, and the last row picks a file as the place, in which no folder can
    // be made.
    for (const [name, place, msg] of [
      ['  ', folder, '请输入项目名称，如：样板间-三居室140㎡'],
      ['书房', '', 'cancel'],
      ['卧室', folder, '该位置已存在同名文件夹'],
      ['长'.repeat(300), folder, expect.stringContaining('无法创建项目文件夹：')],
      ['书房', join(folder, 'a file'), '无法创建项目文件夹：文件或文件夹不存在，可能已被移动或删除'],
    ] as const) {
      userChooses(...(place ? [place] : []));
      expect(await createProject(ANNA, name)).toEqual({ ok: false, msg });
    }
    // The account's folder cannot be written: the project's own must not stay behind.
    writeFileSync(join(folder, 'user-data', 'workspaces', 'carla'), '');
    // The project's folder can be made and filled here, and the failure comes only with the list.
    // So this goes through the clean-up, which the refusals above never reach.
    userChooses(folder);
    expect(await createProject('carla', '书房')).toMatchObject({
      ok: false,
      msg: expect.stringMatching(/^无法创建项目：/),
    });
    expect(existsSync(join(folder, '书房'))).toBe(false);
    expect(namesOf(await listProjects(ANNA))).toEqual(['卧室']);
  });

  test('does not take the place of a list that cannot be read', async () => {
    await created('卧室');
    const workspace = join(folder, 'user-data', 'workspaces', ANNA);
    // JSON that ends in the middle of a string, as after an interrupted write.
    writeFileSync(join(workspace, 'projects.json'), '[{"id":"cut o');
    expect(await listProjects(ANNA)).toEqual([]);
    await created('书房');
    expect(namesOf(await listProjects(ANNA))).toEqual(['书房']);
    // The damaged list is kept under another name beside the new one, with its content unchanged,
    // so its entries are not lost to the next write.
    const kept = readdirSync(workspace).find((name) => name.includes('unreadable')) ?? '';
    expect(readFileSync(join(workspace, kept), 'utf8')).toBe('[{"id":"cut o');
  });
});

test('renaming changes the name in the list and in the project, and nothing on a refusal', async () => {
  const bedroom = await created('卧室');
  const study = await created('Study');
  const elsewhere = await created('客厅');
  // The list still has the old path, so the project is found there but its project file is not.
  renameSync(elsewhere.path, join(folder, 'moved'));
  // A drive that is not connected. Its project may come back, so its name stays taken, unlike that
  // of a project whose folder is gone from a drive that is there.
  const awayDrive = process.platform === 'win32' ? 'Q:\\' : '/Volumes/away';
  await putProjectsFirst(ANNA, [{ ...study, id: 'away', name: '阁楼', path: join(awayDrive, '阁楼') }]);
  // 81 characters are one more than allowed. `a copy` has a known id with an unknown path, and `
  // STUDY ` meets `Study` once it is trimmed and case is ignored.
  for (const [project, name, msg] of [
    [bedroom, ' ', '项目名称不能为空'],
    [bedroom, 'x'.repeat(81), '项目名称不能超过 80 个字符'],
    [{ ...bedroom, id: 'nobody' }, '书房', '找不到要重命名的项目'],
    [{ ...bedroom, path: join(folder, 'a copy') }, '书房', '找不到要重命名的项目'],
    [bedroom, ' STUDY ', '已有同名项目，请换一个名称'],
    [bedroom, '阁楼', '已有同名项目，请换一个名称'],
    [elsewhere, '餐厅', '项目文件不可用，无法重命名'],
  ] as const) {
    expect(await renameProject(ANNA, project, name)).toEqual({ ok: false, msg });
  }
  // The project itself is left out when names are compared, or a change of case only would be
  // refused as a duplicate.
  expect(await renameProject(ANNA, study, ' study ')).toEqual({ ok: true, project: { ...study, name: 'study' } });
  // Renaming moves nothing: the order is still that of entry, newest first, and the refusals above
  // have left no trace.
  expect(namesOf(await listProjects(ANNA))).toEqual(['阁楼', '客厅', 'study', '卧室']);
  expect(readFile(study.path, 'project.vd')).toMatchObject({ name: 'study', updatedAt: expect.any(Number) });
  // Nobody finds the other one under this name any more.
  expect(await renameProject(ANNA, bedroom, '客厅')).toMatchObject({ ok: true });
});

test('opening project files enters them at the front, with the folder that they lie in now', async () => {
  const bedroom = await created('卧室');
  const study = await created('书房');
  const moved = join(folder, 'moved');
  // The id stays the same while the old path is gone, so opening it from the new place must
  // replace the old entry.
  renameSync(bedroom.path, moved);
  const broken = join(folder, 'broken.vd');
  writeFileSync(broken, '{"name":"no id"}');

  userChooses();
  expect(await openProjects(ANNA)).toEqual({ ok: false, msg: 'cancel' });
  userChooses(broken);
  expect(await openProjects(ANNA)).toEqual({ ok: false, msg: '所选文件都不是有效的岚筑工程' });
  // A folder of that name cannot be read either, as a file in the cloud without a connection.
  mkdirSync(join(folder, 'away.vd'));
  // One file names no project and the other fails to be read. With nothing opened, the message
  // tells of the reading failure, since trying again may help there.
  userChooses(broken, join(folder, 'away.vd'));
  expect(await openProjects(ANNA)).toMatchObject({ ok: false, msg: expect.stringContaining('暂时无法读取') });
  userChooses(broken, join(moved, 'project.vd'));
  const opened = await openProjects(ANNA);
  expect(opened).toMatchObject({
    ok: true,
    project: { id: bedroom.id, name: '卧室', path: moved },
    skipped: ['broken.vd'],
  });
  // Two entries, not three: the one with the old path has given way to the moved project, which
  // now stands in front.
  expect(await listProjects(ANNA)).toEqual([opened.ok && opened.project, study]);

  await changeProjectRecord(ANNA, study, { lastOpened: 7 });
  // The guide is in no list, so this must neither fail nor add an entry.
  await changeProjectRecord(ANNA, { ...study, id: 'guide-project-0000-0000' }, { lastOpened: 7 });
  expect((await listProjects(ANNA)).map(({ lastOpened }) => lastOpened === 7)).toEqual([false, true]);
});

test('a name that the project’s own folder does not take is not in the list either', async () => {
  const study = await created('书房');
  // A folder where the temporary file has to go makes the writing of the project file fail.
  mkdirSync(join(study.path, 'project.vd.tmp'));
  expect(await renameProject(ANNA, study, '卧室')).toMatchObject({ ok: false });
  // Holds only because the project file is written before the list: the other way round, the list
  // would already have the new name.
  expect(await listProjects(ANNA)).toEqual([study]);
});

test('a copy of a project folder is listed beside its original, and each has its own name and time', async () => {
  const study = await created('书房');
  const path = join(folder, '书房 二稿');
  // The copy brings its project file along, and so the same id. From here on only the path tells
  // the two apart.
  cpSync(study.path, path, { recursive: true });
  userChooses(join(path, 'project.vd'));
  await openProjects(ANNA);
  const copy = { id: study.id, path };
  expect(await renameProject(ANNA, copy, '书房 二稿')).toMatchObject({ ok: true });
  await changeProjectRecord(ANNA, copy, { lastOpened: 7 });
  expect(await listProjects(ANNA)).toEqual([
    expect.objectContaining({ ...copy, name: '书房 二稿', lastOpened: 7 }),
    study,
  ]);
});

test('nobody goes on in a backup by mistake: its original stays in the list, and the backup goes by its folder', async () => {
  const study = await created('书房');
  const backup = join(folder, '书房-备份-20240305-090702');
  cpSync(study.path, backup, { recursive: true });
  // The file's presence alone marks a backup; its content plays no part in that.
  writeFileSync(join(backup, BACKUP_INFO), '{}');
  userChooses(join(backup, 'project.vd'));
  const copy = { id: study.id, name: basename(backup), path: backup };
  expect(await openProjects(ANNA)).toMatchObject({ ok: true, project: copy });
  // The backup was opened and answered for, but it is not entered.
  expect(await listProjects(ANNA)).toEqual([study]);
  // On another computer, it is the project, and here once there is no other.
  renameSync(study.path, join(folder, 'gone'));
  // Berta's list never had the original, and in Anna's its folder is gone. Either way no original
  // is present, so the backup is listed under the name in its project file.
  for (const account of ['berta', ANNA]) {
    expect(await openProjects(account)).toMatchObject({ ok: true, project: { name: '书房', path: backup } });
    expect(await listProjects(account)).toMatchObject([{ name: '书房', path: backup }]);
  }
});

test('the guide keeps its edits until the application brings another version of it', async () => {
  // The temporary folder has no guide assets yet, so the shipped version counts as 1.
  vi.spyOn(app, 'getAppPath').mockReturnValue(folder);
  const first = await openGuideProject(ANNA);
  if (!first.ok) throw new Error(first.msg);
  // A new guide has a project file but no canvas, which is what `exists` tells.
  expect(first).toMatchObject({ exists: false, project: { id: 'guide-project-0000-0000', name: '新手使用说明书' } });
  const { path } = first.project;
  await saveCanvas(path, canvasOf(card('mine')));
  expect(await openGuideProject(ANNA)).toMatchObject({ ok: true, exists: true });

  mkdirSync(join(folder, 'assets', 'guide-project'), { recursive: true });
  writeFileSync(join(folder, 'assets', 'guide-project', 'guide-version.json'), '{"version":2,"note":""}');
  // Version 2 is shipped by now, but the guide is open, so its canvas stays.
  expect(await openGuideProject(ANNA, true)).toMatchObject({ ok: true, exists: true });
  const renewed = await openGuideProject(ANNA);
  const name = '新手使用说明书（旧版）';
  expect(renewed).toMatchObject({ ok: true, exists: false, earlier: name });
  // What the newcomer has made, and perhaps paid for, is a project of its own.
  const listed = await listProjects(ANNA);
  // A single entry after several openings: only the guide that was moved aside is listed, never
  // the current one.
  expect(listed).toMatchObject([{ name }]);
  const earlier = listed[0]?.path ?? '';
  // The new path must be known as a project's folder too, or the window could list the project but
  // not open it.
  expect([readFile(earlier, 'project.vd'), await isProjectFolder(earlier)]).toMatchObject([{ name }, true]);
  expect(readFileSync(join(earlier, 'Config', 'canvas.json'), 'utf8')).toContain('mine');
  expect(readFile(path, 'project.vd')).toMatchObject({ guideVersion: 2 });
  // The old canvas is forgotten, too.
  expect(await saveCanvasDiff(path, change({}))).toMatchObject({ ok: false });
});

test('a cover shows what was generated last, then what was imported, and small pictures only for want of others', async () => {
  const { path } = await created('卧室');
  expect(await projectCover(path)).toEqual({ ok: false });
  const ofSide = (width: number) =>
    sharp({ create: { width, height: width, channels: 3, background: '#803020' } })
      .jpeg()
      .toBuffer();
  let pixel = await ofSide(1);
  // The text behind the JPEG data does not disturb decoding and tells later which thumbnail was
  // served. `side` is only what the metadata says of the picture, independent of the size of the
  // stored one.
  const addThumbnail = async (source: string, tier: 32 | 256 | 1024, side: number) => {
    writeFileSync(join(path, 'Content', source), '');
    const { base = '' } = (await thumbCacheInfo(path, source, tier)) ?? {};
    const picture = { bytes: Buffer.concat([pixel, Buffer.from(`${source} ${tier}`)]), format: 'jpg' } as const;
    await storeThumbnail(base, tier, picture, { source, width: side, height: side });
  };
  // Cuts off as many bytes as the plain JPEG has, which leaves the text, such as `small.png 32`.
  const cover = async () => {
    const answer = await projectCover(path);
    return (
      answer.ok && [
        Buffer.from(answer.dataURL.replace('data:image/jpeg;base64,', ''), 'base64').subarray(pixel.length).toString(),
        answer.name,
        answer.width,
      ]
    );
  };
  await saveCanvas(
    path,
    canvasOf(
      { id: '1', type: 'variant', results: ['old.png', 'shown.png'], cur: 1 },
      { id: '2', type: 'layout', layout: { items: [{ src: 'laid-out.png' }] } },
      { id: '3', type: 'image', src: 'imported.png' },
      { id: '4', type: 'image', src: 'small.png' },
    ),
  );
  // Not on the canvas, and both sides are below 160. So no thumbnail qualifies by rank, and the
  // largest area decides: 120 × 120 against 100 × 100.
  await addThumbnail('tiny.png', 32, 100);
  await addThumbnail('small.png', 32, 120);
  expect(await cover()).toEqual(['small.png 32', 'small.png', 120]);
  // This one is on the canvas and large enough, so it wins by rank and the search by area is not
  // needed.
  await addThumbnail('imported.png', 1024, 4000);
  expect(await cover()).toEqual(['imported.png 1024', 'imported.png', 4000]);
  await addThumbnail('old.png', 1024, 800);
  // A side of 0 stands for an unknown size, which does not count as tiny. `shown.png` is the
  // variant's current result, index 1, and comes before `old.png`; of its two thumbnails the
  // larger tier is tried first.
  await addThumbnail('shown.png', 256, 0);
  await addThumbnail('shown.png', 1024, 0);
  expect(await cover()).toEqual(['shown.png 1024', 'shown.png', 0]);

  // A stranger's project can have anything there, also what fills the memory of the home screen.
  pixel = await ofSide(5000);
  // The metadata claims 1024 while the picture itself is 5000 wide, so the refusal must come from
  // the stored bytes.
  await addThumbnail('shown.png', 1024, 1024);
  expect(await cover()).toBe(false);
});

test('a cover shows a photograph, and a plan only where there is nothing else', async () => {
  const { path } = await created('别墅');
  // Draws one outline on a flat area. Only the colours differ: dark on near white looks like a
  // plan, brown on beige like a photograph.
  const add = async (source: string, wall: string, area: string) => {
    writeFileSync(join(path, 'Content', source), '');
    const { base = '' } = (await thumbCacheInfo(path, source, 256)) ?? {};
    const svg = `<svg width="256" height="256"><rect width="256" height="256" fill="${area}"/><rect x="20" y="20" width="210" height="210" fill="none" stroke="${wall}" stroke-width="6"/></svg>`;
    const picture = { bytes: await sharp(Buffer.from(svg)).webp().toBuffer(), format: 'webp' } as const;
    await storeThumbnail(base, 256, picture, { source, width: 2000, height: 2000 });
  };
  // The plan is the later node and so ranks before the room. Without the search for photographs,
  // it would be the cover in both cases.
  await saveCanvas(
    path,
    canvasOf({ id: '1', type: 'image', src: 'room.png' }, { id: '2', type: 'image', src: 'plan.png' }),
  );
  // The room has no thumbnail yet, so the plan is the only candidate and serves as the fallback.
  await add('plan.png', '#222', '#fbfaf7');
  expect(await projectCover(path)).toMatchObject({ name: 'plan.png' });
  await add('room.png', '#443322', '#c8b8a0');
  expect(await projectCover(path)).toMatchObject({ name: 'room.png' });
});

test('a cover shows its picture turned as it is on the canvas, also when that is merged into a card', async () => {
  const { path } = await created('老宅');
  writeFileSync(join(path, 'Content', 'room.png'), '');
  const { base = '' } = (await thumbCacheInfo(path, 'room.png', 256)) ?? {};
  // A square of 128 with another of 128 added at its right gives 256 × 128, so a quarter turn
  // shows in the measurements.
  const half = { create: { width: 128, height: 128, channels: 3, background: '#803020' } } as const;
  const bytes = await sharp(half).extend({ right: 128, background: '#203080' }).webp().toBuffer();
  await storeThumbnail(base, 256, { bytes, format: 'webp' }, { source: 'room.png', width: 2000, height: 1000 });
  const photograph = { id: '1', type: 'image', src: 'room.png', rotation: 90 };
  // The same picture twice: once as a node of its own, once inside a collapsed card's template,
  // where both the picture and its rotation have to be found.
  for (const node of [photograph, { id: '2', type: 'collapsed', template: { nodes: [photograph] } }]) {
    await saveCanvas(path, canvasOf(node));
    const cover = await projectCover(path);
    const shown = sharp(Buffer.from(cover.ok ? (cover.dataURL.split(',')[1] ?? '') : '', 'base64'));
    // 256 × 128 turned by 90 degrees. An unturned cover would still be 256 wide.
    expect(await shown.metadata()).toMatchObject({ width: 128, height: 256 });
  }
});
