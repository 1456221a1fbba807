import type { ServiceReply } from '../../contract/services';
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

/** So many bytes of an answer are put together at once: a large one as a whole would hold up the window. */
const BLOCK = 2 ** 20;

/** Some servers put it before a JSON, which cannot be read then. */
const BYTE_ORDER_MARK = Buffer.from('\ufeff');

/** One request to a server, whose answer is held as a whole. */
export interface Exchange extends Question {
  admit: Admission;
  /** Told, as soon as the server answers, for how long it had the whole request. */
  heard?(time: ServerTime): void;
}

export interface Answer extends ServerTime {
  status: number;
  /** The content type in small letters, without its parameters. */
  type: string;
  body: Buffer;
}

/** How long a server had a whole request, as `ServiceReply` tells it. Not known of answers that were kept. */
export type ServerTime = Pick<ServiceReply, 'worked' | 'inProxy'>;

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
    const { status, type, blocks, ...time } = await askServer({ ...request, admit }, async (coming) => {
      const { worked, inProxy, parts } = coming;
      request.heard?.({ worked, inProxy });
      return {
        status: coming.status,
        type: coming.type,
        worked,
        inProxy,
        blocks: await blocksOf(parts, request.limit),
      };
    });
    return { status, type: withoutKeys(type), body: withoutMark(await cleanAnswer(...blocks)), ...time };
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

/** A whole answer, put together in blocks as it comes. */
async function blocksOf(parts: AsyncIterable<Buffer>, limit: number): Promise<Buffer[]> {
  const blocks: Buffer[] = [];
  let block: Buffer[] = [];
  let size = 0;
  let inBlocks = 0;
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
    block.push(part);
    if (size - inBlocks < BLOCK) continue;
    blocks.push(Buffer.concat(block));
    block = [];
    inBlocks = size;
  }
  return [...blocks, Buffer.concat(block)];
}

function withoutMark(body: Buffer): Buffer {
  const { length } = BYTE_ORDER_MARK;
  return body.subarray(0, length).equals(BYTE_ORDER_MARK) ? body.subarray(length) : body;
}
