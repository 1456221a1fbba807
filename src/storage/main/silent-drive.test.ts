import { execFileSync } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { closeSync, mkdirSync, openSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { join, relative, sep } from 'node:path';
import { Worker } from 'node:worker_threads';
import sharp from 'sharp';
import { beforeEach, expect, test, vi } from 'vitest';
import { driveOf } from '../../desktop/main/drives';
import * as durableFiles from '../../desktop/main/durable-files';
import { PAGE_ORIGIN } from '../../desktop/main/page-protocol';
import { canvasOf, card, change } from './canvas/test-canvas';
import { copyImageFile } from './images/new-images';
import { pictureRoute, registerStorageRequests, thumbnailRoute } from './index';
import { rememberFolders } from './projects/known-folders';
import { newUserData, pageRequests } from './test-user-data';

vi.mock('../../desktop/main/drives', { spy: true });
vi.mock('../../desktop/main/durable-files', { spy: true });

const PHOTOGRAPH =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';

let folder: string;
let ask: ReturnType<typeof pageRequests>;

beforeEach(() => {
  const userData = newUserData();
  folder = userData.folder;
  ask = pageRequests(registerStorageRequests);
  // Each folder in here is a drive of its own.
  vi.mocked(driveOf).mockImplementation((path) => relative(folder, path).split(sep)[0] ?? '');
  return userData.remove;
});

async function newProject(name: string): Promise<string> {
  const path = join(folder, name);
  for (const part of ['Content', 'cache/thumbs']) mkdirSync(join(path, part), { recursive: true });
  writeFileSync(join(path, 'project.vd'), JSON.stringify({ id: name }));
  await rememberFolders([path]);
  for (const place of [1, 2, 3]) writeFileSync(join(path, 'Content', `content-${place}.png`), '');
  await ask('canvas:saveDiff', { projectPath: path, fullState: canvasOf(card('a')) });
  return path;
}

/** From now on each file keeps whoever opens it, as on a drive that does not answer. Answers how it answers again. */
function silence(project: string): () => void {
  const files = readdirSync(project, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile());
  const paths = files.map(({ parentPath, name }) => join(parentPath, name));
  for (const path of paths) {
    rmSync(path);
    execFileSync('mkfifo', [path]);
  }
  return () => {
    for (const path of paths) closeSync(openSync(path, 'r+'));
  };
}

test.runIf(process.platform !== 'win32')(
  'whatever the window wants of drives that do not answer, a project on another one is saved, and gets its photographs',
  async () => {
    const terminate = vi.spyOn(Worker.prototype, 'terminate');
    const [villa = '', flat = '', home = ''] = await Promise.all(['villa', 'flat', 'home'].map(newProject));
    const move = (projectPath: string, x: number) =>
      ask('canvas:saveDiff', { projectPath, diff: change({ nodeUpserts: [card('a', x)] }) });
    const answers = [villa, flat].map(silence);
    // Drives that have just answered are not asked again.
    await new Promise((resolve) => setTimeout(resolve, 300));

    const page = new Request(`${PAGE_ORIGIN}/`);
    const silent = [villa, flat].flatMap((projectPath) => [
      move(projectPath, 1),
      ask('canvas:load', projectPath),
      ask('canvas:readAhead', projectPath),
      ask('project:cover', { projectPath }),
      ask('img:list', { projectPath }),
      ...[1, 2, 3].map((place) => ask('img:read', { projectPath, name: `content-${place}.png` })),
      thumbnailRoute([projectPath, 'index.json'], page),
      ...[1, 2, 3].map((place) => pictureRoute([projectPath, `content-${place}.png`], page)),
    ]);
    // So long that all of it has come to its first file.
    await new Promise((resolve) => setTimeout(resolve, 1500));

    expect(await move(home, 1)).toMatchObject({ answer: { ok: true, mode: 'diff' } });
    expect(await ask('img:write', { projectPath: home, dataURL: PHOTOGRAPH })).toMatchObject({ answer: { ok: true } });
    expect(await ask('canvas:compact', home)).toMatchObject({ answer: { ok: true } });
    expect(await move(home, 2)).toMatchObject({ answer: { ok: true } });
    expect(await ask('canvas:load', home)).toMatchObject({ answer: { state: canvasOf(card('a', 2)) } });

    const answering = setInterval(() => {
      for (const answer of answers) answer();
    }, 5);
    await Promise.all(silent);
    clearInterval(answering);
    // On Windows, the application would end with it.
    expect(terminate).not.toHaveBeenCalled();
  },
);

test.runIf(process.platform !== 'win32')(
  'photographs on a drive that goes silent while they are imported leave threads for everything else',
  async () => {
    const home = await newProject('home');
    const camera = join(folder, 'camera');
    mkdirSync(camera);
    const photographs = [1, 2, 3, 4, 5, 6].map((place) => join(camera, `${place}.png`));
    for (const path of photographs) writeFileSync(path, '');
    const answer = silence(camera);
    const coming = photographs.map((path) => copyImageFile(home, path).catch(() => null));
    await new Promise((resolve) => setTimeout(resolve, 300));

    expect(await ask('img:write', { projectPath: home, dataURL: PHOTOGRAPH })).toMatchObject({ answer: { ok: true } });
    const answering = setInterval(answer, 5);
    await Promise.all(coming);
    clearInterval(answering);
  },
);

test('photographs for a project on a drive that goes silent keep no others waiting', async () => {
  const [villa = '', home = ''] = await Promise.all(['villa', 'home'].map(newProject));
  const photograph = join(folder, 'desk', 'photograph.png');
  mkdirSync(join(folder, 'desk'));
  writeFileSync(
    photograph,
    await sharp(randomBytes(400 * 400 * 3), { raw: { width: 400, height: 400, channels: 3 } })
      .png()
      .toBuffer(),
  );
  const { makeFolder } = await vi.importActual<typeof import('../../desktop/main/durable-files')>(
    '../../desktop/main/durable-files',
  );
  vi.mocked(durableFiles.makeFolder).mockImplementation((path) =>
    path.startsWith(villa) ? new Promise(() => {}) : makeFolder(path),
  );
  void copyImageFile(villa, photograph);
  expect(await copyImageFile(home, photograph)).toMatchObject({ ok: true, w: 400 });
});
