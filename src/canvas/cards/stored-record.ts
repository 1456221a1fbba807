import type { NodeRecord } from '../../contract/canvas-state';
import { asRecord, isRecord, parseJSON } from '../../contract/plain';
import type { CanvasNode } from '../stage/canvas-node';
import { filled } from './record-fields';

interface StoredRecord {
  record: NodeRecord;
  /** What this version wrote for the node when it was built. */
  written: string;
  /** What this version wrote, once it has been looked at in parts. */
  before?: Record<string, unknown>;
  /** What it did not write: a later version may have put it there. */
  unwritten: Record<string, unknown>;
}

const stored = new WeakMap<CanvasNode, StoredRecord>();

/**
 * Takes note of the record that a node was built from, where this version would write it differently:
 * other fields, other defaults, another order. Until the node changes, its stored form stays, so that
 * opening a project changes nothing on disk.
 */
export function keepStored(node: CanvasNode, record: NodeRecord, written: NodeRecord): void {
  const text = JSON.stringify(written);
  if (text === JSON.stringify(record)) {
    stored.delete(node);
    return;
  }
  const unwritten = filled(record);
  for (const field in written) delete unwritten[field];
  stored.set(node, { record, written: text, unwritten });
}

/** The node's record to be saved: as it is stored while it says the same, else as written now, with what it held beside. */
export function storedUnlessChanged(node: CanvasNode, written: NodeRecord): NodeRecord {
  const kept = stored.get(node);
  if (!kept) return written;
  if (JSON.stringify(written) === kept.written) return kept.record;
  return { ...written, ...kept.unwritten, ...written, ...unchangedParts(kept, written) };
}

/**
 * Whoever moves a card has changed none of its lists and parts: these keep what a later version has noted in them. One that
 * this version reads as something else is written as it is read.
 */
function unchangedParts(kept: StoredRecord, written: NodeRecord): Record<string, unknown> {
  kept.before ??= asRecord(parseJSON(kept.written));
  const { before, record } = kept;
  const isKept = ([field, part]: [string, unknown]) =>
    typeof part === 'object' && holds(record[field], part) && JSON.stringify(part) === JSON.stringify(before[field]);
  return Object.fromEntries(
    Object.entries(written)
      .filter(isKept)
      .map(([field]) => [field, record[field]]),
  );
}

/** Whether a stored value says all that a written one does, and at most more. */
function holds(stored: unknown, written: unknown): boolean {
  if (Array.isArray(written)) {
    return (
      Array.isArray(stored) &&
      stored.length === written.length &&
      written.every((item, place) => holds(stored[place], item))
    );
  }
  if (!isRecord(written)) return stored === written;
  return isRecord(stored) && Object.entries(written).every(([key, value]) => holds(stored[key], value));
}

/** The node is written as this version writes it: no file has held it yet, and what it was made from may say little. */
export function writeAnew(node: CanvasNode): void {
  const kept = stored.get(node);
  if (kept) Object.assign(kept, { written: '', before: {} });
}
