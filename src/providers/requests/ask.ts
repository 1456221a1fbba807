import type { ReceivedPicture } from '../../contract/services';
import { logBoot } from '../../shell/boot-log';
import { candidatesWithMirror, isMirrorUrl } from '../addresses';
import { EngineError } from '../engine-error';
import type { PaidWaiting } from './answers';
import { attempt } from './attempt';
import { finalFailure, hasAnswered } from './final-failure';
import { fruitfulFirst, rememberedRoute, rememberFruitless, rememberSuccess } from './memory';
import type { PreparedImageRequest } from './prepared-request';
import { routesFor } from './route-order';
import type { SetUpEngine } from './set-up';

/** An attempt is given at least so many milliseconds. */
const LEAST_LIMIT = 5000;

/** For so many milliseconds a call may begin another attempt. A picture of 4K can take three minutes. */
function budgetFor(size: string): number {
  return size.toUpperCase() === '4K' ? 240_000 : 180_000;
}

/**
 * Asks an engine for a picture, on one way and at one address after the other. It goes on only after a failure that
 * came before any work: what may have been made, and charged for, is not asked for again.
 */
export async function askForPicture(
  engine: SetUpEngine,
  prepared: PreparedImageRequest,
  waiting: PaidWaiting,
): Promise<ReceivedPicture> {
  const { id, baseURL } = engine;
  const { model } = prepared;
  const budget = budgetFor(prepared.effectiveSize);
  const end = performance.now() + budget;
  const failures: EngineError[] = [];

  for (const route of fruitfulFirst(id, model, routesFor(prepared, rememberedRoute(id)))) {
    const before = failures.length;
    for (const line of candidatesWithMirror(id, baseURL)) {
      waiting.signal?.throwIfAborted();
      // The second line is for when the first cannot be reached.
      if (isMirrorUrl(line) && failures.at(-1)?.failure !== 'unreachable') continue;
      const begun = performance.now();
      try {
        if (begun > end) throw new EngineError('time-out', `生成请求超过 ${budget / 1000} 秒，已停止继续重试`);
        const limit = Math.max(end - begun, LEAST_LIMIT);
        const picture = await attempt({ engine, prepared, route, line, limit, waiting });
        logBoot(`[image] 路由=${route} 返回=${picture.address}`);
        if (isMirrorUrl(line)) logBoot(`[image] 主线路不通，已自动切到dov备用线路 ${new URL(line).host}`);
        rememberSuccess(engine, route, line);
        return picture;
      } catch (failure) {
        if (!(failure instanceof EngineError)) throw failure;
        failures.push(failure);
        const passed = Math.round((performance.now() - begun) / 1000);
        logBoot(
          `[image] 尝试=${route} 失败(耗时 ${passed}s) · 引擎=${id} · 模型=${model}：${failure.message.slice(0, 160)}`,
        );
        if (failure.failure === 'no-picture') rememberFruitless(id, model, route);
        if (isFinal(failure) || begun > end) throw finalFailure(failures, prepared, budget / 1000);
      }
    }
    // The next pictures need not be sent first where nothing lies, or not this model.
    const ofRoute = failures.slice(before);
    const leadsNowhere = ofRoute.every(({ failure }) => failure === 'address' || failure === 'model');
    if (ofRoute.length > 0 && leadsNowhere) rememberFruitless(id, model, route);
    // On another way, the same servers are as far away.
    if (failures.at(-1)?.failure === 'unreachable' && !hasAnswered(failures)) break;
  }
  throw finalFailure(failures, prepared, budget / 1000);
}

/** The work may have been done, or every way would end the same. A busy service gets no further pictures to refuse. */
function isFinal({ failure, mayBeBilled }: EngineError): boolean {
  return mayBeBilled || failure === 'refused' || failure === 'busy';
}
