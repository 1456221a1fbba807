import { asRecord, isRecord } from '../../contract/plain';

/** After so many failures of the GPU process in one run, the next one draws without hardware acceleration. */
const GPU_FAILURES_FOR_SAFE_MODE = 3;

/** What is known of one run from its start on. */
export interface ApplicationRun {
  startedAt: number;
  shell: string;
  safeRenderMode: boolean;
}

interface RenderMode {
  safeRenderMode: boolean;
  reason: 'forced-safe-mode' | 'repeated-gpu-failures' | 'normal';
}

/** How this run draws, decided from the health record that the previous run left. */
export function chooseRenderMode(previous: unknown, forced: boolean): RenderMode {
  if (forced) return { safeRenderMode: true, reason: 'forced-safe-mode' };
  if (gpuFailures(previous) >= GPU_FAILURES_FOR_SAFE_MODE) {
    return { safeRenderMode: true, reason: 'repeated-gpu-failures' };
  }
  return { safeRenderMode: false, reason: 'normal' };
}

/** The record of a run that has started and not ended. A run in safe mode keeps the count that led to it. */
export function startRecord(previous: unknown, run: ApplicationRun, reason: RenderMode['reason']): object {
  return {
    startedAt: run.startedAt,
    cleanExit: false,
    uncleanStarts: uncleanStarts(previous),
    gpuFailureCount: run.safeRenderMode ? gpuFailures(previous) : 0,
    safeRenderMode: run.safeRenderMode,
    reason,
    shell: run.shell,
  };
}

/** The record after a child process has ended; null when that says nothing about the GPU. */
export function gpuFailureRecord(
  current: unknown,
  ended: { type: string; reason?: string },
  now: number,
): object | null {
  const reason = ended.reason || 'crashed';
  if (ended.type.toLowerCase() !== 'gpu' || ['clean-exit', 'killed'].includes(reason.toLowerCase())) return null;
  return {
    ...asRecord(current),
    gpuFailureCount: gpuFailures(current) + 1,
    lastGpuFailureAt: now,
    lastGpuFailureReason: reason,
  };
}

/** The record of a run that ended as it should. Leaving safe mode cleanly makes the next run a normal one. */
export function cleanExitRecord(current: unknown, run: ApplicationRun, now: number): object {
  return {
    startedAt: run.startedAt,
    endedAt: now,
    cleanExit: true,
    uncleanStarts: 0,
    gpuFailureCount: run.safeRenderMode ? 0 : gpuFailures(current),
    lastGpuFailureAt: 0,
    lastGpuFailureReason: '',
    safeRenderMode: run.safeRenderMode,
    shell: run.shell,
  };
}

function gpuFailures(record: unknown): number {
  return isRecord(record) ? count(record.gpuFailureCount) : 0;
}

function uncleanStarts(previous: unknown): number {
  if (!isRecord(previous) || previous.cleanExit !== false) return 0;
  return Math.max(1, count(previous.uncleanStarts)) + 1;
}

function count(value: unknown): number {
  const number = Number(value);
  return Number.isFinite(number) ? Math.max(0, number) : 0;
}
