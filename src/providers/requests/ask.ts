import type { ReceivedPicture } from '../../contract/services';
import { logBoot } from '../../shell/boot-log';
import { candidatesWithMirror, isMirrorUrl } from '../addresses';
import { EngineError } from '../engine-error';
import { attempt } from './attempt';
import { finalFailure, hasAnswered } from './final-failure';
import type { GenerateOptions } from './generate-options';
import { fruitfulFirst, rememberedRoute, rememberFruitless, rememberSuccess } from './memory';
import type { PreparedImageRequest } from './prepared-request';
import { routesFor } from './route-order';
import type { SetUpEngine } from './set-up';

/** An attempt is given at least so many milliseconds. */
const LEAST_LIMIT = 5000;

/** The time in milliseconds in which a call may begin another attempt. A picture of 4K can take three minutes. */
export function budgetFor(size: string): number {
  return size.toUpperCase() === '4K' ? 240_000 : 180_000;
}

/**
 * Asks an engine for a picture, on one way and at one address after the other. It goes on only after a failure that
 * came before any work: what may have been made, and charged for, is not asked for again.
 */
export async function askForPicture(
  engine: SetUpEngine,
  prepared: PreparedImageRequest,
  { signal, delivery }: Pick<GenerateOptions, 'signal' | 'delivery'>,
): Promise<ReceivedPicture> {
  const { model } = prepared;
  const budget = budgetFor(prepared.effectiveSize);
  const end = performance.now() + budget;
  const failures: EngineError[] = [];
  const fail = () => finalFailure(failures, prepared, budget / 1000);
  const note = (route: string, failure: EngineError) => {
    failures.push(failure);
    logBoot(`[image] 尝试=${route} 失败：${failure.message.slice(0, 160)}`);
  };

  for (const route of fruitfulFirst(engine.id, model, routesFor(prepared, rememberedRoute(engine.id)))) {
    for (const line of candidatesWithMirror(engine.id, engine.baseURL)) {
      signal?.throwIfAborted();
      // The second line is for when the first cannot be reached.
      if (isMirrorUrl(line) && failures.at(-1)?.failure !== 'unreachable') continue;
      const left = end - performance.now();
      if (left < 0) {
        note(route, new EngineError('time-out', `生成请求超过 ${budget / 1000} 秒，已停止继续重试`));
        throw fail();
      }
      try {
        const made = await attempt({
          engine,
          prepared,
          route,
          line,
          limit: Math.max(left, LEAST_LIMIT),
          signal,
          delivery,
        });
        rememberSuccess(engine, route, line);
        return made;
      } catch (failure) {
        if (!(failure instanceof EngineError)) throw failure;
        note(route, failure);
        if (failure.failure === 'no-picture') rememberFruitless(engine.id, model, route);
        if (failure.mayBeBilled || failure.failure === 'refused') throw fail();
      }
    }
    // On another way, the same servers are as far away.
    if (failures.at(-1)?.failure === 'unreachable' && !hasAnswered(failures)) break;
  }
  throw fail();
}
