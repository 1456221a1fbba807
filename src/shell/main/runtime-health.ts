import { failureText } from '../../contract/plain';
import { readJSON, userDataPath, writeWhole } from '../../desktop/main/files';
import {
  type ApplicationRun,
  chooseRenderMode,
  cleanExitRecord,
  gpuFailureRecord,
  startRecord,
} from './health-records';

const run: ApplicationRun = { startedAt: Date.now(), shell: process.versions.electron, safeRenderMode: false };

/** Whether this run draws without hardware acceleration. */
export function safeRenderMode(): boolean {
  return run.safeRenderMode;
}

/** Decides from the previous run's record how this one draws, and writes the record of its start. */
export function startRuntimeHealth(forcedSafeMode: boolean): void {
  const previous = readHealthRecord();
  const mode = chooseRenderMode(previous, forcedSafeMode);
  run.safeRenderMode = mode.safeRenderMode;
  writeRecord(startRecord(previous, run, mode.reason));
}

/** Counts a GPU process that failed; the end of any other process is ignored. */
export function recordGpuProcessFailure(details: { type: string; reason?: string }): void {
  const record = gpuFailureRecord(readHealthRecord(), details, Date.now());
  if (record) writeRecord(record);
}

/** Records that this run ended as it should. Without this the next start counts an unclean one. */
export function finishRuntimeHealth(): void {
  writeRecord(cleanExitRecord(readHealthRecord(), run, Date.now()));
}

function readHealthRecord(): unknown {
  return readJSON(userDataPath('runtime-health.json'));
}

function writeRecord(record: object): void {
  try {
    writeWhole(userDataPath('runtime-health.json'), JSON.stringify(record, null, 2));
  } catch (failure) {
    console.warn(`[health] ${failureText(failure)}`);
  }
}
