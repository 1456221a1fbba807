import { cancelled } from '../engine-error';

/** What comes of the work; fails with `cancelled()` as soon as the user wants nothing of it any more. */
export function untilCancelled<Result>(signal: AbortSignal | undefined, work: () => Promise<Result>): Promise<Result> {
  return new Promise((resolve, reject) => {
    const leave = () => reject(cancelled());
    if (signal?.aborted) {
      leave();
      return;
    }
    signal?.addEventListener('abort', leave);
    work()
      .then(resolve, (failure) => reject(signal?.aborted ? cancelled() : failure))
      .finally(() => signal?.removeEventListener('abort', leave));
  });
}
