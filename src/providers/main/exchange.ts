import { type IncomingMessage, net } from 'electron';
import { webAddress } from './addresses';
import { connectionBroke, NoAnswer, networkFailure } from './no-answer';
import type { Content } from './request-content';

/** Far beyond any honest answer: only a server that never ends meets it. */
const MOST_BYTES = 256 * 1024 * 1024;

/** A connection that breaks sooner has not brought any work to a service, unless the request is known to have left. */
const SOONEST_WORK = 5000;

/** A time limit that ends so many milliseconds late has passed while the computer slept, and the connection with it. */
const ASLEEP = 5000;

/** Some servers put it before a JSON, which cannot be read then. */
const BYTE_ORDER_MARK = Buffer.from('\ufeff');

type Headers = Record<string, string>;

/**
 * Asked before anything goes to an address: the first one, and each that a server names in its place. Refuses by
 * failing, and can answer headers that only this address may see.
 */
export type Admission = (address: URL) => Headers | undefined | Promise<Headers | undefined>;

/** One request to a server. */
export interface Exchange {
  url: string;
  headers?: Headers;
  /** With it the request is a POST, else a GET. */
  content?: Content;
  /** After so many milliseconds in which nothing comes it fails: a large picture on a slow line is not given up. */
  limit: number;
  signal?: AbortSignal;
  admit: Admission;
  /** How often the server may name another address in its place. */
  redirects?: number;
}

export interface Answer {
  status: number;
  /** The content type in small letters, without its parameters. */
  type: string;
  body: Buffer;
}

/**
 * Sends a request on the road that the user has chosen, through a proxy or not. It goes out once: only where a server
 * does nothing but name another address, that one is asked instead.
 */
export async function exchange(request: Exchange): Promise<Answer> {
  const { limit } = request;
  const ending = new AbortController();
  let heard = Date.now();
  const late = () => {
    const hasSlept = Date.now() - heard > limit + ASLEEP;
    ending.abort(
      hasSlept
        ? connectionBroke(new Error('电脑曾休眠'))
        : new NoAnswer('time-out', `请求超时：${Math.round(limit / 1000)} 秒内没有收到数据`),
    );
  };
  const leave = () => ending.abort(request.signal?.reason);
  const timer = setTimeout(late, limit);
  const hear = () => {
    heard = Date.now();
    timer.refresh();
  };
  request.signal?.addEventListener('abort', leave);
  try {
    request.signal?.throwIfAborted();
    return await follow(request, { signal: ending.signal, hear });
  } finally {
    clearTimeout(timer);
    request.signal?.removeEventListener('abort', leave);
  }
}

async function follow(request: Exchange, waiting: Waiting): Promise<Answer> {
  let { url, content } = request;
  const { redirects = 5 } = request;
  for (let hop = 0; hop <= redirects; hop++) {
    const headers = { ...request.headers, ...(await request.admit(webAddress(url))) };
    const answer = await send({ ...request, url, headers, content }, waiting);
    if (!('next' in answer)) return answer;
    url = answer.next;
    // The result lies there. Any other status wants the same request once more at the other address.
    if (answer.status === 303) content = undefined;
  }
  throw new Error('服务器转到了别的地址，请检查接口地址');
}

interface Waiting {
  signal: AbortSignal;
  /** Something has come. */
  hear(): void;
}

/** Where the server wants to be asked instead. */
type Redirect = { status: number; next: string };

function send({ url, headers, content }: Exchange, { signal, hear }: Waiting): Promise<Answer | Redirect> {
  return new Promise((resolve, reject) => {
    if (signal.aborted) {
      reject(signal.reason);
      return;
    }
    const request = net.request({
      url,
      method: content ? 'POST' : 'GET',
      // Sent on a connection that stood before, a request goes out a second time when that breaks, also a paid one.
      headers: { ...headers, ...content?.headers, connection: 'close' },
      redirect: 'manual',
      credentials: 'omit',
      // Answers can hold secrets, and the network keeps on the disk what it may.
      cache: 'no-store',
    });
    const end = () => {
      reject(signal.reason);
      request.abort();
    };
    signal.addEventListener('abort', end, { once: true });
    const begun = performance.now();
    let isAnswered = false;
    request.on('error', (failure) => {
      const hasLeft = isAnswered || request.getUploadProgress().started || performance.now() - begun > SOONEST_WORK;
      reject(networkFailure(failure, hasLeft));
    });
    request.on('redirect', (status, _method, next) => resolve({ status, next }));
    request.on('response', (response) => {
      isAnswered = true;
      hear();
      readAnswer(response, hear).then(resolve, (failure) => {
        reject(failure);
        request.abort();
      });
    });
    request.end(content?.body);
  });
}

async function readAnswer(response: IncomingMessage, hear: () => void): Promise<Answer> {
  const { statusCode: status, headers } = response;
  // Asked for its password, a proxy answers in the server's place.
  if (status === 407) throw new NoAnswer('unreachable', '网络连接失败：代理需要用户名和密码，请换用不需要登录的代理');
  const [type = ''] = String(headers['content-type'] ?? '').split(';');
  return { status, type: type.trim().toLowerCase(), body: await readBody(response, hear) };
}

function readBody(response: IncomingMessage, hear: () => void): Promise<Buffer> {
  return new Promise((resolve, reject) => {
    const parts: Buffer[] = [];
    let size = 0;
    response.on('end', () => {
      const body = Buffer.concat(parts);
      const { length } = BYTE_ORDER_MARK;
      resolve(body.subarray(0, length).equals(BYTE_ORDER_MARK) ? body.subarray(length) : body);
    });
    response.on('data', (part) => {
      hear();
      size += part.length;
      if (size > MOST_BYTES) reject(new NoAnswer('broken', '服务器的回答过大，已停止接收'));
      else parts.push(part);
    });
    response.on('error', (failure: Error) => reject(connectionBroke(failure)));
  });
}
