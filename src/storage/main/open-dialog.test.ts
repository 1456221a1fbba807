/*
 * Checks where file dialogs begin and what they leave behind, with prepared answers in place of a
 * user. Each test makes its own user data and removes it at the end, because the folders
 * remembered for each purpose would otherwise carry over. Within a test the order of dialogs
 * matters, since an answer decides where the next dialog for that purpose begins.
 */
import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { app, type OpenDialogOptions } from 'electron';
import { beforeAll, expect, test, vi } from 'vitest';
import { registerBackupRequests } from './backups/backup-requests';
import { driveAnswers } from './canvas/reaching-drives';
import { chooseFile } from './export/chosen-file';
import type { Purpose } from './last-folders';
import { askForPaths } from './open-dialog';
import { newUserData, pageRequests, userChooses } from './test-user-data';

// On a busy machine, the thread that asks drives needs longer to begin than a dialog waits.
beforeAll(() => driveAnswers(process.cwd()));

test('no dialog leaves the process in the folder that was chosen, which nobody could move then', async () => {
  const { folder, remove } = newUserData();
  const here = process.cwd();
  const answers = join(folder, 'answers.json');
  const picture = join(folder, '效果图.png');
  // The answers are used up in order: a list of paths for the dialog that opens, then a single
  // path for the one that saves.
  writeFileSync(answers, JSON.stringify([[folder], picture]));
  vi.stubEnv('STAND_IN_DIALOGS', answers);
  expect(await askForPaths('projects', { properties: ['openDirectory'] })).toEqual([folder]);
  expect(process.cwd()).toBe(here);
  expect(await chooseFile('导出图片', '效果图', { type: 'PNG', extension: 'png' })).toBe(picture);
  expect(process.cwd()).toBe(here);
  vi.unstubAllEnvs();
  remove();
});

test('a dialog begins where its purpose last led, while that folder is there, and else among the documents', async () => {
  const { folder, remove } = newUserData();
  const [photographs, documents] = [join(folder, '现场'), app.getPath('documents')];
  mkdirSync(photographs);
  // The photograph itself is never written; only the folder around it has to exist.
  const asked = userChooses(join(photographs, 'a.jpg'));
  const beginsIn = async (purpose: Purpose, defaultPath: string) => {
    await askForPaths(purpose, { properties: ['openFile'] });
    expect(asked).toHaveBeenLastCalledWith(expect.objectContaining({ defaultPath }));
  };
  // Nothing is remembered yet, so this begins among the documents, and its answer makes the next
  // one begin in `photographs`.
  await beginsIn('pictures', documents);
  await beginsIn('pictures', photographs);
  await beginsIn('projects', documents);
  rmSync(photographs, { recursive: true });
  await beginsIn('pictures', documents);
  remove();
});

test('who restores a backup is not led into it for the new project, nor for the next backup', async () => {
  const { folder, remove } = newUserData();
  const [backups, projects] = [join(folder, 'usb'), join(folder, '项目')];
  for (const path of [join(backups, '王宅-备份'), projects]) mkdirSync(path, { recursive: true });
  const ask = pageRequests(registerBackupRequests);
  const asked = userChooses(projects);
  // Holds for one dialog only; the one after it falls back to `projects`.
  const chosen = (path: string) => asked.mockResolvedValueOnce({ canceled: false, filePaths: [path] });
  chosen(join(backups, '王宅-备份'));
  await ask('project:restoreBackup', { accountId: 'anna' });
  chosen(join(backups, '王宅-备份'));
  await ask('project:restoreBackup', { accountId: 'anna' });
  // Two restores ask four times: backup, new project, backup, new project. The last three show
  // both purposes after the first backup was chosen. For a backup, the folder around it is
  // remembered; for a new project, the chosen folder itself.
  const begunIn = asked.mock.calls.slice(-3).map(([options]) => (options as OpenDialogOptions).defaultPath);
  expect(begunIn).toEqual([app.getPath('documents'), backups, projects]);
  remove();
});
