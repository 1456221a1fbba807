import { driveOf } from './drives';

/**
 * Node.js does all work with files in four threads, and a drive that does not answer keeps each one that it was given.
 * What nobody waits for never takes the last two.
 */
const MOST_AT_ONCE = 2;
const JUST_NOW = 1000;

/**
 * A drive can also go silent while it has both places. After so many milliseconds, a task is late: nothing more is asked of
 * its drive, and the others get one more place.
 */
const PATIENCE = 3000;

interface Task {
  drive: string;
  /** Never fails. */
  run: () => Promise<void>;
  isLate?: boolean;
}

const waiting: Task[] = [];
const running: Task[] = [];

/** When each drive answered last. */
const answers = new Map<string, number>();

/**
 * Runs a task with the files of a folder behind all that the user waits for: covers, thumbnails, reading ahead.
 * It works with one file at a time and starts no other task of this kind.
 */
export function inBackground<Result>(folder: string, task: () => Promise<Result>): Promise<Result> {
  return new Promise((resolve, reject) => {
    const run = async () => {
      try {
        resolve(await task());
      } catch (failure) {
        reject(failure);
      }
    };
    waiting.push({ drive: driveOf(folder), run });
    startWaiting();
  });
}

function startWaiting(): void {
  for (;;) {
    const late = drivesOf(running.filter(({ isLate }) => isLate));
    if (running.length >= MOST_AT_ONCE + (late.size > 0 ? 1 : 0)) return;
    const busy = drivesOf(running);
    const next =
      waiting.find(({ drive }) => !busy.has(drive)) ?? waiting.find(({ drive }) => isAwake(drive) && !late.has(drive));
    if (!next) return;
    waiting.splice(waiting.indexOf(next), 1);
    running.push(next);
    const timer = setTimeout(() => {
      next.isLate = true;
      startWaiting();
    }, PATIENCE).unref();
    next.run().then(() => {
      clearTimeout(timer);
      running.splice(running.indexOf(next), 1);
      answers.set(next.drive, performance.now());
      startWaiting();
    });
  }
}

function drivesOf(tasks: readonly Task[]): Set<string> {
  return new Set(tasks.map(({ drive }) => drive));
}

/** A drive that has rested may have gone away. Until it answers, the second place is free for others. */
function isAwake(drive: string): boolean {
  return performance.now() - (answers.get(drive) ?? Number.NEGATIVE_INFINITY) < JUST_NOW;
}
