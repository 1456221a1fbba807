import type { JobFailure, TaskProgressEvent } from '../../../contract/image-services';
import { asRecord, failureText } from '../../../contract/plain';
import { NoAnswer } from '../../../shell/main/network/no-answer';
import { Refusal } from './service-record';

/** What work for the window is given that may cost money. */
export interface Ordering {
  signal: AbortSignal;
  /** Told which task the service has taken on, as soon as that is known, and the address of the picture that it got. */
  ordered?(taskId: string, sent?: string): Promise<void>;
  /** Told why there is no picture, where the window gets only the words. */
  failed?(reason: unknown): void;
}

/** What a job for the window is given that may cost money, and whose steps the window hears of. */
export interface Reporting extends Ordering {
  report(news: TaskProgressEvent): void;
}

/** A job under way. */
export interface Job {
  signal: AbortSignal;
  /** Whether its answer is kept: it then names the address of a result that cannot be fetched now, for another day. */
  isKept: boolean;
  /** Tells the window how far the job is. */
  tell(phase: string, message: string, ids?: Pick<TaskProgressEvent, 'taskId' | 'predictionId'>): void;
}

export function beginJob({ signal, ordered, report }: Reporting): Job {
  const begun = Date.now();
  const tell: Job['tell'] = (phase, message, ids) => report({ phase, elapsedMs: Date.now() - begun, message, ...ids });
  return { signal, isKept: !!ordered, tell };
}

/** A job that was ordered before the application ended. Nobody hears of its steps. */
export function resumeJob(signal: AbortSignal): Job {
  return { signal, isKept: true, tell() {} };
}

/** Runs a job whose failure is an answer; `failed` stands for one without a word. Fails when nobody wants it any more. */
export async function runJob<Result extends object>(
  work: Reporting,
  failed: string,
  steps: (job: Job) => Promise<Result>,
): Promise<({ ok: true } & Result) | { ok: false; message: string; about: JobFailure }> {
  try {
    return { ok: true, ...(await steps(beginJob(work))) };
  } catch (failure) {
    work.signal.throwIfAborted();
    work.failed?.(failure);
    return { ok: false, message: failureText(failure, failed), about: aboutFailure(failure) };
  }
}

/** Work for the window whose failure tells what is known of it. */
export function telling<Request, Wanted, Result>(run: (request: Request, work: Wanted) => Promise<Result>): typeof run {
  return (request, work) =>
    run(request, work).catch((failure) => {
      throw Object.assign(failure, { about: aboutFailure(failure) });
    });
}

function aboutFailure(failure: unknown): JobFailure {
  const { worked, inProxy } = asRecord(failure);
  return {
    ...(failure instanceof NoAnswer && { failure: failure.failure }),
    ...(failure instanceof Refusal && { status: failure.status }),
    ...(typeof worked === 'number' && { worked }),
    ...(typeof inProxy === 'number' && { inProxy }),
  };
}
