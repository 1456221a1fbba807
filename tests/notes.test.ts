/*
 * Closes the window while a note is still in its editor, chooses to save, and starts again on the
 * same user data; the title of the selected note must then give back the markup as plain signs and
 * the emoji unharmed.
 */
import { expect, test } from 'vitest';
import { openFirstProject, startStudio } from './driver';

test('a note that is still being written as the window closes is there again', async () => {
  const { studio } = await openFirstProject();
  await studio.beginNote('量窗洞 <b>2,860</b> 💡');
  await studio.saved();
  await studio.page.click('#win-close');
  await studio.leaveBy('text=保存并退出');

  const { page, projectOpen } = await startStudio({ userData: studio.userData });
  await projectOpen('样板间');
  await page.keyboard.press('Control+a');
  await page.getByText('便签 · 双击编辑内容').waitFor();
  expect(await page.locator('#st-sel').getAttribute('title')).toBe('便签：量窗洞 <b>2,860</b> 💡');
});
