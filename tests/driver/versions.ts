/*
 * Saves and restores project versions through the versions panel, opening the panel first where
 * necessary and waiting for the visible result of each action.
 */
import type { Page } from 'playwright-core';
import { told } from './messages';

/** What a user does with the versions of a project. */
export function versions(page: Page) {
  const open = async () => {
    // Clicks only while the list is hidden, so both actions can start from either state.
    if (!(await page.locator('#version-list').isVisible())) await page.click('[data-rail="versions"]');
  };
  return {
    async saveVersion(name: string): Promise<void> {
      await open();
      await page.click('text=保存当前版本');
      await page.locator('.modal-mask.top input').fill(name);
      await page.keyboard.press('Enter');
      await page.locator('.version', { hasText: name }).waitFor();
      await page.keyboard.press('Escape');
    },

    async restoreVersion(name: string): Promise<void> {
      await open();
      // The name matches as a part of the row's text, so a name contained in another version's row
      // would make this click ambiguous.
      await page.locator('.version', { hasText: name }).getByText('恢复', { exact: true }).click();
      await page.locator('.modal-mask.top button.primary').click();
      await told(page, `已恢复版本：${name}`);
    },
  };
}
