import type { Application } from './run-application';

/** What a user does with projects. */
export function projects({ page, answerDialogs }: Application) {
  const tab = (name: string) => page.locator('#project-tabs [role=tab]', { hasText: name });
  const open = (name: string) => page.locator('#project-tabs .active:not(.loading)', { hasText: name }).waitFor();
  /** Opens the welcome dialog, unless it is there or comes by itself, as after a sign-in without projects. */
  const openWelcome = async () => {
    const dialog = page.locator('#welcome-mask');
    await dialog.or(page.locator('#project-tabs .active:not(.loading)')).first().waitFor();
    if (!(await dialog.isVisible())) await page.click('#btn-welcome');
  };
  return {
    /** Creates a project below a folder, which is chosen in the system's dialog. */
    async createProject(name: string, folder: string): Promise<void> {
      answerDialogs(folder);
      await openWelcome();
      const field = page.locator('#welcome-mask input[name="name"]');
      await field.fill(name);
      await field.press('Enter');
      await open(name);
    },

    /** Opens one of the recent projects. */
    async openProject(name: string): Promise<void> {
      await openWelcome();
      await page.locator('#welcome-mask .recent-card', { hasText: name }).click();
      await open(name);
    },

    /** Goes to another of the open projects. */
    async switchTo(name: string): Promise<void> {
      await tab(name).click();
      await open(name);
    },

    async closeProject(name: string): Promise<void> {
      await tab(name).hover();
      await tab(name).getByRole('button').click();
      await tab(name).waitFor({ state: 'detached' });
    },

    /** The names in the strip. */
    openProjects: () => page.locator('#project-tabs .name').allTextContents(),

    /** Leaves for the sign-in screen. */
    async switchAccount(): Promise<void> {
      await openWelcome();
      await page.click('#btn-logout');
      await page.locator('#screen-auth').waitFor();
    },

    /** Waits until a project is open with everything on its canvas. */
    projectOpen: open,

    /** Waits until all changes are on the disk. */
    async saved(): Promise<void> {
      await page.locator('#project-tabs .active:not(.dirty)').waitFor();
    },
  };
}
