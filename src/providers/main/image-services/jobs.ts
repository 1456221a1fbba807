import { randomBase36 } from '../../../contract/ids';
import type {
  ImageServiceEvents,
  ImageServiceRequests,
  JobFailure,
  TaskProgressEvent,
} from '../../../contract/image-services';
import { failureText } from '../../../contract/plain';
import { send, type Work } from '../../../desktop/main/seam';

/** A job under way. */
interface RunningJob {
  controller: AbortController;
  startedAt: number;
  /** Its id at the service, once it has one. */
  taskId?: string;
  /** Cancels it at the service too, where that is possible. */
  cancelThere?(): Promise<unknown>;
}

/** What the jobs of one service have in common. */
export interface JobKind {
  /** Those under way, by their ids. */
  runs: Map<string, RunningJob>;
  progress: keyof ImageServiceEvents;
  /** Begins the ids of those that come without one. */
  idPrefix: string;
  /** What the user is told of a second job under the same id, of a cancelled one, and of one that fails without a word. */
  busy: string;
  cancelled: string;
  failed: string;
}

export interface Job {
  run: RunningJob;
  signal: AbortSignal;
  /** Tells the window how far the job is. */
  tell(phase: string, message: string, ids?: Pick<TaskProgressEvent, 'taskId' | 'predictionId'>): void;
}

/** What work for the window is given that may cost money. */
export interface Ordering {
  signal: AbortSignal;
  /** Told which task the service has taken on, as soon as that is known. */
  ordered?(taskId: string): Promise<void>;
}

/** Runs a job that the window can cancel. Whatever fails after that counts as the cancel. */
export async function runJob<Result extends object>(
  { runs, progress, idPrefix, busy, cancelled, failed }: JobKind,
  { requestId = '' }: { requestId?: string },
  { page, signal }: Work<never>,
  steps: (job: Job) => Promise<Result>,
): Promise<({ ok: true; requestId: string } & Result) | JobFailure> {
  // Several can start within the same millisecond.
  const id = requestId || `${idPrefix}${Date.now().toString(36)}-${randomBase36(4)}`;
  if (runs.has(id)) return { ok: false, message: busy };
  const run: RunningJob = { controller: new AbortController(), startedAt: Date.now() };
  const leave = () => void end(run);
  signal.addEventListener('abort', leave);
  runs.set(id, run);
  try {
    const tell: Job['tell'] = (phase, message, ids) =>
      send(page, progress, { requestId: id, phase, elapsedMs: Date.now() - run.startedAt, message, ...ids });
    return { ok: true, ...(await steps({ run, signal: run.controller.signal, tell })), requestId: id };
  } catch (failure) {
    if (run.controller.signal.aborted) return { ok: false, canceled: true, message: cancelled, requestId: id };
    return { ok: false, message: failureText(failure, failed), requestId: id };
  } finally {
    runs.delete(id);
    signal.removeEventListener('abort', leave);
  }
}

/** Ends a job at once. Its own request then answers that it was cancelled. */
export async function cancelJob(
  { runs }: JobKind,
  { requestId = '' }: { requestId?: string },
): Promise<ImageServiceRequests['topaz302:cancel']['answer']> {
  const run = runs.get(requestId);
  if (!run) return { ok: false, message: '任务不存在或已经结束' };
  await end(run);
  return { ok: true };
}

async function end(run: RunningJob): Promise<void> {
  run.controller.abort();
  await run.cancelThere?.().catch(() => {});
}
