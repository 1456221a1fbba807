import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { chooseFile } from './export/chosen-file';
import { askForPaths } from './open-dialog';
import { newUserData } from './test-user-data';

test('no dialog leaves the process in the folder that was chosen, which nobody could move then', async () => {
  const { folder, remove } = newUserData();
  const here = process.cwd();
  const answers = join(folder, 'answers.json');
  const picture = join(folder, '效果图.png');
  writeFileSync(answers, JSON.stringify([[folder], picture]));
  vi.stubEnv('STAND_IN_DIALOGS', answers);
  expect(await askForPaths({ properties: ['openDirectory'] })).toEqual([folder]);
  expect(process.cwd()).toBe(here);
  expect(await chooseFile('导出图片', '效果图', { type: 'PNG', extension: 'png' })).toBe(picture);
  expect(process.cwd()).toBe(here);
  vi.unstubAllEnvs();
  remove();
});
