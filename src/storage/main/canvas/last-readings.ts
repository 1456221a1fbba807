import { writeFile } from 'node:fs/promises';
import { parseJSON } from '../../../contract/plain';
import { turnsByKey } from '../../../contract/turns';
import { readTextNow, userDataPath } from '../../../desktop/main/files';
import { lastRunFailed } from '../../../shell/main/runtime-health';

/*
 * A project can be such that reading it ends the application, and it would do so at each start. What is being read is noted;
 * where that was the last thing that a run has done, the next one leaves it alone until the user wants it.
 */

const { inTurn } = turnsByKey();

/** The folders that are being read now. */
const reading: string[] = [];
/** Those that the last run has left so. */
let doubtful: Set<unknown> | undefined;

interface Reading<Answer> {
  read(): Promise<Answer>;
  /** In place of what would be read of a project that may have ended the last run. */
  refusal: Answer;
  /** The user sees the refusal, and can ask once more. */
  isShown?: boolean;
}

/** Reads a project, unless that may have ended the last run. */
export async function readNoted<Answer>(
  projectPath: string,
  { read, refusal, isShown }: Reading<Answer>,
): Promise<Answer> {
  doubtful ??= new Set(lastRunFailed() ? leftBehind() : []);
  if (doubtful.has(projectPath)) {
    if (isShown) doubtful.delete(projectPath);
    return refusal;
  }
  reading.push(projectPath);
  await note();
  try {
    return await read();
  } finally {
    reading.splice(reading.indexOf(projectPath), 1);
    void note();
  }
}

/** Nothing waits until the disk has it for good: it outlives the application, and need not outlive the computer. */
function note(): Promise<void> {
  return inTurn('note', () => writeFile(notePath(), JSON.stringify(reading))).catch((failure) =>
    console.warn('[canvas] it is not noted what is being read', failure),
  );
}

function leftBehind(): unknown[] {
  try {
    const left = parseJSON(readTextNow(notePath()));
    return Array.isArray(left) ? left : [];
  } catch {
    return [];
  }
}

function notePath(): string {
  return userDataPath('being-read.json');
}
