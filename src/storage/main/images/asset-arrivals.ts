import { appendFile, readFile } from 'node:fs/promises';
import { turnsByKey } from '../../../contract/turns';
import { replaceFile } from '../../../desktop/main/durable-files';
import { userDataPath } from '../../../desktop/main/files';

/*
 * A picture of the asset library is there before the entry that names it. What has come is noted, so that the next run finds
 * what a crash in between has left.
 */

const { inTurn } = turnsByKey();
const ofThisRun = new Set<string>();

export function noteArrival(name: string): Promise<void> {
  ofThisRun.add(name);
  return inTurn('notes', () => appendFile(notesPath(), `${name}\n`));
}

/** Tells `settle` which pictures came in earlier runs. They are told again unless it answers that it is done with them. */
export function settleArrivals(settle: (names: readonly string[]) => Promise<boolean>): Promise<void> {
  return inTurn('notes', async () => {
    const noted = await readFile(notesPath(), 'utf8').catch(() => '');
    const earlier = noted.split('\n').filter((name) => name && !ofThisRun.has(name));
    if (earlier.length === 0 || !(await settle(earlier))) return;
    await replaceFile(notesPath(), [...ofThisRun, ''].join('\n'));
  });
}

function notesPath(): string {
  return userDataPath('asset-library', 'arrivals.txt');
}
