import { setTimeout as pause } from 'node:timers/promises';
import type { ProjectRecord } from '../../../contract/projects';
import { driveOf } from '../../../desktop/main/drives';
import { exists } from '../../../desktop/main/durable-files';
import { driveAnswers } from '../canvas/reaching-drives';
import { findProjectFile, projectFilePath } from './project-file';

/** A drive that has not answered after so many milliseconds is away. */
const PATIENCE = 4000;

/** Whether a listed project is in its folder, as far as can be said now: its drive may only be away. */
export function isStillThere(project: Pick<ProjectRecord, 'id' | 'path'>): Promise<boolean> {
  const late = pause(PATIENCE, true, { ref: false });
  return Promise.race([mayBeThere(project).catch(() => true), late]);
}

async function mayBeThere({ id, path }: Pick<ProjectRecord, 'id' | 'path'>): Promise<boolean> {
  await driveAnswers(path);
  const projectFile = projectFilePath(path);
  const content = await findProjectFile(projectFile);
  if (content) return content.id === id;
  const drive = driveOf(path);
  return (await exists(projectFile)) || (drive !== path && !(await exists(drive)));
}
