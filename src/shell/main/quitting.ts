import { app, session } from 'electron';
import { failureText } from '../../contract/plain';
import { diskWorkEnds } from '../../desktop/main/disk-work';

/** Work that must be done before the process ends, and how many milliseconds it may take. */
export interface QuitStep {
  name: string;
  limit: number;
  run: () => Promise<unknown>;
}

/** The process ends after this time whatever still runs: left over, it would keep the installation folder busy. */
const HARD_LIMIT = 3000;
/** What is still being written has so long to end. */
const DISK_LIMIT = 2000;

/** Of all subsystems. */
let lastSteps: QuitStep[] = [];

/**
 * Holds the quit back once, until all steps have ended or used up their time, then runs `finish` and quits.
 * It waits for the moment when every window has closed: before that the user may still decide to stay.
 */
export function holdQuitFor(steps: QuitStep[], finish: () => void): void {
  lastSteps = steps;
  let stage: 'running' | 'stepping' | 'finished' = 'running';
  app.on('will-quit', async (event) => {
    if (stage === 'finished') return;
    event.preventDefault();
    if (stage === 'stepping') return;
    stage = 'stepping';
    // This process still holds the lock: whoever starts the application now would see nothing open.
    app.once('second-instance', () => app.relaunch());
    const hardEnd = setTimeout(() => {
      finish();
      app.exit(0);
    }, HARD_LIMIT);
    const diskAnswers = await lastWork();
    clearTimeout(hardEnd);
    stage = 'finished';
    finish();
    // The process would wait for its threads, and they for the drive; meanwhile the application could not be started.
    if (!diskAnswers) process.kill(process.pid, 'SIGKILL');
    // Later, because the platform ignores a quit that is asked for while this event still lasts.
    setImmediate(() => app.quit());
  });
}

/**
 * Ends the process for a program that waits for that: nothing holds it back, and nobody is asked. The page has done that
 * before (`askToLeave`).
 */
export async function endForGood(): Promise<void> {
  const hardEnd = setTimeout(() => process.kill(process.pid, 'SIGKILL'), HARD_LIMIT);
  const diskAnswers = await lastWork();
  clearTimeout(hardEnd);
  if (diskAnswers) app.exit(0);
  else process.kill(process.pid, 'SIGKILL');
}

/** Does what must be done before the process ends. Answers whether the disk has done its part. */
async function lastWork(): Promise<boolean> {
  session.defaultSession.flushStorageData();
  const [diskAnswers] = await Promise.all([diskWorkEnds(DISK_LIMIT), ...lastSteps.map(withinLimit)]);
  return diskAnswers;
}

/** Settles when the step has ended, has failed, or has had its time. */
async function withinLimit({ name, limit, run }: QuitStep): Promise<void> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const late = new Promise((_, reject) => {
    timer = setTimeout(() => reject(new Error(`not done within ${limit} ms`)), limit);
  });
  try {
    await Promise.race([run(), late]);
  } catch (failure) {
    console.warn(`[quit] ${name}: ${failureText(failure)}`);
  } finally {
    clearTimeout(timer);
  }
}
