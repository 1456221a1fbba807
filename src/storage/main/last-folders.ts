import { setTimeout as pause } from 'node:timers/promises';
import { app } from 'electron';
import { asRecord, asText, failureText, isRecord } from '../../contract/plain';
import { exists } from '../../desktop/main/durable-files';
import { changeJSON, readJSON, userDataPath } from '../../desktop/main/files';
import { driveAnswers } from './canvas/reaching-drives';

/** What the user chooses files or folders for. */
export type Purpose = 'pictures' | 'projects' | 'new projects' | 'backups' | 'library' | 'exports';

/** A folder that has not answered after so many milliseconds is away; the user waits for the dialog. */
const PATIENCE = 1000;

/**
 * Where a dialog begins: in the folder last chosen for the purpose, while it is there, else in that for documents. By itself,
 * the system would begin among downloads, or in the program's own folder, which an update empties.
 */
export async function folderFor(purpose: Purpose): Promise<string | undefined> {
  const last = asText(asRecord(await readJSON(foldersFile()))[purpose]);
  const isThere = last && (await Promise.race([isReached(last), pause(PATIENCE, false, { ref: false })]));
  return isThere ? last : documents();
}

export async function rememberFolderFor(purpose: Purpose, folder: string): Promise<void> {
  try {
    await changeJSON(foldersFile(), isRecord, (folders = {}) => ({ ...folders, [purpose]: folder }));
  } catch (failure) {
    console.warn('[dialog] the next one begins elsewhere', failureText(failure));
  }
}

async function isReached(folder: string): Promise<boolean> {
  await driveAnswers(folder);
  return exists(folder).catch(() => false);
}

/** On Windows, the user can have moved this folder to a drive that is away now. */
function documents(): string | undefined {
  try {
    return app.getPath('documents');
  } catch {
    return undefined;
  }
}

function foldersFile(): string {
  return userDataPath('last-folders.json');
}
