/*
 * Replaces parts of a project by links, one kind at a time, runs the application's operations on
 * it, and checks that nothing behind the link has been changed, shown or copied. The set-up before
 * each test builds a project with a canvas, a version, a draft, thumbnails and an export, and
 * leaves its paths and the picture's name in shared variables. linkOut moves a part out and marks
 * it as foreign, useProject gathers the answers of its steps as one text, and contents compares
 * the disk before and after. The last test links the whole project folder instead, where
 * everything has to work.
 */
import { mkdirSync, readdirSync, readFileSync, renameSync, statSync, symlinkSync, writeFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import sharp from 'sharp';
import { beforeEach, expect, test, vi } from 'vitest';
import { errorCode } from '../../desktop/main/disk-troubles';
import { createProjectBackup, restoreProjectBackup } from './backups/project-backup';
import { canvasCache } from './canvas/canvas-cache';
import { loadCanvasState } from './canvas/load-canvas';
import { compactCanvas, saveCanvas, saveCanvasDiff } from './canvas/save-canvas';
import { canvasOf, card, change } from './canvas/test-canvas';
import { registerDraftRequests } from './drafts/draft-requests';
import { exportImages } from './image-files/copy-out';
import { revealImage } from './image-files/file-manager';
import { copyImage, deleteImage, listImages, readImage } from './images/image-store';
import { writeImage } from './images/new-images';
import { pictureRoute } from './images/picture-route';
import { createProject } from './projects/create-project';
import { rememberFolders } from './projects/known-folders';
import { projectCover } from './projects/project-cover';
import { renameProject } from './projects/rename-project';
import { newUserData, pageRequests, userChooses } from './test-user-data';
import { makeThumbnails } from './thumbnails/make-thumbnails';
import { readThumbnail } from './thumbnails/read-thumbnail';
import { buildThumbIndex } from './thumbnails/thumbnail-index';
import { thumbnailRoute } from './thumbnails/thumbnail-route';
import { writeThumbnail } from './thumbnails/write-thumbnail';
import { restoreVersion } from './versions/restore-version';
import { listCanvasVersions } from './versions/version-files';
import { saveVersion } from './versions/version-requests';

/*
 * A stranger's project has a link in the place of something that the application reads, writes or deletes. What lies behind
 * it says "外面", and its pictures are 177 pixels wide.
 */

let folder: string;
let project: string;
let outside: string;
let picture: string;

/**
 * The width tells where a picture comes from: 166 is the project's own, 177 lies outside.
 */
const png = (width: number) =>
  sharp({ create: { width, height: 170, channels: 3, background: '#456' } })
    .png()
    .toBuffer();
const dataURL = (bytes: Buffer) => `data:image/png;base64,${bytes.toString('base64')}`;
/**
 * Each save passes another x, from 0 to 2 in the set-up and from 3 to 5 in useProject, so that no
 * save repeats the one before.
 */
const labelled = (label: string, x = 0) => ({ ...card('a', x), label, src: picture });

beforeEach(async () => {
  const userData = newUserData();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  folder = userData.folder;
  [project, outside] = [join(folder, '客厅'), join(folder, 'outside')];
  mkdirSync(outside);
  userChooses(folder);
  await createProject('anna', '客厅');
  const stored = await writeImage(project, dataURL(await png(166)));
  picture = stored.ok ? stored.name : '';
  await buildThumbIndex(project);
  // The index may reach the disk after the call has answered. statSync throws until the file is
  // there, and waitFor tries again until it does not.
  await vi.waitFor(() => statSync(join(project, 'cache', 'thumbs-32.json')));
  await saveCanvas(project, canvasOf(labelled('里面')));
  await saveVersion(project, '里面');
  await saveCanvas(project, canvasOf(labelled('里面', 1)));
  await saveCanvasDiff(project, change({ nodeUpserts: [labelled('里面', 2)] }));
  await exportImages(project, [{ name: picture, label: '里面' }]);
  await pageRequests(registerDraftRequests)('draft:write', { projectPath: project, nodeId: 'a', text: '里面' });
  // What the set-up has left in memory could otherwise answer the first load, and the link on the
  // disk would never be met.
  canvasCache.clear();
  // Vitest runs a function returned from beforeEach once the test is over, so the folder is
  // removed even after a failure.
  return userData.remove;
});

/** Everything below a folder, by path. */
function contents(path: string): Map<string, Buffer> {
  // By its own entry, a link to a file is no file, so it is left out here and its target counts
  // only where it really lies.
  const files = readdirSync(path, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile());
  return new Map(files.map(({ parentPath, name }) => [join(parentPath, name), readFileSync(join(parentPath, name))]));
}

/** Puts a link in the place of a file or folder; what was there lies behind it, and is recognised. */
async function linkOut(name: string): Promise<void> {
  // Only the last part of the name is kept outside: `Config/canvas.json` goes to `canvas.json`
  // there.
  const [place, target] = [join(project, name), join(outside, basename(name))];
  try {
    renameSync(place, target);
  } catch {
    // Some names, such as those ending in `.tmp`, need not exist in a project at rest. They get a
    // target with the foreign mark, so that a link can still lie in wait where the application
    // would write.
    writeFileSync(target, '{"外面":1}');
  }
  const files = statSync(target).isDirectory() ? [...contents(target).keys()] : [target];
  for (const file of files) {
    // A picture is replaced by one of the foreign width, a text by the same text with the foreign
    // mark. The sums go, since they would no longer fit: a reader could then refuse the content
    // for its sum, and the test would pass without the link having been noticed.
    if (/\.(png|webp)$/.test(file)) writeFileSync(file, await png(177));
    else
      writeFileSync(
        file,
        readFileSync(file, 'utf8')
          .replaceAll('里面', '外面')
          .replaceAll(/,"sum":"\w+"/g, ''),
      );
  }
  mkdirSync(dirname(place), { recursive: true });
  // The kind matters on Windows alone, where a junction to a folder needs no special right but a
  // link to a file does.
  symlinkSync(target, place, statSync(target).isDirectory() ? 'junction' : 'file');
}

/** Does all that the application does with a project; answers what the page would be told. */
async function useProject(path: string): Promise<string> {
  const answers: unknown[] = [];
  await rememberFolders([path]);
  const draft = { projectPath: path, nodeId: 'a' };
  const ask = pageRequests(registerDraftRequests);
  const items = [{ name: picture, label: '里面' }];
  // The body is put into base64 because the test looks for foreign bytes in that form, as they
  // would also stand in a data URL.
  const served = async (answer: Promise<Response>) =>
    Buffer.from(await (await answer).arrayBuffer()).toString('base64');
  // The steps are functions, so that each starts after the one before has ended. Reading comes
  // first and deleting last, since the others need the picture. The names of the thumbnails,
  // however, are read while this list is built, before any step can change them.
  const steps: Array<() => unknown> = [
    () => loadCanvasState(path),
    () => listCanvasVersions(path),
    () => ask('draft:read', draft),
    () => ask('draft:write', { ...draft, text: '改过' }),
    () => ask('draft:write', { ...draft, text: null }),
    () => readImage(path, picture),
    () => served(pictureRoute([path, picture], new Request('virda://studio/'))),
    () => readThumbnail(path, picture, 256),
    () => buildThumbIndex(path),
    ...readdirSync(join(outside, '..', '客厅', 'cache', 'thumbs')).map(
      (name) => () => served(thumbnailRoute([path, name], new Request('virda://studio/'))),
    ),
    () => projectCover(path),
    () => exportImages(path, items),
    () => revealImage(path, picture),
    () => createProjectBackup({ projectPath: path, destinationRoot: folder }),
    () => restoreProjectBackup({ backupPath: path, destinationRoot: folder }),
    () => copyImage(path, picture, path),
    () => makeThumbnails(path, picture),
    async () => writeThumbnail(path, picture, 256, { dataURL: dataURL(await png(166)), width: 166, height: 170 }),
    async () => writeImage(path, dataURL(await png(166))),
    () => saveCanvasDiff(path, change({ nodeUpserts: [labelled('里面', 3)] })),
    () => saveCanvas(path, canvasOf(labelled('里面', 4))),
    () => saveCanvasDiff(path, change({ nodeUpserts: [labelled('里面', 5)] })),
    () => compactCanvas(path, true),
    () => saveVersion(path, '里面'),
    async () => restoreVersion(path, (await listCanvasVersions(path)).at(-1)?.id ?? ''),
    async () => {
      const { id } = JSON.parse(readFileSync(join(project, 'project.vd'), 'utf8'));
      return renameProject('anna', { id, path: project }, '里面');
    },
    () => listImages(path),
    () => deleteImage(path, picture),
  ];
  for (const step of steps) {
    // A step may refuse by throwing. That must not keep the later ones from running, and the text
    // of the error is searched for foreign content like any other answer.
    try {
      answers.push(await step());
    } catch (failure) {
      answers.push(String(failure));
    }
  }
  return JSON.stringify(answers);
}

test.for([
  ...[
    'Content',
    'Config',
    'Config/versions',
    'cache',
    'cache/thumbs',
    '导出图片',
    'Content/*',
    'Config/versions/*',
    'Config/drafts',
    'Config/drafts/*',
  ],
  ...[
    'canvas.json',
    'canvas.json.bak',
    'canvas.json.tmp',
    'canvas.journal.jsonl',
    'canvas.journal.jsonl.tmp',
    'canvas.journal.jsonl.old',
  ].map((name) => `Config/${name}`),
  ...['project.vd', 'project.vd.tmp', 'backup-info.json', 'cache/thumbs-32.json', 'cache/thumbs-32.json.tmp'],
  ...['cache/thumbs/*.webp', 'cache/thumbs/*.meta.json', '导出图片/*', '导出图片/里面.png.tmp'],
])('a link at %s is not followed: nothing behind it changes or is shown', async (name, { skip }) => {
  const [start = '', end] = name.split('*');
  const names = end === undefined ? [name] : readdirSync(join(project, start)).filter((file) => file.endsWith(end));
  try {
    for (const each of names) await linkOut(end === undefined ? each : join(start, each));
  } catch (failure) {
    // Without its developer mode, Windows lets nobody make links to files.
    skip(process.platform === 'win32' && errorCode(failure) === 'EPERM');
    // Reached when skip has not ended the test, so any other failure to make a link still counts.
    throw failure;
  }
  // Taken only now, because linkOut itself writes to the outside folder.
  const before = contents(outside);

  const told = await useProject(project);
  // The maps hold paths and bytes, so a file that was added or deleted shows as well as a changed
  // one.
  expect(contents(outside)).toEqual(before);
  // The width gives away a picture that was made smaller or encoded anew, whose bytes would no
  // longer match. `\b` keeps 1770 from counting as 177.
  expect(told).not.toMatch(/外面|"w(idth)?":177\b/);
  const secrets = [...before.values()];
  for (const bytes of secrets) expect(told).not.toContain(bytes.toString('base64'));
  // A backup and an export hold nothing of it, either.
  for (const [path, bytes] of contents(folder)) {
    // The outside folder is passed over, as it holds the secrets themselves. Backups and restored
    // projects are made in `folder`, so this walk meets them too.
    if (!path.startsWith(outside))
      expect(
        secrets.some((secret) => secret.equals(bytes)),
        path,
      ).toBe(false);
  }
});

// The rule is about links inside a project, not about the way to it. As no step may fail here,
// this also shows that the steps work on an undamaged project, and that the refusals above come
// from the links.
test('the folder of a project may lie behind a link itself', async () => {
  const link = join(folder, '同步');
  symlinkSync(project, link, 'junction');
  const told = await useProject(link);
  expect(told).not.toMatch(/"ok":false|Error/);
});
