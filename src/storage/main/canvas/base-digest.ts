import { createHash } from 'node:crypto';

/** By this, a line of the journal names the base file that is written after it. */
export function baseDigest(text: string | Buffer): string {
  return createHash('sha256').update(text).digest('hex');
}
