import { setTimeout as pause } from 'node:timers/promises';
import { imageTypeOf } from '../../contract/image-type';
import type { Outcome } from '../../contract/outcome';
import { failureText } from '../../contract/plain';
import { admitPicture } from './addresses';
import { type Answer, type Exchange, exchange } from './exchange';
import { layOut } from './long-answers';
import { NoAnswer } from './no-answer';

const ATTEMPTS = 3;
const PAUSE_MS = 500;

/** Fetches a picture that a service has named by its address. Fails only when the window no longer wants it. */
export async function fetchPicture(
  { url, limit }: { url: string; limit: number },
  signal?: AbortSignal,
): Promise<Outcome<{ address: string }>> {
  try {
    const answer = await download({ url, limit, signal });
    const type = imageTypeOf(answer.body);
    if (answer.status >= 300) return { ok: false, msg: `生成图片下载失败：HTTP ${answer.status}` };
    if (!type) return { ok: false, msg: `图片地址返回的不是图片（${answer.type || '未知类型'}）` };
    return { ok: true, address: layOut({ type, body: answer.body }) };
  } catch (failure) {
    if (signal?.aborted) throw failure;
    return { ok: false, msg: `生成图片下载失败：${failureText(failure)}` };
  }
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
