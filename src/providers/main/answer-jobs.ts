import { imageTypeOf } from '../../contract/image-type';
import { isRecord, parseJSON } from '../../contract/plain';
import { bodyWithoutKeys } from '../../shell/main/redaction';
import { withoutKeysInNotes } from './picture-notes';
import { isEndless, readAnswer } from './read-answer';

/** What is done with a service's answer. With a large one, each takes seconds. */
export const ANSWER_JOBS = { clean: withoutKeysIn, read: readAnswer, parse: parseRecord };
export type AnswerJob = keyof typeof ANSWER_JOBS;

/** An answer that has come in parts. A single one is not copied. */
export function joined(parts: Uint8Array[]): Buffer {
  const [first, ...more] = parts;
  if (!first || more.length > 0) return Buffer.concat(parts);
  return Buffer.from(first.buffer, first.byteOffset, first.byteLength);
}

function withoutKeysIn(body: Buffer, keys: RegExp): Buffer {
  return imageTypeOf(body) ? withoutKeysInNotes(body, keys) : bodyWithoutKeys(body, keys);
}

/** A body read as JSON; null for one that is no record. */
function parseRecord(body: Buffer): Record<string, unknown> | null {
  const record = isEndless(body) ? null : parseJSON(body.toString());
  return isRecord(record) ? record : null;
}
