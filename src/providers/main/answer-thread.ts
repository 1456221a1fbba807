import { parentPort } from 'node:worker_threads';
import { ANSWER_JOBS, type AnswerJob } from './answer-jobs';
import type { ReadAnswer } from './read-answer';

export interface ThreadWork {
  job: AnswerJob;
  body: Uint8Array;
  keys: RegExp;
}

parentPort?.on('message', ({ job, body, keys }: ThreadWork) => {
  const answer = Buffer.from(body.buffer, body.byteOffset, body.byteLength);
  const result = ANSWER_JOBS[job](answer, keys);
  // Large ones have memory of their own, which goes along without being copied.
  const own = bytesIn(job, result).filter(({ byteLength, buffer }) => byteLength === buffer.byteLength);
  parentPort?.postMessage(
    result,
    own.map(({ buffer }) => buffer as ArrayBuffer),
  );
});
parentPort?.postMessage('ready');

/** The bytes in what has come out of an answer. */
function bytesIn(job: AnswerJob, result: unknown): Uint8Array[] {
  if (job === 'clean') return [result as Uint8Array];
  return job === 'read' ? (result as ReadAnswer).pictures.map(({ bytes }) => bytes) : [];
}
