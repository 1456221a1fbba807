import { driveOf } from './drives';

/**
 * Node.js does all work with files in four threads, and a drive that does not answer keeps each one that it was given.
 * What nobody waits for never takes the last two.
 */
const MOST_AT_ONCE = 2;
const JUST_NOW = 1000;

interface Task {
  drive: string;
  /** Never fails. */
  run: () => Promise<void>;
}

const waiting: Task[] = [];

/** The drive of each task that runs. */
const running: string[] = [];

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
  while (running.length < MOST_AT_ONCE) {
    const next = waiting.find(({ drive }) => !running.includes(drive)) ?? waiting.find(({ drive }) => isAwake(drive));
    if (!next) return;
    waiting.splice(waiting.indexOf(next), 1);
    running.push(next.drive);
    next.run().then(() => {
      running.splice(running.indexOf(next.drive), 1);
      answers.set(next.drive, performance.now());
      startWaiting();
    });
  }
}

/** A drive that has rested may have gone away. Until it answers, the second place is free for others. */
function isAwake(drive: string): boolean {
  return performance.now() - (answers.get(drive) ?? Number.NEGATIVE_INFINITY) < JUST_NOW;
}
