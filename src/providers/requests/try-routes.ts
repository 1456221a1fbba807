import type { ReceivedPicture } from '../../contract/services';
import { logBoot } from '../../shell/boot-log';
import { candidatesWithMirror, isMirrorUrl } from '../addresses';
import { EngineError, type EngineFailure, OF_THE_WAY } from '../engine-error';
import { finalFailure, hasAnswered } from './final-failure';
import { rememberedRoute, rememberFailures, rememberSuccess, surestFirst } from './memory';
import type { PaidWaiting } from './picture-in-reply';
import type { PreparedImageRequest } from './prepared-request';
import { routesFor } from './route-order';
import { ROUTES } from './routes';
import type { SetUpEngine } from './set-up';
import { attempt } from './try-route';

/** An attempt is given at least so many milliseconds. */
const LEAST_LIMIT = 5000;

/** How many milliseconds a call may take. A picture of 4K can take three minutes, one of Seedream Pro over four. */
function budgetFor({ model, effectiveSize, isArk }: PreparedImageRequest): number {
  if (isArk || /seedream.*pro/i.test(model)) return 300_000;
  return effectiveSize.toUpperCase() === '4K' ? 240_000 : 180_000;
}

/** Nothing was sent, or not on a way that the service knows. */
const LEADS_ON: EngineFailure[] = ['settings', 'unreachable', ...OF_THE_WAY];

/**
 * Asks an engine for a picture. Another way or address is tried only where this one did not exist for the request: every
 * other answer is that to an order, and a second order would be a second bill.
 */
export async function askForPicture(
  engine: SetUpEngine,
  prepared: PreparedImageRequest,
  waiting: PaidWaiting,
): Promise<ReceivedPicture> {
  const { id, baseURL } = engine;
  const maker = { id, baseURL, model: prepared.model };
  const budget = budgetFor(prepared);
  const end = performance.now() + budget;
  const failures: EngineError[] = [];

  const routes = surestFirst(maker, routesFor(prepared, rememberedRoute(maker)));
  const missing = new Set<string>();
  for (const route of routes) {
    const { path } = ROUTES[route];
    if (missing.has(path)) continue;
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
        rememberSuccess(maker, route, line, routes.slice(0, routes.indexOf(route)));
        return picture;
      } catch (failure) {
        if (!(failure instanceof EngineError)) throw failure;
        failures.push(failure);
        const passed = Math.round((performance.now() - begun) / 1000);
        logBoot(
          `[image] 尝试=${route} 失败(耗时 ${passed}s) · 引擎=${id} · 模型=${maker.model}：${failure.message.slice(0, 160)}`,
        );
        if (!LEADS_ON.includes(failure.failure)) break;
      }
    }
    if (rememberFailures(maker, route, failures.slice(before))) missing.add(path);
    if (failures.some(({ failure }) => !LEADS_ON.includes(failure))) break;
    // On another way, the same servers are as far away.
    if (failures.at(-1)?.failure === 'unreachable' && !hasAnswered(failures)) break;
  }
  throw finalFailure(failures, prepared, { seconds: budget / 1000, hasTriedAll: routes.length > 1 });
}
