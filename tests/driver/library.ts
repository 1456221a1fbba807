import type { Page } from 'playwright-core';
import { canvas, type Point } from './canvas';
import { told } from './messages';

/** What a user does with the asset library. */
export function library(page: Page) {
  const row = (name: string) => page.locator('#studio-assets li', { hasText: name }).first();
  return {
    /** Shows a part of it in the drawer. */
    async openLibrary(part: '通用资产' | '工作流'): Promise<void> {
      // By its role, the page would be searched for so long that benchmarks would count it.
      const choice = page.locator('.asset-scopes > button', { hasText: part });
      if (!(await choice.isVisible())) await page.keyboard.press('Control+k');
      await choice.click();
    },

    /** Keeps what is selected as a workflow. */
    async saveWorkflow(name: string): Promise<void> {
      await page.keyboard.press('Shift+g');
      await page.getByLabel('名称', { exact: true }).fill(name);
      await page.getByRole('button', { name: '保存到工作流' }).click();
      await told(page, `已保存工作流资产：${name}`);
    },

    /** Drags an entry from the drawer to a point of the window. */
    async dragAsset(name: string, to: Point): Promise<void> {
      const box = await row(name).locator('.asset-thumb').boundingBox();
      if (!box) throw new Error(`${name} is not shown`);
      await canvas(page).drag({ x: box.x + box.width / 2, y: box.y + box.height / 2 }, to);
    },

    async deleteAsset(name: string): Promise<void> {
      await row(name).hover();
      await row(name).getByRole('button', { name: /^删/ }).click();
      await page.getByRole('dialog').getByRole('button', { name: '删除' }).click();
      await told(page, '已删除工作流资产');
    },
  };
}
