import { rm } from 'node:fs/promises';
import { basename, dirname } from 'node:path';
import { failureText } from '../../../contract/plain';
import { inBackground } from '../../../desktop/main/background';
import { exists } from '../../../desktop/main/durable-files';
import { changeJSON, readJSON, userDataPath } from '../../../desktop/main/files';
import { driveAnswers } from '../canvas/reaching-drives';
import { projectFilePath } from '../projects/project-file';

/** What nobody but a backup, a restore or an export makes. */
const OWN_NAME = /^\.vd-restore-[\da-f-]{36}$|-备份-\d{8}-\d{6}$|^[\da-f-]{36}\.tmp$/;
/** Of these, what has another name once it is whole. */
const STAGING = /^\.vd-restore-|\.tmp$/;

/**
 * Makes new folders or files. When that fails, they go again; when the application ends on the way, or the disk has gone, at
 * a later start.
 */
export async function makeWhole(made: readonly string[], make: () => Promise<void>): Promise<void> {
  await note((paths) => [...paths, ...made]);
  try {
    await make();
  } catch (failure) {
    for (const path of made) await remove(path).catch(() => {});
    throw failure;
  }
  await forget(...made);
}

/** Takes away what backups, restores and exports have left behind that were cut off. */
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

function forget(...made: readonly string[]): Promise<void> {
  return note((paths) => paths.filter((path) => !made.includes(String(path))));
}

async function note(change: (paths: unknown[]) => unknown[]): Promise<void> {
  try {
    await changeJSON(userDataPath('unfinished-copies.json'), Array.isArray, (paths: unknown[] = []) => change(paths));
  } catch (failure) {
    // The copy may go to a disk that has room.
    console.warn('[backup] no note of what is being written', failureText(failure));
  }
}
