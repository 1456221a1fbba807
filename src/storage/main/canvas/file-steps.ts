import {
  closeSync,
  constants,
  copyFileSync,
  fdatasyncSync,
  openSync,
  readFileSync,
  readSync,
  renameSync,
  rmSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { dirname } from 'node:path';
import { crc32 } from 'node:zlib';
import { isMissing, patientlySync } from '../../../desktop/main/disk-troubles';
import { APPEND, lookAtSync, READ } from '../../../desktop/main/links';
import { flush, flushFolder, replaceWhole } from '../../../desktop/main/whole-files';
import { baseDigest } from './base-digest';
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
  return [base, journal].map(markOf).join('|');
}

/**
 * Some disks and synchronising programs know whole seconds only, in which two computers can write as much as each other.
 * Then the content tells, too.
 */
function markOf(path: string): string {
  const file = lookAtSync(path);
  if (!file) return '0:0';
  const mark = `${Math.round(file.mtimeMs)}:${file.size}`;
  if (file.mtimeMs % 1000 !== 0 || file.size === 0 || !file.isFile()) return mark;
  try {
    return `${mark}:${crc32(readFileSync(path))}`;
  } catch {
    return mark;
  }
}

/**
 * Adds a line to the journal, which has this length, and makes it last. What was written of it is cut off again when
 * that fails. Answers the new fingerprint; null when another program writes there as well: the files are not as the caller
 * knows them, or the line does not stand where it belongs. Then they have to be read before anything else is written.
 */
function appendLine(projectPath: string, line: Uint8Array, length: number, known: string): string | null {
  if (canvasStateFingerprint(projectPath) !== known) return null;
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
  return ifUnchanged(projectPath, (now) => baseMark(now) === baseMark(known) && endsWith(journal, line, length));
}

/**
 * Writes the base file that the journal has led to, and empties the journal. Answers the new fingerprint; null when another
 * program writes there as well.
 */
function replaceBase(projectPath: string, text: string, known: string): string | null {
  const isKnown = () => canvasStateFingerprint(projectPath) === known;
  const { base, journal } = canvasFilePaths(projectPath);
  if (!isKnown()) return null;
  try {
    writeJSONAtomic(base, text, () => {
      // Writing has taken its time.
      if (!isKnown()) throw new Error('another program has changed the canvas');
    });
  } catch (failure) {
    if (!isKnown()) return null;
    throw failure;
  }
  clearCanvasJournal(journal, baseDigest(text));
  return holdsBase(projectPath, text);
}

/** The fingerprint of files that hold this base and no journal; null when they hold something else. */
function holdsBase(projectPath: string, text: string): string | null {
  const { base, journal } = canvasFilePaths(projectPath);
  return ifUnchanged(projectPath, () => !lookAtSync(journal)?.size && readFileSync(base, 'utf8') === text);
}

/**
 * The fingerprint of files that have just been written, if they are as they were left. When they cannot be looked at any
 * more, they count as changed.
 */
function ifUnchanged(projectPath: string, isAsLeft: (fingerprint: string) => boolean): string | null {
  try {
    // First, so that whatever is written during the look counts as a change.
    const fingerprint = canvasStateFingerprint(projectPath);
    return isAsLeft(fingerprint) ? fingerprint : null;
  } catch {
    return '';
  }
}

function baseMark(fingerprint: string): string {
  return fingerprint.slice(0, fingerprint.indexOf('|'));
}

/** Whether a file has had this length before this line, and nothing behind it. */
function endsWith(path: string, line: Uint8Array, length: number): boolean {
  if (lookAtSync(path)?.size !== length + line.length) return false;
  const file = openSync(path, READ);
  try {
    const found = Buffer.alloc(line.length);
    readSync(file, found, 0, found.length, length);
    return found.equals(line);
  } finally {
    closeSync(file);
  }
}

/** Replaces a JSON file in one step, keeping the one before as `.bak`. Nothing is replaced when the last look fails. */
function writeJSONAtomic(path: string, text: string, lookAgain: () => void): void {
  const prepare = () => {
    keepBackup(path);
    lookAgain();
  };
  replaceWhole(path, text, { prepare });
}

/**
 * Takes everything out of the journal up to the line that has led to the base file with this digest. What another computer
 * has written behind it, in the meantime, stays.
 */
function clearCanvasJournal(journal: string, digest: string): void {
  const old = `${journal}.old`;
  lookAtSync(old);
  try {
    patientlySync(() => renameSync(journal, old));
  } catch (failure) {
    // Another computer is doing the same.
    if (isMissing(failure)) return;
    throw failure;
  }
  const lines = readFileSync(old);
  const last = lines.lastIndexOf(digest);
  const end = last < 0 ? 0 : lines.indexOf('\n', last) + 1;
  const file = patientlySync(() => openSync(journal, APPEND));
  try {
    writeFileSync(file, lines.subarray(end));
    flush(file, fdatasyncSync);
  } finally {
    closeSync(file);
  }
  flushFolder(dirname(journal));
  try {
    rmSync(old, { force: true });
  } catch (failure) {
    // A synchronising program may be reading it under its new name. The next one takes its place.
    console.warn('[save] an old journal stays for now', failure);
  }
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

/** Comes back once the drive of a file answers, whatever it says. */
function reach(path: string): void {
  try {
    closeSync(openSync(path, READ));
  } catch {
    // It has moved, or the drive is not there: that is an answer, too.
  }
}

const steps = { reach, canvasStateFingerprint, appendLine, replaceBase, holdsBase };

export type FileSteps = typeof steps;

export function takeStep(name: keyof FileSteps, values: unknown[]): unknown {
  return Reflect.apply(steps[name] as never, null, values);
}
