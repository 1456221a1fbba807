import { type Admission, askServer, type Question } from '../../shell/main/network/ask-server';
import { NoAnswer } from './no-answer';

export type { Admission };

/** Far beyond any honest answer: only a server that never ends meets it. */
const MOST_BYTES = 256 * 1024 * 1024;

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
}

export function exchange(request: Exchange): Promise<Answer> {
  return askServer(request, async ({ status, type, parts }) => ({ status, type, body: await whole(parts) }));
}

async function whole(parts: AsyncIterable<Buffer>): Promise<Buffer> {
  const all: Buffer[] = [];
  let size = 0;
  for await (const part of parts) {
    size += part.length;
    if (size > MOST_BYTES) throw new NoAnswer('broken', '服务器的回答过大，已停止接收');
    all.push(part);
  }
  const body = Buffer.concat(all);
  const { length } = BYTE_ORDER_MARK;
  return body.subarray(0, length).equals(BYTE_ORDER_MARK) ? body.subarray(length) : body;
}
