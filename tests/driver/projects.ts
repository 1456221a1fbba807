import type { Application } from './run-application';

/** What a user does with projects. */
export function projects({ page, answerDialogs }: Application) {
  const open = (name: string) => page.locator('#project-tabs .active:not(.loading)', { hasText: name }).waitFor();
  return {
    /** Creates a project below a folder, which is chosen in the system's dialog. */
    async createProject(name: string, folder: string): Promise<void> {
      answerDialogs(folder);
      const field = page.locator('#welcome-mask input[name="name"]');
      if (!(await field.isVisible())) await page.click('#btn-welcome');
      await field.fill(name);
      await field.press('Enter');
      await open(name);
    },

    /** Opens one of the recent projects. */
    async openProject(name: string): Promise<void> {
      const card = page.locator('#welcome-mask .recent-card', { hasText: name });
      if (!(await card.isVisible())) await page.click('#btn-welcome');
      await card.click();
      await open(name);
    },

    /** Waits until a project is open with everything on its canvas. */
    projectOpen: open,

    /** Waits until all changes are on the disk. */
    async saved(): Promise<void> {
      await page.locator('#project-tabs .active:not(.dirty)').waitFor();
    },
  };
}
