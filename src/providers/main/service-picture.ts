import { imageTypeOf } from '../../contract/image-type';
import { failureText } from '../../contract/plain';
import type { ServiceRequests } from '../../contract/services';
import { NoAnswer } from '../../shell/main/network/no-answer';
import { admitPicture } from './addresses';
import { deliverNamed, keepAnswer } from './answer-store';
import { type Answer, type Exchange, exchange } from './exchange';
import { pause } from './pause';
import { endsWhole, holdReceived } from './received-pictures';

/** How many milliseconds before each further attempt. A network that comes back takes its time. */
const PAUSES = [500, 1000, 2000, 4000, 8000, 15_000];
/** How often a server may say that there is nothing, and is asked again. */
const MOST_REFUSALS = 4;

/** Fetches a picture that a service has named by its address. Fails only when the window no longer wants it. */
export async function fetchPicture(
  { url, limit, delivery, isOneOfMany }: ServiceRequests['service:picture']['payload'],
  signal?: AbortSignal,
): Promise<ServiceRequests['service:picture']['answer']> {
  try {
    const get = async () => onlyPicture(await download({ url, limit, signal }));
    const { body } = await (delivery && isOneOfMany ? deliverNamed(delivery, url, get) : keepAnswer(delivery, get));
    return { ok: true, picture: holdReceived(body) };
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

/**
 * What lies at a picture's address. It is paid for and costs nothing to fetch again: a connection may break, and a picture
 * that was only just made may not be there yet. One that breaks off without a word is no answer either: kept, it would take
 * the place of the address at which the service still has the whole.
 */
export async function download(request: Omit<Exchange, 'admit'> & Partial<Exchange>): Promise<Answer> {
  for (let attempt = 0, before = 0; ; attempt++) {
    const wait = PAUSES[attempt];
    try {
      const answer = await exchange({ admit: admitPicture, ...request });
      // A broken server says nothing of the picture, which can still be had on another day.
      if (answer.status >= 500) throw new NoAnswer('broken', `生成图片下载失败：HTTP ${answer.status}`);
      const { length } = answer.body;
      // What comes twice in the same length lies there so, at least for now.
      const isCutOff = !endsWhole(answer.body) && length !== before;
      if (!isCutOff && (wait === undefined || attempt >= MOST_REFUSALS || !isPassing(answer.status))) return answer;
      if (wait === undefined) throw new NoAnswer('broken', '图片没有收完整');
      before = length;
    } catch (failure) {
      if (wait === undefined || !(failure instanceof NoAnswer) || failure.failure === 'time-out') throw failure;
    }
    await pause(wait, request.signal);
  }
}

function isPassing(status: number): boolean {
  return [404, 408, 425, 429].includes(status);
}
