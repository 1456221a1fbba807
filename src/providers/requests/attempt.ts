/*
 * Makes one request on one route and one line, and turns its outcome into a picture or an
 * `EngineError`. `ROUTES` supplies the path and the content, `sending` notes the order, and the
 * reply goes on to `pictureIn` or `refusalIn`. Nothing is tried twice here: `askForPicture`
 * decides that from the error.
 */
import type { ReceivedPicture, ServiceReply } from '../../contract/services';
import { logBoot } from '../../shell/boot-log';
import { callService, errorDetail, isFine } from '../calls';
import { EngineError, mayHaveDrawn, refusalOf } from '../engine-error';
import { type PaidWaiting, pictureIn } from './answers';
import { sending } from './cancelling';
import type { PreparedImageRequest } from './prepared-request';
import { ROUTES, type Route } from './routes';
import type { SetUpEngine } from './set-up';

/**
 * The cut comes before `refusalOf` reads the detail, so words beyond it have no say in the kind of
 * failure.
 */
const LONGEST_DETAIL = 220;

interface Attempt {
  engine: SetUpEngine;
  prepared: PreparedImageRequest;
  route: Route;
  /** The address below which the API is looked for. */
  line: string;
  /**
   * In milliseconds. `askForPicture` gives what its budget has left, but at least 5000, even when
   * only 2000 remain.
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
  // Must come before the call: it throws when the user has cancelled already, so nothing is sent.
  // With a `delivery` it hands back no signal, and a later cancelling doesn't break off the order.
  const toTheEnd = sending(waiting);
  const reply = await callService(
    { engine: engine.id, url: line + path, ...sent, limit, delivery },
    { signal: toTheEnd.signal },
  );
  const passed = performance.now() - begun;
  logBoot(`[image] 收到响应 ${route} · HTTP ${reply.status} · 耗时 ${seconds(passed)}s`);
  if (!isFine(reply)) throw refusalIn(reply, { path, label: engine.label, passed });
  return pictureIn(reply, engine.label, toTheEnd).catch((failure) => {
    // An error that is called an answer is an error all the same.
    if (!(failure instanceof EngineError) || !mayHaveDrawn(failure.failure, reply.status, passed)) throw failure;
    throw new EngineError(failure.failure, failure.message, true);
  });
}

function refusalIn(
  reply: ServiceReply,
  { path, label, passed }: { path: string; label: string; passed: number },
): EngineError {
  const { status } = reply;
  if (status < 300) return new EngineError('address', '地址返回的是网页不是接口');
  const detail = errorDetail(reply).slice(0, LONGEST_DETAIL);
  const failure = refusalOf(status, detail);
  if (status === 404 && failure === 'address') return new EngineError('address', `404 路径不存在：${path}`);
  return new EngineError(failure, `${label} 返回 ${status}：${detail}`, mayHaveDrawn(failure, status, passed));
}

function seconds(milliseconds: number): number {
  return Math.round(milliseconds / 1000);
}
