import { crc32 } from 'node:zlib';
import type { CanvasDiff } from '../../../contract/canvas-state';
import { baseDigest } from './base-digest';
import { signedLineSchema, unsignedLineSchema } from './canvas-schemas';

/*
 * A line is the difference as compact JSON with up to two keys more, which readers that do not know them skip:
 * `base`, on the last line before a compaction, is the digest of the base file that is written next;
 * `sum`, always last, is the checksum of the bytes before it, because a flipped bit can leave valid JSON.
 */
const SUM = /^,"sum":"([0-9a-f]{8})"\}$/;
const SUM_LENGTH = 18;
const LINE_FEED = 10;

interface JournalReading {
  /** The changes to apply to the base file, in order. */
  changes: CanvasDiff[];
  warning: '' | 'trailing' | 'corrupt';
  /** How far the journal can be trusted. */
  soundBytes: number;
  /** A compaction did not come to its end, or the last line to its line feed. */
  unfinished: boolean;
}

export function journalLine(diff: CanvasDiff, base?: string): Buffer {
  const body = JSON.stringify({ ...diff, base }).slice(0, -1);
  return Buffer.from(`${body},"sum":"${checksum(Buffer.from(body))}"}\n`);
}

/**
 * Reads the journal up to its first broken line. When the base file already holds what a line led to
 * (the journal was not emptied after a compaction), the changes begin after that line.
 */
export function readJournal(bytes: Buffer, base: Buffer): JournalReading {
  const lines = splitLines(bytes).map(({ start, end }) => ({ start, content: readLine(bytes.subarray(start, end)) }));
  const digest = lines.some(({ content }) => content?.base) ? baseDigest(base) : '';
  const first = lines.findLastIndex(({ content }) => digest && content?.base === digest) + 1;
  const broken = lines.findIndex(({ content }, place) => place >= first && !content);
  const soundBytes = lines[broken]?.start ?? bytes.length;
  return {
    changes: lines.slice(first, broken < 0 ? undefined : broken).flatMap(({ content }) => content ?? []),
    warning: broken < 0 ? '' : broken === lines.length - 1 ? 'trailing' : 'corrupt',
    soundBytes,
    unfinished: first > 0 || (soundBytes > 0 && bytes[soundBytes - 1] !== LINE_FEED),
  };
}

function readLine(bytes: Buffer): (CanvasDiff & { base?: string }) | null {
  const sum = SUM.exec(bytes.subarray(-SUM_LENGTH).toString('latin1'))?.[1];
  if (sum && sum !== checksum(bytes.subarray(0, -SUM_LENGTH))) return null;
  try {
    return (sum ? signedLineSchema : unsignedLineSchema).parse(JSON.parse(bytes.toString()));
  } catch {
    return null;
  }
}

function checksum(bytes: Buffer): string {
  return crc32(bytes).toString(16).padStart(8, '0');
}

/** The lines that are not blank, each without its line feed. */
function splitLines(bytes: Buffer): Array<{ start: number; end: number }> {
  const lines = [];
  for (let start = 0; start < bytes.length; ) {
    const feed = bytes.indexOf(LINE_FEED, start);
    const end = feed < 0 ? bytes.length : feed;
    if (bytes.subarray(start, end).toString().trim()) lines.push({ start, end });
    start = end + 1;
  }
  return lines;
}
