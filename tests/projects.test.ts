/*
 * Opens three projects, kills the studio right after the last one is created, and looks for them
 * in the next run. A second account then signs in on the same user data and must find nothing of
 * the first.
 */
import { expect, test } from 'vitest';
import { openFirstProject, photograph, startStudio } from './driver';

test('the projects of each account are open again, even after a crash in the very moment of opening one', async () => {
  const { studio, folder: clients } = await openFirstProject('别墅');
  const [one, two] = [await photograph(clients, '客厅.jpg'), await photograph(clients, '卧室.jpg')];
  await studio.dropPictures([one]);
  await studio.createProject('公寓', clients);
  // One picture here and two there: the number of objects tells later which project is really
  // shown.
  await studio.dropPictures([one, two]);
  await studio.createProject('茶室', clients);
  // Nothing is awaited in between, so an orderly close cannot have written the list.
  await studio.kill();

  const nextDay = await startStudio({ userData: studio.userData });
  const { page } = nextDay;
  await nextDay.projectOpen('茶室');
  expect(await nextDay.openProjects()).toEqual(['别墅', '公寓', '茶室']);
  await nextDay.switchTo('别墅');
  await page.getByText('1 个对象').waitFor();
  await nextDay.switchTo('公寓');
  await page.getByText('2 个对象').waitFor();
  await nextDay.closeProject('茶室');
  await page.click('#btn-welcome');
  await page.locator('.recent-card.has-cover', { hasText: '别墅' }).waitFor();

  await nextDay.switchAccount();
  await nextDay.register({ name: '助理', email: 'assistant@example.com' });
  await page.getByText('还没有项目。').waitFor();
  expect(await nextDay.openProjects()).toEqual([]);
  expect(await page.locator('#st-count').textContent()).toBe('0');
  await nextDay.switchAccount();
  await nextDay.signIn();
  await nextDay.projectOpen('公寓');
  await page.getByText('2 个对象').waitFor();
  // The project closed before the change of account stays closed, and the other two return.
  expect(await nextDay.openProjects()).toEqual(['别墅', '公寓']);
});
