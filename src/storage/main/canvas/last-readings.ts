import { writeFile } from 'node:fs/promises';
import { isRecord, parseJSON } from '../../../contract/plain';
import { turnsByKey } from '../../../contract/turns';
import { readTextNow, userDataPath } from '../../../desktop/main/files';
import { lastRunFailed } from '../../../shell/main/runtime-health';

/*
 * A project can be such that reading it ends the application, or that the window never comes to the end of its canvas, and it
 * would do so at each start. What is being read or built is noted; where that was the last thing that a run has done, the next
 * one leaves it alone until the user wants it.
 */

/** A canvas that has been built for less than so many milliseconds is an ordinary one, whatever ends the application meanwhile. */
const LONG = 3000;

const { inTurn } = turnsByKey();

/** The folders that are being read now. */
const reading: string[] = [];
/** Those whose canvases the window has been building for long. */
const building = new Set<string>();
let untilLong: ReturnType<typeof setTimeout> | undefined;
/** Those that the next runs refuse, too, until the window has built them once. */
const unbuilt = new Set<unknown>();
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
  doubtful ??= new Set(leftBehind());
  if (doubtful.has(projectPath)) {
    if (isShown) {
      doubtful.delete(projectPath);
      unbuilt.add(projectPath);
      void note();
    }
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

/** The window begins to build the canvas of a project, or to draw it, or has ended both. */
export function noteBuilding(projectPath: string, isOver: boolean): void {
  doubtful ??= new Set(leftBehind());
  clearTimeout(untilLong);
  const isNoted = building.delete(projectPath);
  const isProven = isOver && unbuilt.delete(projectPath);
  if (isNoted || isProven) void note();
  if (isOver) return;
  untilLong = setTimeout(() => {
    building.add(projectPath);
    void note();
  }, LONG);
}

/** Nothing waits until the disk has it for good: it outlives the application, and need not outlive the computer. */
function note(): Promise<void> {
  const text = () => JSON.stringify([...reading, ...[...building, ...unbuilt].map((path) => ({ building: path }))]);
  return inTurn('note', () => writeFile(notePath(), text())).catch((failure) =>
    console.warn('[canvas] it is not noted what is being read', failure),
  );
}

function leftBehind(): unknown[] {
  try {
    const left = parseJSON(readTextNow(notePath()));
    if (!Array.isArray(left)) return [];
    // Whoever closes a window that stands still ends the application as it should.
    for (const each of left.filter(isRecord)) unbuilt.add(each.building);
    return lastRunFailed() ? [...left, ...unbuilt] : [...unbuilt];
  } catch {
    return [];
  }
}

function notePath(): string {
  return userDataPath('being-read.json');
}
