import { asRecord, failureText, parseJSON } from '../../contract/plain';
import { patientlySync } from '../../desktop/main/disk-troubles';
import { readTextNow, userDataPath, writeWhole } from '../../desktop/main/files';
import { replaceWhole } from '../../desktop/main/whole-files';
import {
  type ApplicationRun,
  chooseRenderMode,
  cleanExitRecord,
  gpuFailureRecord,
  startRecord,
} from './health-records';

const run: ApplicationRun = { startedAt: Date.now(), shell: process.versions.electron, safeRenderMode: false };

/** What is stored of this run. */
let record: object = {};

/** Whether this run draws without hardware acceleration. */
export function safeRenderMode(): boolean {
  return run.safeRenderMode;
}

/** Decides from the previous run's record how this one draws, and writes the record of its start. */
export function startRuntimeHealth(forcedSafeMode: boolean): void {
  const previous = readPrevious();
  const mode = chooseRenderMode(previous, forcedSafeMode);
  run.safeRenderMode = mode.safeRenderMode;
  record = startRecord(previous, run, mode.reason);
  writeNow();
}

/** Whether the run before this one has ended in the middle of something. */
export function lastRunFailed(): boolean {
  return Number(asRecord(record).uncleanStarts) > 0;
}

/** Counts a GPU process that failed; the end of any other process is ignored. */
export function recordGpuProcessFailure(details: { type: string; reason?: string }): void {
  const changed = gpuFailureRecord(record, details, Date.now());
  if (!changed) return;
  record = changed;
  writeWhole(healthPath(), asText(record)).catch(tellFailure);
}

/** Records that this run ended as it should. Without this the next start counts an unclean one. */
export function finishRuntimeHealth(): void {
  record = cleanExitRecord(record, run, Date.now());
  writeNow();
}

function readPrevious(): unknown {
  try {
    return parseJSON(patientlySync(() => readTextNow(healthPath())));
  } catch {
    return null;
  }
}

/** Waits for the disk: as the application starts and ends, nobody else is served. */
function writeNow(): void {
  try {
    replaceWhole(healthPath(), asText(record));
  } catch (failure) {
    tellFailure(failure);
  }
}

function healthPath(): string {
  return userDataPath('runtime-health.json');
}

function asText(value: object): string {
  return JSON.stringify(value, null, 2);
}

function tellFailure(failure: unknown): void {
  console.warn(`[health] ${failureText(failure)}`);
}
