/*
 * Checks the rules by which one run's health record decides how the next run draws its window.
 * Records are plain values handed from run to run, with fixed times and no files. A helper plays a
 * whole run: choose the mode from the previous record, write the start record, add GPU failures,
 * then end cleanly or crash. Most tests chain such runs and compare what each starts with and
 * leaves.
 */
import { expect, test } from 'vitest';
import {
  type ApplicationRun,
  chooseRenderMode,
  cleanExitRecord,
  gpuFailureRecord,
  startRecord,
} from './health-records';

const shell = '45.0.0';

/** One run of the application on the record that the previous one left; answers the record that it leaves. */
function runOn(previous: unknown, { gpuFailures = 0, crash = false, forced = false } = {}) {
  // The mode has to come from the previous record, because the start record may already have set
  // its failure count back to 0.
  const mode = chooseRenderMode(previous, forced);
  const run: ApplicationRun = { startedAt: 1000, shell, safeRenderMode: mode.safeRenderMode };
  const started = startRecord(previous, run, mode.reason);
  let record = started;
  for (let i = 0; i < gpuFailures; i++)
    record = gpuFailureRecord(record, { type: 'GPU', reason: 'crashed' }, 2000) ?? {};
  // A crash writes nothing more, so the record stays as the start and the failures left it.
  return { started, left: crash ? record : cleanExitRecord(record, run, 3000) };
}

test('three failures of the GPU process bring one safe run, and a clean end of it a normal one', () => {
  const failing = runOn(null, { gpuFailures: 3 });
  expect(failing.started).toEqual({
    startedAt: 1000,
    cleanExit: false,
    uncleanStarts: 0,
    gpuFailureCount: 0,
    safeRenderMode: false,
    reason: 'normal',
    shell,
  });
  // A clean exit keeps the count of 3, which is what sends the next run into safe mode.
  expect(failing.left).toMatchObject({ cleanExit: true, endedAt: 3000, gpuFailureCount: 3 });

  // A safe run that crashes keeps the 3 as well, so the run after it is safe again; only the clean
  // end of a safe run leads back to normal.
  const crashedInSafeMode = runOn(failing.left, { crash: true });
  expect(crashedInSafeMode.left).toMatchObject({
    safeRenderMode: true,
    reason: 'repeated-gpu-failures',
    gpuFailureCount: 3,
  });

  const safe = runOn(crashedInSafeMode.left);
  expect(safe.started).toMatchObject({ safeRenderMode: true, gpuFailureCount: 3 });
  expect(runOn(safe.left).started).toMatchObject({ safeRenderMode: false, reason: 'normal' });
});

// Two stay below the limit of three and do not add up over several runs.
test('two failures are forgotten by the next start', () => {
  expect(runOn(runOn(null, { gpuFailures: 2 }).left).started).toMatchObject({
    safeRenderMode: false,
    gpuFailureCount: 0,
  });
});

test('safe mode can be asked for', () => {
  expect(runOn(null, { forced: true }).started).toMatchObject({ safeRenderMode: true, reason: 'forced-safe-mode' });
});

test('unclean starts are counted until a clean exit', () => {
  const counts = [];
  let record: unknown = null;
  // The starts show 0, 2, 3, 4, 0: the fourth run ends cleanly but still starts with 4, and only
  // the fifth is back at 0. Unclean starts alone never bring safe mode here.
  for (const crash of [true, true, true, false, true]) {
    const run = runOn(record, { crash });
    counts.push(run.started);
    record = run.left;
  }
  expect(counts).toMatchObject([0, 2, 3, 4, 0].map((uncleanStarts) => ({ uncleanStarts, safeRenderMode: false })));
});

test('a damaged record counts as none', () => {
  // A count that is text or negative is taken as 0.
  for (const record of [null, [], 'x', { cleanExit: true, gpuFailureCount: 'many' }, { gpuFailureCount: -4 }]) {
    expect(runOn(record).started).toMatchObject({ safeRenderMode: false, gpuFailureCount: 0, uncleanStarts: 0 });
  }
});

// Null means that the end is not counted. A GPU process that was killed or left cleanly is no
// failure, nor is another kind of process; a missing reason is noted as 'crashed'.
test.each([
  [{ type: 'GPU', reason: 'killed' }, null],
  [{ type: 'GPU', reason: 'clean-exit' }, null],
  [{ type: 'Utility', reason: 'crashed' }, null],
  [{ type: 'GPU', reason: 'launch-failed' }, 'launch-failed'],
  [{ type: 'GPU' }, 'crashed'],
])('the end of a process %j is counted as %s', (ended, lastGpuFailureReason) => {
  const record = gpuFailureRecord({ gpuFailureCount: 1, other: 'kept' }, ended, 5);
  // A counted failure raises 1 to 2, notes the time 5 and leaves other fields alone; otherwise the
  // expected value is null itself.
  expect(record).toEqual(
    lastGpuFailureReason && { gpuFailureCount: 2, lastGpuFailureAt: 5, lastGpuFailureReason, other: 'kept' },
  );
});
