import { once } from 'node:events';
import { Worker } from 'node:worker_threads';
import { imageTypeOf } from '../../contract/image-type';
import type { ServiceReply } from '../../contract/services';
import program from './answer-thread?modulePath';
import type { Answer } from './exchange';
import { type ReadAnswer, readAnswer } from './read-answer';
import { holdReceived } from './received-pictures';

/** A longer answer would hold up the window, which this process serves as well. */
const LARGE = 2 ** 18;

/** Threads without an answer to read. None is ended: on Windows, the application would end with it. */
const rested: Worker[] = [];

/** A service's answer as the window gets it: each picture is taken out, and its address stands for it. */
export async function replyOf({ status, type, body }: Answer): Promise<ServiceReply> {
  if (imageTypeOf(body)) return { status, type, text: '', pictures: [holdReceived(body)] };
  const { text, pictures } = body.length > LARGE ? await readInThread(body) : readAnswer(body);
  const held = pictures.map(({ address, bytes }) =>
    holdReceived(Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength), address),
  );
  return { status, type, text, pictures: held };
}

async function readInThread(body: Buffer): Promise<ReadAnswer> {
  const thread = rested.pop() ?? (await startThread());
  // What has been paid for is read in any case.
  if (!thread) return readAnswer(body);
  thread.ref();
  // The body goes there without being copied, and nobody here has it any more.
  thread.postMessage(body, [body.buffer as ArrayBuffer]);
  const [answer] = await once(thread, 'message');
  thread.unref();
  rested.push(thread);
  return answer;
}

async function startThread(): Promise<Worker | null> {
  try {
    const thread = new Worker(program);
    // It says that it is ready.
    await once(thread, 'message');
    return thread;
  } catch (failure) {
    console.warn('[services] there is no thread; the application waits for an answer to be read', failure);
    return null;
  }
}
