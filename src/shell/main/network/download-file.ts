import { createHash } from 'node:crypto';
import type { FileHandle } from 'node:fs/promises';
import { LONG_DELAYS } from '../../../desktop/main/disk-troubles';
import { putInPlace, writeParts } from '../../../desktop/main/durable-files';
import { askServer, type Coming, type Question } from './ask-server';
import { NoAnswer } from './no-answer';

/** At least so many milliseconds lie between two words on how far it is. */
const PROGRESS_PAUSE = 150;

export interface FileDownload extends Omit<Question, 'content'> {
  /** Where the file is to lie, in a folder that is there. Whatever lies there is replaced once the new file is whole. */
  path: string;
  /** With more bytes than these, the download fails. */
  most: number;
  /** Told how many bytes have come, of how many; of 0 when the server has not said it. */
  progress?(received: number, total: number): void;
  /** Looks at what has come before it gets its name, and refuses it by failing. */
  check?(file: DownloadedFile): void;
}

interface DownloadedFile {
  bytes: number;
  /** In small hexadecimal letters. */
  sha256: string;
  /** The content type as the server calls it. */
  type: string;
}

/**
 * Brings what lies at an address into a file, part by part, however large it is. The file is there when it is whole, and
 * otherwise nothing is. One download at a time leads to a path.
 */
export function downloadFile({ path, check, ...download }: FileDownload): Promise<DownloadedFile> {
  const bring = async (unfinished: string) => {
    const done = await writeParts(unfinished, (file) => askServer(download, (answer) => write(answer, file, download)));
    check?.(done);
    return done;
  };
  return putInPlace(path, bring, { delays: LONG_DELAYS, signal: download.signal });
}

async function write(
  { status, type, length: total, parts }: Coming,
  file: FileHandle,
  { most, progress }: Pick<FileDownload, 'most' | 'progress'>,
): Promise<DownloadedFile> {
  if (status !== 200) throw new Error(`下载失败：HTTP ${status}`);
  const digest = createHash('sha256');
  let bytes = 0;
  let told = Number.NEGATIVE_INFINITY;
  for await (const part of parts) {
    bytes += part.length;
    if (Math.max(bytes, total) > most) throw new NoAnswer('broken', '下载的文件过大，已停止接收');
    digest.update(part);
    await file.appendFile(part);
    if (performance.now() - told < PROGRESS_PAUSE && bytes !== total) continue;
    told = performance.now();
    progress?.(bytes, total);
  }
  return { bytes, sha256: digest.digest('hex'), type };
}
