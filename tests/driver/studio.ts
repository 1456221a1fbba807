/*
 * Starts the application and merges the helpers of the neighbouring modules into one flat object,
 * so that a test can call them all on a single value. Some helpers get only the page, others the
 * whole application. The application's own members come first in the result, and a wait for
 * messages and a screenshot are added at the end.
 */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { assistant } from './assistant';
import { canvas } from './canvas';
import { chrome } from './chrome';
import { engines } from './engines';
import { exporting } from './exporting';
import { generating } from './generating';
import { library } from './library';
import { told } from './messages';
import { projects } from './projects';
import { type ApplicationOptions, runApplication } from './run-application';
import { settings } from './settings';
import { startScreens } from './start-screens';
import { versions } from './versions';

const SCREENSHOTS = fileURLToPath(new URL('../../out/screenshots', import.meta.url));

export interface StudioOptions extends ApplicationOptions {
  theme?: 'dark' | 'light';
}

export type Studio = Awaited<ReturnType<typeof openStudio>>;

/** The whole application, spoken to in the user's words. Whoever opens it also ends it. */
export async function openStudio({ theme, ...options }: StudioOptions = {}) {
  const application = await runApplication(options);
  const { page } = application;
  // The page is already loaded when the theme goes into localStorage, so the reload is what lets
  // it start with that value.
  if (theme) {
    await page.evaluate((chosen) => localStorage.setItem('vd_theme', chosen), theme);
    await page.reload();
  }
  // A later spread replaces an earlier member of the same name without a word, so the modules must
  // not share names.
  return {
    ...application,
    ...startScreens(page),
    ...projects(application),
    ...canvas(page),
    ...chrome(page),
    ...settings(page),
    ...engines(page),
    ...versions(page),
    ...exporting(application),
    ...generating(application),
    ...library(page),
    ...assistant(application),

    /** Waits for a message with these words, also for one that has gone again. */
    told: (words: string) => told(page, words),

    /** Answers the path of the picture. */
    async screenshot(name: string): Promise<string> {
      // A picture with the same name as an earlier one overwrites it.
      mkdirSync(SCREENSHOTS, { recursive: true });
      const path = join(SCREENSHOTS, `${name}.png`);
      await page.screenshot({ path });
      return path;
    },
  };
}
