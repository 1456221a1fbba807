import { readdirSync } from 'node:fs';
import { isAbsolute, resolve } from 'node:path';
import { z } from 'zod';
import { failureText } from '../../../contract/plain';
import { changeJSON, readJSON, userDataPath } from '../../../desktop/main/files';
import type { AllowedFolder } from '../../../desktop/main/seam';
import { rememberFolder } from '../../../shell/main/redaction';
import { driveAnswers } from '../canvas/reaching-drives';
import { listProjects } from './registry';

/** Those that were asked for in this run. An entry may leave its list while its project is open. */
const known = new Set<string>();

/** A project's folder as the window names it: one that the user has chosen in a dialog, now or earlier. */
export const projectFolder = z.custom<AllowedFolder>(isProjectFolder);

/** Such a folder for what does not wait for its drive. */
export const knownFolder = z.custom<AllowedFolder>(isKnownFolder);

/** The built-in guide, which nobody has to choose. */
export function guideFolder(): string {
  return userDataPath('guide-project');
}

/**
 * Keeps in mind that the user has chosen these folders. A list has one entry for each project: its copies and backups are in
 * none, and still have tabs, and pictures on their way.
 */
export async function rememberFolders(folders: string[]): Promise<void> {
  folders.forEach(know);
  try {
    await changeJSON(foldersFile(), Array.isArray, (before: unknown[] = []) => {
      const added = folders.filter((folder) => !before.includes(folder));
      return added.length > 0 ? [...before, ...added] : undefined;
    });
  } catch (failure) {
    console.warn('[projects] a folder is known until the end of this run only', failureText(failure));
  }
}

/** Whether the page may name a folder. Whatever it wants there waits until the drive answers, and keeps no other waiting. */
export async function isProjectFolder(folder: unknown): Promise<boolean> {
  if (typeof folder !== 'string' || !(await isKnownFolder(folder))) return false;
  await driveAnswers(resolve(folder));
  return true;
}

/** Whether the page may name a folder, for what does not wait for its drive. */
async function isKnownFolder(folder: unknown): Promise<boolean> {
  if (typeof folder !== 'string' || !isAbsolute(folder)) return false;
  const wanted = resolve(folder);
  if (!known.has(wanted)) (await allFolders()).forEach(know);
  return known.has(wanted);
}

function know(folder: string): void {
  const path = resolve(folder);
  if (known.has(path)) return;
  known.add(path);
  rememberFolder(path);
}

async function allFolders(): Promise<string[]> {
  const remembered = await readJSON(foldersFile());
  const listed = await Promise.all(accountIds().map(listProjects));
  return [
    guideFolder(),
    ...(Array.isArray(remembered) ? remembered : []).filter((folder) => typeof folder === 'string'),
    ...listed.flat().map(({ path }) => path),
  ];
}

function accountIds(): string[] {
  try {
    return readdirSync(userDataPath('workspaces'));
  } catch {
    return [];
  }
}

function foldersFile(): string {
  return userDataPath('project-folders.json');
}
