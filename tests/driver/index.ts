import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { onTestFinished } from 'vitest';
import { type Services, startServices } from '../../dev/services/index.js';
import { lastLook } from './last-look';
import { removeUserData } from './run-application';
import { openStudio, type Studio, type StudioOptions } from './studio';

export { filesWith } from './files-with';
export { difference, look } from './look';
export { nodeOnScreen } from './node-on-screen';
export { photograph } from './photograph';
export type { Studio } from './studio';

/**
 * Opens the application for one test and ends it with the test, which fails when `studio.errors` is not empty by
 * then. Without `userData` the application starts as on its very first day.
 */
export async function startStudio(options: StudioOptions = {}): Promise<Studio> {
  const studio = await openStudio(options);
  onTestFinished(async ({ task }) => {
    const seen = task.result?.state === 'fail' && !studio.page.isClosed() ? [await lastLook(studio)] : [];
    await studio.kill();
    if (!options.userData) await removeUserData(studio.userData);
    const story = [...studio.errors, ...seen];
    if (story.length > 0) throw new Error(`Meanwhile, in the application:\n${story.join('\n')}`);
  });
  return studio;
}

/** What a test on the canvas begins with. */
interface FirstProject {
  studio: Studio;
  page: Page;
  /** Where the user keeps files, and the open project below it. */
  folder: string;
  project: string;
}

/** The application on its very first day, with an open project. */
export async function openFirstProject(
  name = '样板间',
  { isNewcomer, ...options }: StudioOptions & { isNewcomer?: boolean } = {},
): Promise<FirstProject> {
  const folder = mkdtempSync(join(tmpdir(), 'clients-'));
  const studio = await startStudio(options);
  await studio.acceptAgreement();
  await studio.register({ isNewcomer });
  await studio.createProject(name, folder);
  return { studio, page: studio.page, folder, project: join(folder, name) };
}

/** What a test of pictures begins with. */
export interface Office extends FirstProject {
  services: Services;
}

/** The same with the AI services of this machine. */
export async function openOffice({ isNewcomer = false } = {}): Promise<Office> {
  const services = await startServices();
  onTestFinished(() => services.stop());
  return { services, ...(await openFirstProject('样板间', { web: services.address, isNewcomer })) };
}
