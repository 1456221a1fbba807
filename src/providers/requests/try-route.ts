/*
 * Sends one request for a picture, on one route and to one address, and ends with the picture or
 * an error. The route supplies path and content, a reply that is not fine becomes a refusal, and
 * any other goes on to have its picture taken out. Nothing is repeated here: `askForPicture`
 * decides whether another attempt follows.
 */
import type { ReceivedPicture } from '../../contract/services';
import { logBoot } from '../../shell/boot-log';
import { callService, isFine } from '../calls';
import { sending } from './cancelling';
import { type PaidWaiting, pictureIn } from './picture-in-reply';
import type { PreparedImageRequest } from './prepared-request';
import { refusalIn } from './refusal';
import { ROUTES, type Route } from './routes';
import type { SetUpEngine } from './set-up';

interface Attempt {
  engine: SetUpEngine;
  prepared: PreparedImageRequest;
  route: Route;
  /** The address below which the API is looked for. */
  line: string;
  /**
   * In milliseconds. It is what remains of the whole budget, but at least 5000: with 2000 left,
   * the attempt still gets 5000.
   */
  limit: number;
  waiting: PaidWaiting;
}

/** Asks once for a picture. Fails with an `EngineError`, which says whether the service may have made one all the same. */
export async function attempt({ engine, prepared, route, line, limit, waiting }: Attempt): Promise<ReceivedPicture> {
  const { path, content } = ROUTES[route];
  const sent = content(prepared);
  const { delivery } = waiting;
  logBoot(
    `[image] 发起 ${route} · 引擎=${engine.id} · 模型=${prepared.model} · 线路=${line} · 预算=${seconds(limit)}s`,
  );
  const begun = performance.now();
  // The call takes its signal from this handle, and `pictureIn` gets the same handle afterwards.
  const toTheEnd = sending(waiting);
  const reply = await callService(
    { engine: engine.id, url: line + path, ...sent, limit, delivery },
    { signal: toTheEnd.signal },
  );
  const passed = performance.now() - begun;
  logBoot(`[image] 收到响应 ${route} · HTTP ${reply.status} · 耗时 ${seconds(passed)}s`);
  if (!isFine(reply)) throw refusalIn(reply, `${engine.label} `, `404 路径不存在：${path}`);
  return pictureIn(reply, engine.label, toTheEnd);
}

function seconds(milliseconds: number): number {
  return Math.round(milliseconds / 1000);
}
