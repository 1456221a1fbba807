import { chrome } from './chrome';
import { told } from './messages';
import type { Application } from './run-application';

/** What a user does to get pictures out of the application. */
export function exporting({ page, answerDialogs }: Application) {
  return {
    /** Exports the canvas into a file, with the choices named; the others stay as they are offered. */
    async exportCanvas(file: string, ...choices: string[]): Promise<void> {
      answerDialogs(file);
      await chrome(page).chooseFromUserMenu('导出画布');
      for (const choice of choices) await page.getByRole('button', { name: choice, exact: true }).click();
      await page.getByRole('button', { name: '导出', exact: true }).click();
      await told(page, `已导出：${file}`);
    },
  };
}
