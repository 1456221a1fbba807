import type { DeliveryId, ServiceReply } from '../../contract/services';
import { logBoot } from '../../shell/boot-log';
import { aside } from '../aside/aside';
import { callService, errorDetail, isFine, replyText } from '../calls';
import { EngineError, mayHaveDrawn, refusalOf } from '../engine-error';
import type { MadePicture } from './answers';
import { absolute, download, unreadable } from './downloads';
import type { PreparedImageRequest } from './prepared-request';
import { ROUTES, type Route } from './routes';
import type { SetUpEngine } from './set-up';

const LONGEST_DETAIL = 220;

export interface Attempt {
  engine: SetUpEngine;
  prepared: PreparedImageRequest;
  route: Route;
  /** The address below which the API is looked for. */
  line: string;
  limit: number;
  signal?: AbortSignal;
  delivery?: DeliveryId;
}

/** Asks once for a picture. Fails with an `EngineError`, which says whether the service may have made one all the same. */
export async function attempt(wanted: Attempt): Promise<MadePicture> {
  const { engine, prepared, route, line, limit, signal, delivery } = wanted;
  const { path, content } = ROUTES[route];
  const sent = content(prepared);
  logBoot(
    `[image] 发起 ${route} · 引擎=${engine.id} · 模型=${prepared.model} · 线路=${line} · 预算=${seconds(limit)}s`,
  );
  const begun = performance.now();
  const reply = await callService({ engine: engine.id, url: line + path, ...sent, limit, delivery }, { signal });
  const passed = performance.now() - begun;
  logBoot(`[image] 收到响应 ${route} · HTTP ${reply.status} · 耗时 ${seconds(passed)}s`);
  if (!isFine(reply)) throw await refusalIn(reply, { path, label: engine.label, passed });
  return pictureOf(reply, wanted);
}

async function refusalIn(
  reply: ServiceReply,
  { path, label, passed }: { path: string; label: string; passed: number },
): Promise<EngineError> {
  const { status } = reply;
  if (status < 300) return new EngineError('address', '地址返回的是网页不是接口');
  if (status === 404) return new EngineError('address', `404 路径不存在：${path}`);
  const detail = errorDetail(await replyText(reply)).slice(0, LONGEST_DETAIL);
  return new EngineError(refusalOf(status, detail), `${label} 返回 ${status}：${detail}`, mayHaveDrawn(status, passed));
}

async function pictureOf({ text, address }: ServiceReply, { engine, signal, delivery }: Attempt): Promise<MadePicture> {
  const found = await aside('readAnswer', { text, address: address && absolute(address) }).catch(unreadable);
  const made = 'url' in found ? await download(found.url, signal, delivery) : found;
  if ('dataURL' in made) return made;
  const { problem, detail } = made;
  if (problem === 'refusal') throw new EngineError(refusalOf(200, detail), `${engine.label} 返回错误：${detail}`);
  const [failure, message] = PROBLEMS[problem];
  throw new EngineError(failure, message + detail, true);
}

const PROBLEMS = {
  'no-json': ['cut-short', '接口返回的不是 JSON'],
  words: ['no-picture', '该通道只返回了文字，没有返回图片'],
  nothing: ['no-picture', '模型未返回图片（可能内容被审核拦截）'],
  unreadable: ['cut-short', '生成结果数据不完整或格式无法识别：'],
} as const;

function seconds(milliseconds: number): number {
  return Math.round(milliseconds / 1000);
}
