import { onTestFinished } from 'vitest';
import { removeUserData } from './run-application';
import { openStudio, type Studio, type StudioOptions } from './studio';

export { filesWith } from './files-with';
export { difference, look } from './look';
export { photograph } from './photograph';
export type { Studio } from './studio';

/**
 * Opens the application for one test and ends it with the test, which fails when `studio.errors` is not empty by
 * then. Without `userData` the application starts as on its very first day.
 */
export async function startStudio(options: StudioOptions = {}): Promise<Studio> {
  const studio = await openStudio(options);
  onTestFinished(async () => {
    await studio.kill();
    if (!options.userData) await removeUserData(studio.userData);
    if (studio.errors.length > 0) throw new Error(`Meanwhile, in the application:\n${studio.errors.join('\n')}`);
  });
  return studio;
}
