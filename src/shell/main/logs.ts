import { appendFileSync, closeSync, fstatSync, mkdirSync, openSync, readSync } from 'node:fs';
import { dirname } from 'node:path';
import { z } from 'zod';
import { failureText } from '../../contract/plain';
import { userDataPath } from '../../desktop/main/files';
import { receive } from '../../desktop/main/seam';
import { redactSecrets } from './redaction';

/** The diagnostic tail looks at no more of a log than this, however long it has grown. */
const TAIL_BYTES = 512 * 1024;

/** Writes what the page reports of its start and work to the boot log. */
export function receiveBootLog(): void {
  receive('bootlog', z.string(), (message) => appendLogLine(userDataPath('vd-boot.log'), redactSecrets(message)));
}

/** Adds one line to a log. A log that cannot be written loses the line and disturbs nothing else. */
export function appendLogLine(path: string, line: string): void {
  try {
    mkdirSync(dirname(path), { recursive: true });
    appendFileSync(path, `${line}\n`);
  } catch (failure) {
    console.warn(`[logs] ${failureText(failure)}`);
  }
}

/** The last part of a log as it may be shown and copied; empty when there is none. */
export function readDiagnosticTail(path: string): string {
  try {
    return tailLines(readEnd(path, TAIL_BYTES));
  } catch {
    return '';
  }
}

export function tailLines(text: string, maxLines = 500, maxChars = 180_000): string {
  const lines = redactSecrets(text).slice(-maxChars).split(/\r?\n/);
  return lines.slice(-Math.max(20, maxLines)).join('\n').trim();
}

function readEnd(path: string, most: number): string {
  const file = openSync(path, 'r');
  try {
    const { size } = fstatSync(file);
    const end = Buffer.alloc(Math.min(size, most));
    const length = readSync(file, end, 0, end.length, size - end.length);
    return end.toString('utf8', 0, length);
  } finally {
    closeSync(file);
  }
}
