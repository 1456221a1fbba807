/*
 * Follows the number of objects on a canvas through each way of bringing an earlier state back. A
 * version holds two and the canvas has grown to three when it is restored, so 2 and 3 tell the
 * states apart. The result must survive a kill, and then a backup that is restored as a project of
 * its own.
 */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'vitest';
import { openFirstProject, photograph, startStudio } from './driver';

test('a version, the canvas that it replaced and a backup of the project all come back as they were', async () => {
  const { studio, folder: clients } = await openFirstProject('别墅');
  await studio.dropPictures([await photograph(clients, '客厅.jpg'), await photograph(clients, '卧室.jpg')]);
  await studio.page.getByText('2 个对象').waitFor();
  await studio.saveVersion('客厅方案');

  await studio.dropPictures([await photograph(clients, '阳台.jpg')]);
  await studio.page.getByText('3 个对象').waitFor();
  await studio.restoreVersion('客厅方案');
  await studio.page.getByText('2 个对象').waitFor();
  await studio.saved();
  // Restoring the version stored the canvas it replaced under this name, so the count returns from
  // 2 to 3.
  await studio.restoreVersion('恢复前自动备份');
  await studio.page.getByText('3 个对象').waitFor();
  await studio.saved();
  await studio.kill();

  const nextDay = await startStudio({ userData: studio.userData });
  await nextDay.projectOpen('别墅');
  await nextDay.page.getByText('3 个对象').waitFor();

  // The answers have to be ready before the click that opens the dialogs.
  nextDay.answerDialogs(clients);
  await nextDay.page.click('#btn-welcome');
  await nextDay.page.click('#btn-backup-project');
  await nextDay.told('项目备份完成');
  const backup = readdirSync(clients).find((name) => name.startsWith('别墅-备份-')) ?? '';
  nextDay.answerDialogs(join(clients, backup), clients);
  await nextDay.page.click('#btn-restore-backup');
  await nextDay.projectOpen('别墅（恢复）');
  await nextDay.page.getByText('3 个对象').waitFor();
});
