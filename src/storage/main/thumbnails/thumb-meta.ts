import { basename } from 'node:path';
import { isRecord } from '../../../contract/plain';
import { isMissing } from '../../../desktop/main/disk-troubles';
import { readForeignJSON } from '../../../desktop/main/foreign-json';

/** What is stored beside a thumbnail. */
export interface ThumbMeta {
  /** The stored picture that it was made from. */
  source: string;
  file: string;
  /** The full size of that picture; 0 where not known. */
  width: number;
  height: number;
  edge: number;
  updatedAt: number;
}

/** Null when there is none that can be read. */
export async function readThumbMeta(path: string): Promise<ThumbMeta | null> {
  const meta = await readRecordFile(path).catch(() => null);
  if (typeof meta?.file !== 'string' || !meta.file) return null;
  return {
    source: typeof meta.source === 'string' ? basename(meta.source) : '',
    file: basename(meta.file),
    width: storedSide(meta.width),
    height: storedSide(meta.height),
    edge: storedSide(meta.edge),
    updatedAt: storedSide(meta.updatedAt),
  };
}

/** A length in pixels as it is stored. */
export function storedSide(value: unknown): number {
  return Math.max(0, Math.round(Number(value) || 0));
}

/** The record in a JSON file; null when there is none. Fails for a file that only cannot be read now. */
export async function readRecordFile(path: string): Promise<Record<string, unknown> | null> {
  try {
    const content: unknown = JSON.parse((await readForeignJSON(path)).toString());
    return isRecord(content) ? content : null;
  } catch (failure) {
    if (isMissing(failure) || failure instanceof SyntaxError) return null;
    throw failure;
  }
}
