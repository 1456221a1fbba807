import { failureText } from '../../contract/plain';
import { logBoot } from '../boot-log';

/** Longer than any healthy answer takes; the user should see a screen by then. */
const PATIENCE_MS = 10_000;

/**
 * What a start-up screen waits for, or `otherwise` when that fails or does not come: the start must
 * always reach a screen. The boot log tells of it.
 */
export async function bootAnswer<Answer>(what: string, answer: Promise<Answer>, otherwise: Answer): Promise<Answer> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const tooLate = new Promise<never>((_, fail) => {
    timer = setTimeout(() => fail(new Error('等待超时')), PATIENCE_MS);
  });
  try {
    return await Promise.race([answer, tooLate]);
  } catch (failure) {
    logBoot(`ERROR: ${what}：${failureText(failure)}`);
    return otherwise;
  } finally {
    clearTimeout(timer);
  }
}
