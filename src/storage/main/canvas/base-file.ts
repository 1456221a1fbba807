import { constants } from 'node:fs';
import { copyFile, readFile, rm } from 'node:fs/promises';
import { isMissing, moveFile, writeFlushed } from '../durable-files';

/** Replaces a JSON file in one step, keeping the one before as `.bak`. Answers the size in bytes. */
export async function writeJSONAtomic(path: string, text: string): Promise<number> {
  const temporary = `${path}.tmp`;
  await writeFlushed(temporary, text);
  try {
    await keepBackup(path);
    await moveFile(temporary, path);
  } catch (failure) {
    await rm(temporary, { force: true }).catch(() => {});
    throw failure;
  }
  return Buffer.byteLength(text);
}

/** A broken file never takes the place of a sound backup. */
async function keepBackup(path: string): Promise<void> {
  try {
    JSON.parse(await readFile(path, 'utf8'));
    await copyFile(path, `${path}.bak`, constants.COPYFILE_FICLONE);
  } catch (failure) {
    if (!isMissing(failure)) console.warn('[save] backup failed', failure);
  }
}
