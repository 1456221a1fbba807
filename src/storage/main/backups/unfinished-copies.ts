import { rm } from 'node:fs/promises';
import { basename, dirname } from 'node:path';
import { failureText } from '../../../contract/plain';
import { inBackground } from '../../../desktop/main/background';
import { changeJSON, readJSON, userDataPath } from '../../../desktop/main/files';
import { driveAnswers } from '../canvas/reaching-drives';
import { exists } from '../durable-files';
import { projectFilePath } from '../projects/project-file';

/** The folders that nobody but a backup or a restore makes. */
const OWN_NAME = /^\.vd-restore-[\da-f-]{36}$|-备份-\d{8}-\d{6}$/;
const STAGING = /^\.vd-restore-/;

/**
 * Fills a new folder. When that fails, the folder goes again; when the application ends on the way, or the disk has gone,
 * at a later start.
 */
export async function fillFolder(path: string, fill: () => Promise<void>): Promise<void> {
  await note((paths) => [...paths, path]);
  try {
    await fill();
  } catch (failure) {
    await remove(path).catch(() => {});
    throw failure;
  }
  await forget(path);
}

/** Takes away what backups and restores have left behind that were cut off. */
export async function removeUnfinishedCopies(): Promise<void> {
  for (const path of await noted()) {
    driveAnswers(path)
      .then(() => inBackground(path, () => removeUnfinished(path)))
      .catch((failure) => console.warn('[backup] half a copy stays for now', failureText(failure)));
  }
}

async function removeUnfinished(path: string): Promise<void> {
  // A backup gets its project file last.
  const isWhole = !STAGING.test(basename(path)) && (await exists(projectFilePath(path)));
  if (isWhole || !OWN_NAME.test(basename(path))) await forget(path);
  else await remove(path);
}

async function remove(path: string): Promise<void> {
  // A drive that is not there now may be back at another start.
  if (!(await exists(dirname(path)))) return;
  await rm(path, { recursive: true, force: true });
  await forget(path);
}

async function noted(): Promise<string[]> {
  const paths = await readJSON(userDataPath('unfinished-copies.json'), []);
  return Array.isArray(paths) ? paths.filter((path) => typeof path === 'string') : [];
}

function forget(path: string): Promise<void> {
  return note((paths) => paths.filter((other) => other !== path));
}

async function note(change: (paths: unknown[]) => unknown[]): Promise<void> {
  try {
    await changeJSON(userDataPath('unfinished-copies.json'), Array.isArray, (paths: unknown[] = []) => change(paths));
  } catch (failure) {
    // The copy may go to a disk that has room.
    console.warn('[backup] no note of what is being copied', failureText(failure));
  }
}
