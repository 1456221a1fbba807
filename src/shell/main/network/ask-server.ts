import type { Readable } from 'node:stream';
import { type IncomingMessage, net, type Session } from 'electron';
import { failureText } from '../../../contract/plain';
import { SOONEST_WORK } from '../../../contract/services';
import { leadsThroughProxy } from './nearby';
import { connectionBroke, NoAnswer, networkFailure } from './no-answer';

/** A connection that breaks sooner has not brought any work to a server, unless the request is known to have left. */
const SOONEST_BREAK = 5000;

/** So often the upload of a large request is looked at. */
const BETWEEN_LOOKS = 250;

/** So many bytes a slow line sends in a millisecond. */
const SLOW_LINE = 250;

/** A time limit that ends so many milliseconds late has passed while the computer slept, and the connection with it. */
const ASLEEP = 5000;

type Headers = Record<string, string>;

/**
 * Asked before anything goes to an address: the first one, and each that a server names in its place. Refuses by
 * failing, and can answer headers that only this address may see.
 */
export type Admission = (address: URL) => Headers | undefined | Promise<Headers | undefined>;

/** What a request carries. */
export interface Content {
  body: Buffer;
  headers: Headers;
}

/** One request to a server. */
export interface Question {
  url: string;
  headers?: Headers;
  /** With it the request is a POST, else a GET. */
  content?: Content;
  /** After so many milliseconds in which nothing comes or goes it fails: nothing large is given up on a slow line. */
  limit: number;
  signal?: AbortSignal;
  admit?: Admission;
  /** Whose way to the network leads to an address; without it the application's own. */
  road?: (address: URL) => Promise<Session>;
  /** How often the server may name another address in its place. */
  redirects?: number;
}

/** What a server answers, whatever its status. */
export interface Coming {
  status: number;
  /** The content type in small letters, without its parameters. */
  type: string;
  /** How the text is written, as the server says; empty when it doesn't. */
  charset: string;
  /** So many milliseconds lie between the end of the request and the beginning of the answer, at all servers that had it. */
  worked: number;
  /** So many of them a proxy may have needed to pass the request on. */
  inProxy: number;
  /** How many bytes are announced; 0 when nobody has said it. */
  length: number;
  /** The body as it comes. The server waits while a part is worked on. */
  parts: AsyncIterable<Buffer>;
}

/**
 * Sends a request on the road that the user has chosen, through a proxy or not, and has `read` take the answer. It goes
 * out once: only where a server does nothing but name another address, and that soon, that one is asked instead.
 */
export async function askServer<Result>(
  question: Question,
  read: (answer: Coming) => Promise<Result>,
): Promise<Result> {
  const { limit, signal } = question;
  const ending = new AbortController();
  const silence = new Silence(limit, (reason) => ending.abort(reason));
  const leave = () => ending.abort(signal?.reason);
  signal?.addEventListener('abort', leave);
  try {
    signal?.throwIfAborted();
    silence.begin();
    return await read(await follow(question, { signal: ending.signal, silence }));
  } catch (failure) {
    // A connection that is ended fails in words of its own.
    if (!ending.signal.aborted) ending.abort(failure);
    throw ending.signal.reason;
  } finally {
    silence.end();
    signal?.removeEventListener('abort', leave);
  }
}

/** The time in which a server is waited for, and says nothing. */
class Silence {
  #timer?: NodeJS.Timeout;
  #begun = 0;

  constructor(
    readonly limit: number,
    readonly tooLong: (reason: NoAnswer) => void,
  ) {}

  begin(): void {
    this.end();
    this.#begun = Date.now();
    this.#timer = setTimeout(() => this.tooLong(this.#reason()), this.limit);
  }

  end(): void {
    clearTimeout(this.#timer);
  }

  #reason(): NoAnswer {
    const hasSlept = Date.now() - this.#begun > this.limit + ASLEEP;
    if (hasSlept) return connectionBroke(new Error('电脑曾休眠'));
    return new NoAnswer('time-out', `请求超时：${Math.round(this.limit / 1000)} 秒内没有收到数据`);
  }
}

interface Waiting {
  signal: AbortSignal;
  silence: Silence;
}

