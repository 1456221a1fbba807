import { type Admission, askServer, type Question } from '../../shell/main/network/ask-server';
import { NoAnswer } from '../../shell/main/network/no-answer';
import { hasKey, withoutKeys } from '../../shell/main/redaction';
import { isSameServer } from './addresses';
import { cleanAnswer } from './answer-threads';

export type { Admission };

/** Far beyond any honest answer: only a server that never ends meets it. */
const MOST_BYTES = 256 * 1024 * 1024;

/** So many times its limit an answer may take as a whole: lines are slow, but one byte a second never ends. */
const MOST_LIMITS = 10;

/** Some servers put it before a JSON, which cannot be read then. */
const BYTE_ORDER_MARK = Buffer.from('\ufeff');

/** One request to a server, whose answer is held as a whole. */
export interface Exchange extends Question {
  admit: Admission;
}

export interface Answer {
  status: number;
  /** The content type in small letters, without its parameters. */
  type: string;
  body: Buffer;
  /** So many milliseconds the server had the whole request. Not known of answers that were kept. */
  worked?: number;
}

/**
 * The door for all that comes from a service. No key of this run passes it, wherever the server has put it: into a text, a
 * picture, a type, or an address that it names in place of its own.
 */
export async function exchange(request: Exchange): Promise<Answer> {
  const admit: Admission = (address) => {
    keepKeysHere(address, request.url);
    return request.admit(address);
  };
  try {
    const { status, type, body, worked } = await askServer({ ...request, admit }, async ({ parts, ...head }) => {
      return { ...head, body: await whole(parts, request.limit) };
    });
    return { status, type: withoutKeys(type), body: await cleanAnswer(body), worked };
  } catch (failure) {
    // A host can be called like a key, too.
    if (failure instanceof Error && hasKey(failure.message)) failure.message = withoutKeys(failure.message);
    throw failure;
  }
}

/** Only the server that was asked may have a key in an address to which it leads. */
function keepKeysHere(address: URL, asked: string): void {
  if (!hasKey(address.href) || isSameServer(new URL(asked), address)) return;
  throw new Error('服务器转到的地址中带有密钥，已停止请求');
}

async function whole(parts: AsyncIterable<Buffer>, limit: number): Promise<Buffer> {
  const all: Buffer[] = [];
  let size = 0;
  let passed = 0;
  let before = Date.now();
  for await (const part of parts) {
    size += part.length;
    if (size > MOST_BYTES) throw new NoAnswer('broken', '服务器的回答过大，已停止接收');
    const now = Date.now();
    // No silence is longer: for the rest, the computer has slept.
    passed += Math.min(now - before, limit);
    before = now;
    if (passed > limit * MOST_LIMITS) throw new NoAnswer('time-out', '服务器的回答一直没有结束，已停止接收');
    all.push(part);
  }
  const body = Buffer.concat(all);
  const { length } = BYTE_ORDER_MARK;
  return body.subarray(0, length).equals(BYTE_ORDER_MARK) ? body.subarray(length) : body;
}
