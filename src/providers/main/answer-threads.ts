import { once } from 'node:events';
import { Worker } from 'node:worker_threads';
import { knownKeys } from '../../shell/main/redaction';
import { ANSWER_JOBS, type AnswerJob, joined } from './answer-jobs';
import type { ThreadWork } from './answer-thread';
import program from './answer-thread?modulePath';

type Result<Job extends AnswerJob> = ReturnType<(typeof ANSWER_JOBS)[Job]>;

/** A longer answer would hold up the window, which this process serves as well. */
const LARGE = 2 ** 18;

/** Threads without an answer to work on. None is ended: on Windows, the application would end with it. */
const rested: Worker[] = [];

/** Does something with a service's answer, which can be in parts. Whoever has it done with a large one has these no more. */
export async function workOnAnswer<Job extends AnswerJob>(job: Job, ...parts: Buffer[]): Promise<Result<Job>> {
  const here = () => ANSWER_JOBS[job](joined(parts), knownKeys()) as Result<Job>;
  if (parts.reduce((size, { length }) => size + length, 0) <= LARGE) return here();
  const thread = rested.pop() ?? (await startThread());
  // What has been paid for is read in any case.
  if (!thread) return here();
  thread.ref();
  // What is large goes there without being copied. Small parts can share their memory with others.
  const large = parts.filter(({ length }) => length > LARGE);
  thread.postMessage(
    { job, parts, keys: knownKeys() } satisfies ThreadWork,
    large.map(({ buffer }) => buffer as ArrayBuffer),
  );
  const [result] = await once(thread, 'message');
  thread.unref();
  rested.push(thread);
  return result;
}

/** A service's answer, or a picture from it, without the keys of this run. */
export async function cleanAnswer(...parts: Buffer[]): Promise<Buffer> {
  const { buffer, byteOffset, byteLength } = await workOnAnswer('clean', ...parts);
  return Buffer.from(buffer, byteOffset, byteLength);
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