async function follow(question: Question, waiting: Waiting): Promise<Coming> {
  let { url, content } = question;
  const { redirects = 5, admit, road } = question;
  let worked = 0;
  let inProxy = 0;
  try {
    for (let hop = 0; hop <= redirects; hop++) {
      const headers = { ...question.headers, ...(await admit?.(webAddress(url))) };
      const session = await road?.(webAddress(url));
      const answer = await send({ ...question, url, headers, content, session }, waiting);
      worked += answer.worked;
      if (content && answer.worked > SOONEST_WORK && (await leadsThroughProxy(webAddress(url), session))) {
        inProxy += Math.min(answer.worked, content.body.length / SLOW_LINE);
      }
      if (!('next' in answer)) return { ...answer, worked, inProxy };
      url = answer.next;
      // The result lies there. Any other status wants the same request once more at the other address.
      if (answer.status === 303) content = undefined;
      else if (content && worked > SOONEST_WORK) throw new Error('服务器没有给出结果，转到了别的地址');
    }
    throw new Error('服务器转到了别的地址，请检查接口地址');
  } catch (failure) {
    // What was ordered may be done, wherever the server leads then.
    if (!question.content || worked <= SOONEST_WORK || waiting.signal.aborted) throw failure;
    throw new NoAnswer('broken', failureText(failure));
  }
}

/** An address on the web; fails for anything else that a user may have typed, or a service may name. */
function webAddress(text: string): URL {
  if (/^https?:/i.test(text) && URL.canParse(text)) return new URL(text);
  throw new Error('接口地址格式不正确，请填写以 https:// 开头的完整地址');
}

/** Where the server wants to be asked instead. */
type Redirect = Pick<Coming, 'status' | 'worked'> & { next: string };

function send(
  { url, headers, content, session }: Question & { session?: Session },
  { signal, silence }: Waiting,
): Promise<Omit<Coming, 'inProxy'> | Redirect> {
  return new Promise((resolve, reject) => {
    if (signal.aborted) {
      reject(signal.reason);
      return;
    }
    const request = net.request({
      url,
      method: content ? 'POST' : 'GET',
      session,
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
    let isAnswered = false;
    let sent = { bytes: 0, at: performance.now() };
    const look = () => {
      const { current: bytes = 0 } = request.getUploadProgress();
      if (bytes === sent.bytes) return;
      sent = { bytes, at: performance.now() };
      silence.begin();
    };
    const looking = content && setInterval(look, BETWEEN_LOOKS);
    request.on('close', () => clearInterval(looking));
    request.on('error', (failure) => {
      const { started, current = 0, total = 0 } = request.getUploadProgress();
      // A server does nothing with half a request.
      const isSent = started && current >= total;
      const hasLeft = isAnswered || isSent || performance.now() - sent.at > SOONEST_BREAK;
      reject(networkFailure(failure, hasLeft));
    });
    const worked = () => {
      // The last of it can have gone out since.
      if (content) look();
      return Math.round(performance.now() - sent.at);
    };
    request.on('redirect', (status, _method, next) => resolve({ status, next, worked: worked() }));
    request.on('response', (response) => {
      isAnswered = true;
      clearInterval(looking);
      silence.begin();
      try {
        resolve({ worked: worked(), ...coming(response, { signal, silence }) });
      } catch (failure) {
        reject(failure);
      }
    });
    request.end(content?.body);
  });
}

function coming(response: IncomingMessage, waiting: Waiting): Omit<Coming, 'worked' | 'inProxy'> {
  const { statusCode: status, headers } = response;
  const parts = partsOf(response, waiting);
  // Asked for its password, a proxy answers in the server's place.
  if (status === 407) throw new NoAnswer('unreachable', '网络连接失败：代理需要用户名和密码，请换用不需要登录的代理');
  const [type = '', ...parameters] = String(headers['content-type'] ?? '').split(';');
  const [, charset = ''] = /charset\s*=\s*["']?([\w:-]+)/i.exec(parameters.join(';')) ?? [];
  // What is packed for the way is announced in its packed size.
  const length = headers['content-encoding'] ? 0 : Number(headers['content-length'] ?? 0);
  return { status, type: type.trim().toLowerCase(), charset, length, parts };
}

/** The network's messages are streams, which its types leave unsaid. */
function partsOf(response: IncomingMessage, { signal, silence }: Waiting): AsyncIterable<Buffer> {
  const stream = response as unknown as Readable;
  // It can break before anybody reads it.
  stream.on('error', () => {});
  signal.addEventListener('abort', () => stream.destroy(signal.reason), { once: true });
  return {
    async *[Symbol.asyncIterator]() {
      try {
        for await (const part of stream) {
          silence.end();
          yield part;
          silence.begin();
        }
        // A connection that was ended has no whole answer.
        signal.throwIfAborted();
      } catch (failure) {
        throw connectionBroke(failure as Error);
      }
    },
  };
}
