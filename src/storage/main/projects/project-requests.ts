/*
 * Ties the window's project channels to the functions that do the work. A channel has a schema for
 * what the window sends, and folders in it are checked against those that the user has chosen, so
 * the functions behind can take a path as given. Two kinds of folder check are in use: one waits
 * for the drive to answer, the other does not.
 */
import { z } from 'zod';
import { inBackground } from '../../../desktop/main/background';
import { handle, receive } from '../../../desktop/main/seam';
import { readNoted } from '../canvas/last-readings';
import { createProject } from './create-project';
import { openGuideProject } from './guide-project';
import { keepTabs, keptTabs } from './kept-tabs';
import { knownFolder, projectFolder } from './known-folders';
import { openProjects } from './open-projects';
import { projectCover } from './project-cover';
import { changeProjectRecord, listProjects } from './registry';
import { renameProject } from './rename-project';
import { isStillThere } from './still-there';

// It names a folder, so it must not lead out of it.
export const accountId = z.string().regex(/^[\w-]+$/);

export function registerProjectRequests(): void {
  // Last opened first: a project with `lastOpened` 20 stands before one with 10.
  handle('project:list', accountId, async (id) =>
    (await listProjects(id)).sort((one, other) => other.lastOpened - one.lastOpened),
  );
  handle('project:create', z.object({ accountId, name: z.string() }), (wanted) =>
    createProject(wanted.accountId, wanted.name),
  );
  // The check of `projectPath` is asynchronous, and waits for the drive because the project file
  // in that folder is written.
  handle(
    'project:rename',
    z.object({ accountId, projectId: z.string(), projectPath: projectFolder, name: z.string().optional() }),
    ({ accountId, projectId: id, projectPath: path, name }) => renameProject(accountId, { id, path }, name),
  );
  handle('project:open', accountId, openProjects);
  handle(
    'project:touch',
    z.object({ accountId, projectId: z.string(), projectPath: knownFolder }),
    async ({ accountId, projectId: id, projectPath: path }) => {
      // The id alone would not do: a copied folder has the same id as its original, and only the
      // path tells them apart.
      await changeProjectRecord(accountId, { id, path }, { lastOpened: Date.now() });
      return undefined;
    },
  );
  receive('project:keepTabs', z.object({ accountId, text: z.string() }), ({ accountId, text }) =>
    keepTabs(accountId, text),
  );
  handle('project:keptTabs', accountId, keptTabs);
  // Asks without waiting for the drive, since whether the folder can be reached is the very
  // question.
  handle('project:isThere', z.object({ projectId: z.string(), projectPath: knownFolder }), (wanted) =>
    isStillThere({ id: wanted.projectId, path: wanted.projectPath }),
  );
  handle('project:guide', z.object({ accountId, isOpen: z.boolean() }), ({ accountId, isOpen }) =>
    openGuideProject(accountId, isOpen),
  );
  handle('project:cover', z.object({ projectPath: projectFolder }), ({ projectPath }) =>
    inBackground(projectPath, () =>
      readNoted(projectPath, { read: () => projectCover(projectPath), refusal: { ok: false } }),
    ),
  );
}
