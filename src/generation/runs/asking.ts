import { EngineError } from '../../providers/engine-error';
import { generate } from '../../providers/requests/generate';
import type { GenerateOptions } from '../../providers/requests/generate-options';

/** So many milliseconds after it was asked too often, a service is asked once more. */
const PAUSE = 2600;

const TOO_OFTEN = /429|rate limit|too many|限流|频率/i;

/** Has an engine make a picture, and waits a moment where it was asked too often. What may have been paid is not asked again. */
export async function askPatiently(engine: string, options: GenerateOptions): Promise<string> {
  try {
    return await generate(engine, options);
  } catch (failure) {
    if (!isTooOften(failure)) throw failure;
    await pause(options.signal);
    return generate(engine, options);
  }
}

function isTooOften(failure: unknown): boolean {
  if (!(failure instanceof EngineError) || failure.mayBeBilled || failure.failure === 'credit') return false;
  return failure.failure === 'busy' || TOO_OFTEN.test(failure.message);
}

function pause(signal?: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    const timer = setTimeout(resolve, PAUSE);
    // The request that follows ends at once.
    signal?.addEventListener('abort', () => {
      clearTimeout(timer);
      resolve();
    });
  });
}
