import { mkdirSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import { canvas } from './canvas';
import { projects } from './projects';
import { type ApplicationOptions, removeUserData, runApplication } from './run-application';
import { startScreens } from './start-screens';

export { photograph } from './photograph';

const SCREENSHOTS = join(tmpdir(), 'studio-screenshots');

export interface StudioOptions extends ApplicationOptions {
  theme?: 'dark' | 'light';
}

export type Studio = Awaited<ReturnType<typeof startStudio>>;

/**
 * The whole application, spoken to in the user's words. Call it in a test: the application ends with the test,
 * which fails when `studio.errors` is not empty by then. Without `userData` it starts as on its very first day.
 */
export async function startStudio({ theme, ...options }: StudioOptions = {}) {
  const application = await runApplication(options);
  const { page, errors } = application;
  onTestFinished(async () => {
    await application.kill();
    if (!options.userData) await removeUserData(application.userData);
    if (errors.length > 0) throw new Error(`Meanwhile, in the application:\n${errors.join('\n')}`);
  });
  if (theme) {
    await page.evaluate((chosen) => localStorage.setItem('vd_theme', chosen), theme);
    await page.reload();
  }
  return {
    ...application,
    ...startScreens(page),
    ...projects(application),
    ...canvas(page),

    /** Answers the path of the picture. */
    async screenshot(name: string): Promise<string> {
      mkdirSync(SCREENSHOTS, { recursive: true });
      const path = join(SCREENSHOTS, `${name}.png`);
      await page.screenshot({ path });
      return path;
    },
  };
}
