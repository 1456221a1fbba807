import { setTimeout as pause } from 'node:timers/promises';
import { imageTypeOf } from '../../contract/image-type';
import { failureText } from '../../contract/plain';
import type { ServiceRequests } from '../../contract/services';
import { admitPicture } from './addresses';
import { deliver } from './deliveries';
import { type Answer, type Exchange, exchange } from './exchange';
import { NoAnswer } from './no-answer';
import { receive } from './received-pictures';

const ATTEMPTS = 3;
const PAUSE_MS = 500;

/** Fetches a picture that a service has named by its address. Fails only when the window no longer wants it. */
export async function fetchPicture(
  { url, limit, delivery }: ServiceRequests['service:picture']['payload'],
  signal?: AbortSignal,
): Promise<ServiceRequests['service:picture']['answer']> {
  try {
    const { body } = await deliver(delivery, async () => onlyPicture(await download({ url, limit, signal })));
    return { ok: true, picture: receive(body) };
  } catch (failure) {
    if (signal?.aborted) throw failure;
    return { ok: false, msg: failureText(failure) };
  }
}

function onlyPicture(answer: Answer): Answer {
  if (answer.status >= 300) throw new Error(`生成图片下载失败：HTTP ${answer.status}`);
  const type = imageTypeOf(answer.body);
  if (!type) throw new Error(`图片地址返回的不是图片（${answer.type || '未知类型'}）`);
  return { ...answer, type };
}

/** What lies at a picture's address. It is paid for and costs nothing to fetch again: a connection may break. */
export async function download({ limit, ...request }: Omit<Exchange, 'admit'> & Partial<Exchange>): Promise<Answer> {
  const end = Date.now() + limit;
  for (let attempt = 1; ; attempt++) {
    try {
      return await exchange({ admit: admitPicture, ...request, limit: Math.max(1, end - Date.now()) });
    } catch (failure) {
      if (attempt === ATTEMPTS || !(failure instanceof NoAnswer) || failure.failure === 'time-out') throw failure;
    }
    await pause(PAUSE_MS, undefined, { signal: request.signal });
  }
}
