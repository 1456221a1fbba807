import type { Application } from './run-application';

/** What a user does with the assistant. */
export function assistant({ page }: Application) {
  return {
    toggleAssistant: () => page.keyboard.press('Control+j'),

    async tellAssistant(words: string): Promise<void> {
      await page.locator('#copilot-input').fill(words);
      await page.keyboard.press('Enter');
    },

    /** Presses a button of its last plan. */
    pressPlan: (name: string) => page.locator('.plan-card').last().getByRole('button', { name }).click(),

    /** Waits until its last plan says so. */
    planSays: (words: string) => page.locator('.plan-card').last().getByText(words).waitFor(),
  };
}
