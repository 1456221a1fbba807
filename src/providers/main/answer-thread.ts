import { parentPort } from 'node:worker_threads';
import { ANSWER_JOBS, type AnswerJob, joined } from './answer-jobs';
import type { ReadAnswer } from './read-answer';

export interface ThreadWork {
  job: AnswerJob;
  parts: Uint8Array[];
  keys: RegExp;
}

parentPort?.on('message', ({ job, parts, keys }: ThreadWork) => {
  const result = ANSWER_JOBS[job](joined(parts), keys);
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
