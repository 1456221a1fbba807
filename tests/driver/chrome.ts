import type { Page } from 'playwright-core';

/** What a user does with the tool rail and the account's menu. */
export function chrome(page: Page) {
  return {
    /** Presses a button of the tool rail, named by the start of its tip. */
    async pressRail(name: string): Promise<void> {
      await page.locator(`#vd-rail [data-tip^="${name}"]`).click();
    },

    /** Opens the account's menu and chooses an entry. */
    async chooseFromUserMenu(label: string): Promise<void> {
      await page.click('#tb-user');
      await page.locator('#user-menu button', { hasText: label }).click();
    },
  };
}
