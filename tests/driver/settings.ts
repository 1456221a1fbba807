import type { Page } from 'playwright-core';

/** What a user does in the settings. */
export function settings(page: Page) {
  return {
    /** Opens the settings, if need be, and goes to a page. */
    async openSettings(label: string): Promise<void> {
      if (!(await page.locator('#settings-mask').isVisible())) {
        await page.click('#tb-user');
        await page.click('#um-settings');
      }
      await page.locator('#settings-mask nav button', { hasText: label }).click();
    },

    async chooseSetting(name: string, value: string): Promise<void> {
      await page.getByRole('group', { name }).getByRole('button', { name: value, exact: true }).click();
    },

    /** Every setting on the page that is shown, with what is chosen. */
    async chosenSettings(): Promise<Record<string, string>> {
      const groups = await page.locator('#set-body .segments').all();
      const chosen = await Promise.all(
        groups.map(async (group) => [await group.getAttribute('aria-label'), await group.locator('.on').innerText()]),
      );
      return Object.fromEntries(chosen);
    },
  };
}
