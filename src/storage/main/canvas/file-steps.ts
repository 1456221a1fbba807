import {
  closeSync,
  constants,
  copyFileSync,
  fdatasyncSync,
  openSync,
  readFileSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { dirname } from 'node:path';
import { isMissing, patientlySync } from '../../../desktop/main/disk-troubles';
import { APPEND, lookAtSync } from '../../../desktop/main/links';
import { flush, flushFolder, replaceWhole } from '../../../desktop/main/whole-files';
import { canvasFilePaths, canvasFolder } from './canvas-paths';

/*
 * What a save does with the files of a project. Each step waits for the disk as long as that takes, so it runs in a
 * thread of its own.
 */

/**
 * Changes whenever the canvas files change, also when another project's stand in their place. Fails where there are links
 * instead: whatever is done with these files begins with this.
 */
function canvasStateFingerprint(projectPath: string): string {
  lookAtSync(canvasFolder(projectPath));
  const { base, journal } = canvasFilePaths(projectPath);
  const files = [base, journal].map(lookAtSync);
  return files.map((file) => (file ? `${Math.round(file.mtimeMs)}:${file.size}` : '0:0')).join('|');
}

/**
 * Adds a line to the journal, which has this length, and makes it last. What was written of it is cut off again when
 * that fails. Answers the new fingerprint; null, without a line, when the files have another one than the caller knows.
 */
function appendLine(projectPath: string, line: Uint8Array, length: number, known?: string): string | null {
  const found = canvasStateFingerprint(projectPath);
  if (known !== undefined && found !== known) return null;
  const { journal } = canvasFilePaths(projectPath);
  const file = patientlySync(() => openSync(journal, APPEND));
  try {
    writeFileSync(file, line);
    flush(file, fdatasyncSync);
    if (length === 0) flushFolder(dirname(journal));
  } catch (failure) {
    cutJournal(journal, length);
    throw failure;
  } finally {
    closeSync(file);
  }
  return fingerprintNow(projectPath);
}

/** Writes the base file that the journal has led to, and empties the journal. Answers the new fingerprint. */
function replaceBase(projectPath: string, text: string): string {
  canvasStateFingerprint(projectPath);
  const { base, journal } = canvasFilePaths(projectPath);
  writeJSONAtomic(base, text);
  clearCanvasJournal(journal);
  return fingerprintNow(projectPath);
}

/** Of files that have just been written. When they cannot be looked at any more, they count as changed. */
function fingerprintNow(projectPath: string): string {
  try {
    return canvasStateFingerprint(projectPath);
  } catch {
    return '';
  }
}

/** Replaces a JSON file in one step, keeping the one before as `.bak`. */
function writeJSONAtomic(path: string, text: string): void {
  replaceWhole(path, text, { prepare: () => keepBackup(path) });
}

function clearCanvasJournal(journal: string): void {
  replaceWhole(journal, '');
}

/** A broken file never takes the place of a sound backup. */
function keepBackup(path: string): void {
  try {
    JSON.parse(readFileSync(path, 'utf8'));
    lookAtSync(`${path}.bak`);
    copyFileSync(path, `${path}.bak`, constants.COPYFILE_FICLONE);
  } catch (failure) {
    if (!isMissing(failure)) console.warn('[save] backup failed', failure);
  }
}

function cutJournal(journal: string, length: number): void {
  try {
    truncateSync(journal, length);
  } catch (failure) {
    console.warn('[save] half a line stays in the journal:', failure);
  }
}

const steps = { canvasStateFingerprint, appendLine, replaceBase };

export type FileSteps = typeof steps;

export function takeStep(name: keyof FileSteps, values: unknown[]): unknown {
  return Reflect.apply(steps[name] as never, null, values);
}
